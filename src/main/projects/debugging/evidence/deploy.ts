import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { redactSecretShapes } from '../../../../shared/redaction/scrub/shapes.ts'
import { asObject, parseJson } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { definedFields, objectsOf } from '../../../../shared/util/present.ts'
import type { RunGh } from '../../../desktop/toolchain/github/run-gh.ts'
import { githubSlug } from '../../../world/readers/projects/git-info.ts'
import type { DebugSubject } from './evidence.ts'
import type { RunCommand } from './run-command.ts'

const TIMEOUT_MS = 30_000
const PROBE_TIMEOUT_MS = 5000
const LINE_MAX = 240
const RUNS = '5'
const LOG_MAX_BYTES = 32 * 1024 * 1024

export interface DeployEvidence {
  /** "vercel", "github-actions", another host, or empty. */
  provider: string
  state?: 'error' | 'ready' | 'building'
  /** The first line of the log that reports a failure. */
  firstError?: string
  url?: string
  /** Whether the project has workflows of GitHub Actions. Only when the log could not be read. */
  hasActions?: boolean
  note?: string
}

/** What the Vercel CLI says itself. A build log may also hold words such as "token" and "login". */
const NOT_SIGNED_IN =
  /existing credentials|not authenticated|not logged in|please log ?in|vercel login|token is not valid|--token/i
const NO_ERROR = /\b0 (?:errors?|failed|failures)\b|\bno errors\b/gi

/** The first line that reports a failure, however many others say that there were none. */
function failureIn(log: string, words: RegExp): string {
  const line = log.split('\n').find((each) => words.test(each.replace(NO_ERROR, '')))
  return oneLine(line ?? '', LINE_MAX)
}

function stateOf(log: string, firstError: string): DeployEvidence['state'] {
  if (firstError) return 'error'
  if (/\bready\b/i.test(log)) return 'ready'
  return /\bbuilding\b/i.test(log) ? 'building' : undefined
}

/** An address or a name that the command would read as one of its options. */
const isOption = (argument: string): boolean => argument.startsWith('-')

export interface DeployDeps {
  run: RunCommand
  runGh: RunGh
  fetchPublic: typeof fetch
}

/** Whether the project has workflows of GitHub Actions. Undefined when that can't be found out. */
async function hasWorkflows(
  { folder, repoUrl }: DebugSubject,
  { fetchPublic }: DeployDeps,
): Promise<boolean | undefined> {
  if (folder) return existsSync(join(folder, '.github', 'workflows'))
  const repository = githubSlug(repoUrl)
  if (!repository) return undefined
  try {
    const response = await fetchPublic(
      `https://api.github.com/repos/${repository}/actions/workflows?per_page=1`,
      { headers: { 'user-agent': 'Jarn-Debug/1.0' }, signal: AbortSignal.timeout(PROBE_TIMEOUT_MS) },
    )
    const count = response.status === 200 ? asObject(await response.json())?.total_count : undefined
    return typeof count === 'number' ? count > 0 : undefined
  } catch {
    return undefined
  }
}

async function fromVercel(subject: DebugSubject, deps: DeployDeps): Promise<DeployEvidence> {
  const { liveUrl = '', name = '', folder } = subject
  const { run } = deps
  const provider = 'vercel'
  const unread = async (note: string): Promise<DeployEvidence> => ({
    provider,
    ...definedFields({ hasActions: await hasWorkflows(subject, deps) }),
    note,
  })
  if (isOption(liveUrl) || isOption(name))
    return { provider, note: 'The address of the deployment is not one that I can look up.' }
  const args = liveUrl ? ['inspect', liveUrl, '--logs'] : ['ls', ...(name ? [name] : [])]
  const { ok, out, code } = await run('vercel', args, { cwd: folder, timeoutMs: TIMEOUT_MS })
  if (!ok && /command not found|not recognized|ENOENT/i.test(out))
    return unread('The Vercel CLI is not installed, so I could not read the deploy log automatically.')
  if (!ok && code === undefined) return unread('Vercel did not answer in time.')
  if (!ok && NOT_SIGNED_IN.test(out))
    return unread('I could not read your Vercel deploy log because the Vercel CLI is not logged in.')
  const log = redactSecretShapes(out)
  const firstError = failureIn(log, /error|failed/i)
  const state = stateOf(log, firstError)
  return {
    provider,
    ...(state && { state }),
    ...(firstError && { firstError }),
    ...(liveUrl && { url: liveUrl }),
    ...(!state && { note: 'I read the Vercel deploy but could not find a failing step.' }),
  }
}

async function fromActions(
  subject: DebugSubject,
  repository: string,
  deps: DeployDeps,
): Promise<DeployEvidence> {
  const provider = 'github-actions'
  const gh = (...args: string[]) =>
    deps.runGh(['run', ...args, '--repo', repository], { timeoutMs: TIMEOUT_MS, maxBytes: LOG_MAX_BYTES })
  const list = await gh('list', '--limit', RUNS, '--json', 'databaseId,conclusion,name')
  const runs = parseJson(list.out)
  if (!Array.isArray(runs))
    return {
      provider,
      ...definedFields({ hasActions: await hasWorkflows(subject, deps) }),
      note: 'I could not read GitHub Actions (the gh CLI may be missing or not logged in).',
    }
  const failed = objectsOf(runs).find(({ conclusion }) => conclusion === 'failure')
  if (!failed) return { provider, state: 'ready', note: 'The most recent GitHub Actions runs did not fail.' }
  const log = await gh('view', String(failed.databaseId), '--log-failed')
  const firstError = failureIn(redactSecretShapes(log.out), /error|failed|[✘✗]/i)
  return { provider, state: 'error', ...(firstError && { firstError }) }
}

/** What the log of the last deployment says: that of Vercel, or of the last failed run of GitHub Actions. */
export async function collectDeploy(subject: DebugSubject, deps: DeployDeps): Promise<DeployEvidence> {
  const { host = '', liveUrl = '', repoUrl = '' } = subject
  const provider = host.toLowerCase()
  const isOnVercel = /\.vercel\.app$/i.test(URL.parse(liveUrl)?.hostname ?? '')
  if (provider === 'vercel' || (!provider && isOnVercel)) return fromVercel(subject, deps)
  const repository = githubSlug(repoUrl)
  if (repository) return fromActions(subject, repository, deps)
  return { provider, note: 'No deploy log source is known for this project yet.' }
}
