import { DAY_MS, MINUTE_MS, type WorldReader } from '../reader.ts'

const LOGIN = /^[a-z\d][\w-]{0,38}$/i
const ORGS_MAX = 40

/** Reads a path of GitHub's API through the `gh` tool and a jq filter. Resolves to null on any failure. */
export type GhApi = (path: string, filter: string, signal: AbortSignal) => Promise<string | null>

/** The first login of each host. The file can also hold tokens, which are never taken. */
function parseGhHosts(text: string): Map<string, string> {
  const logins = new Map<string, string>()
  let host = ''
  for (const line of text.split(/\r?\n/)) {
    host = /^([a-z\d.-]+):\s*$/i.exec(line)?.[1] ?? host
    const login = /^ {2,}user:\s*(["']?)(\S+)\1\s*$/.exec(line)?.[2] ?? ''
    if (host && LOGIN.test(login) && !logins.has(host)) logins.set(host, login)
  }
  return logins
}

export const ghLoginReader = (readHosts: () => Promise<string | null>): WorldReader => ({
  source: 'gh-cli',
  ttlMs: 10 * MINUTE_MS,
  read: async () =>
    [...parseGhHosts((await readHosts()) ?? '')].map(([host, login]) => ({
      id: host === 'github.com' ? `acct:github:${login}` : `acct:github:${login}@${host}`,
      kind: 'account',
      attrs: { service: 'github', login, host },
    })),
})

export const ghOrgsReader = (api: GhApi): WorldReader => ({
  source: 'gh-api',
  ttlMs: DAY_MS,
  timeoutMs: 10_000,
  async read(signal) {
    const listing = await api(`user/orgs?per_page=${ORGS_MAX}`, '.[].login', signal)
    if (listing === null) return null
    return listing
      .split('\n')
      .map((line) => line.trim())
      .filter((name) => LOGIN.test(name))
      .slice(0, ORGS_MAX)
      .map((name) => ({ id: `ws:github:${name}`, kind: 'workspace', attrs: { service: 'github', name } }))
  },
})
