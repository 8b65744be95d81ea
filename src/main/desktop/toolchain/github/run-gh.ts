import { tmpdir } from 'node:os'
import type { OperatingSystem, ToolOptions } from '../../../../platform/operating-system.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { definedFields } from '../../../../shared/util/present.ts'
import { MissingToolError } from '../install-hint.ts'
import type { Variables } from '../login-path.ts'
import type { Toolchain } from '../toolchain.ts'

const OUTPUT_MAX_BYTES = 2 * 1024 * 1024
/** How the user signs in to GitHub's tool, and reaches the network. */
const PASSED = [
  ...['GH_TOKEN', 'GITHUB_TOKEN', 'GH_HOST', 'GH_ENTERPRISE_TOKEN', 'GITHUB_ENTERPRISE_TOKEN'],
  ...['GH_CONFIG_DIR', 'XDG_CONFIG_HOME'],
  ...['HTTPS_PROXY', 'HTTP_PROXY', 'NO_PROXY', 'https_proxy', 'http_proxy', 'no_proxy'],
]

/** What GitHub's tool needs of Jarn's own environment. */
export const githubEnvironment = (env: Variables): Record<string, string> =>
  definedFields({
    ...Object.fromEntries(PASSED.map((name) => [name, env[name]])),
    GH_PROMPT_DISABLED: '1',
    GH_NO_UPDATE_NOTIFIER: '1',
    GH_PAGER: 'cat',
    CLICOLOR: '0',
  })

export type GhFailure = 'missing' | 'timeout' | 'unauthenticated' | 'no-pr' | 'not-found' | 'failed'

export interface GhResult {
  /** Empty after a failure. */
  out: string
  failure?: GhFailure
  /** What the tool wrote about its failure. */
  why?: string
}

/** The default folder is the system's temporary one, which is in no repository. */
export type RunGh = (
  args: readonly string[],
  options: Pick<ToolOptions, 'cwd' | 'signal' | 'maxBytes'> & { timeoutMs: number },
) => Promise<GhResult>

const FAILURES: [RegExp, GhFailure][] = [
  [
    /gh auth login|not logged in|authentication required|HTTP 401|Bad credentials|GH_TOKEN/i,
    'unauthenticated',
  ],
  [/Could not resolve to a PullRequest|no pull requests? found/i, 'no-pr'],
  [/Could not resolve to a Repository|HTTP 404|Not Found/i, 'not-found'],
]
const NOT_SIGNED_IN = 4
/** A failed check, and checks that are still pending. */
const CHECK_CODES = [1, 8]

interface GhDeps {
  os: Pick<OperatingSystem, 'run'>
  toolchain: Pick<Toolchain, 'primeLoginPath' | 'resolveExecutable' | 'backgroundEnvironment'>
  env: Variables
}

/** Runs GitHub's command-line tool as the user is signed in. Never rejects. */
export function createRunGh({ os, toolchain, env }: GhDeps): RunGh {
  return async (args, options) => {
    try {
      await toolchain.primeLoginPath()
      const { code, stdout, stderr } = await os.run(toolchain.resolveExecutable('gh'), args, {
        cwd: tmpdir(),
        maxBytes: OUTPUT_MAX_BYTES,
        ...options,
        cleanEnvironment: true,
        environment: { ...definedFields(toolchain.backgroundEnvironment()), ...githubEnvironment(env) },
      })
      const isCheckList = args[1] === 'checks' && CHECK_CODES.includes(code ?? 0) && /^\s*\[/.test(stdout)
      if (code === 0 || isCheckList) return { out: stdout }
      const known = FAILURES.find(([words]) => words.test(stderr))?.[1]
      const failure = code === NOT_SIGNED_IN ? 'unauthenticated' : (known ?? 'failed')
      return { out: '', failure, why: stderr.trim() }
    } catch (error) {
      const code = textOr((error as { code?: unknown }).code, '')
      const isMissing = error instanceof MissingToolError || code === 'ENOENT'
      return { out: '', failure: isMissing ? 'missing' : code === 'ETIMEDOUT' ? 'timeout' : 'failed' }
    }
  }
}
