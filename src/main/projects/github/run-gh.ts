/*
 * Starts GitHub's command-line tool for permitted reads and reduces each outcome to its output or
 * one failure word. The arguments are checked first, then the login path is primed, the executable
 * resolved and the process started with a chosen environment. The exit code and the error text
 * decide the result of a finished run, and errors thrown on the way become a failure word as well.
 */
import { tmpdir } from 'node:os'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { textOr } from '../../../shared/util/json.ts'
import { definedFields } from '../../../shared/util/present.ts'
import { MissingToolError } from '../../desktop/toolchain/install-hint.ts'
import type { Toolchain } from '../../desktop/toolchain/toolchain.ts'
import { isAllowedGhRead } from './gh-commands.ts'

const OUTPUT_MAX_BYTES = 2 * 1024 * 1024
/** How the user signs in to GitHub's tool, and reaches the network. */
const PASSED = [
  ...['GH_TOKEN', 'GITHUB_TOKEN', 'GH_HOST', 'GH_ENTERPRISE_TOKEN', 'GITHUB_ENTERPRISE_TOKEN'],
  ...['GH_CONFIG_DIR', 'XDG_CONFIG_HOME'],
  ...['HTTPS_PROXY', 'HTTP_PROXY', 'NO_PROXY', 'https_proxy', 'http_proxy', 'no_proxy'],
]

export type GhFailure =
  'refused' | 'missing' | 'timeout' | 'unauthenticated' | 'no-pr' | 'not-found' | 'failed'

export interface GhResult {
  /** Empty after a failure. */
  out: string
  /**
   * Absent after a success, whose output may itself be empty, so test this field and not the text.
   */
  failure?: GhFailure
}

/** `isAllowed` replaces the check of the arguments, for a fixed read of the caller's own. */
export type GhRun = (
  args: readonly string[],
  timeoutMs: number,
  isAllowed?: (args: readonly string[]) => boolean,
) => Promise<GhResult>

/**
 * The first match wins, so a text with both HTTP 401 and Not Found counts as unauthenticated.
 */
const FAILURES: [RegExp, GhFailure][] = [
  [
    /gh auth login|not logged in|authentication required|HTTP 401|Bad credentials|GH_TOKEN/i,
    'unauthenticated',
  ],
  [/Could not resolve to a PullRequest|no pull requests? found/i, 'no-pr'],
  [/Could not resolve to a Repository|HTTP 404|Not Found/i, 'not-found'],
]
/**
 * This exit code outranks whatever the error text matches.
 */
const NOT_SIGNED_IN = 4
/** A failed check, and checks that are still pending. */
const CHECK_CODES = [1, 8]

interface GhDeps {
  os: Pick<OperatingSystem, 'run'>
  toolchain: Pick<Toolchain, 'primeLoginPath' | 'resolveExecutable' | 'backgroundEnvironment'>
  env: Record<string, string | undefined>
}

/** Runs a read of GitHub's command-line tool. Anything else is refused before a process starts. Never rejects. */
export function createGhRun({ os, toolchain, env }: GhDeps): GhRun {
  return async (args, timeoutMs, isAllowed = isAllowedGhRead) => {
    if (!isAllowed(args)) return { out: '', failure: 'refused' }
    try {
      await toolchain.primeLoginPath()
      // Later spreads win, so the fixed settings at the end hold whatever the environment says.
      // The pager cat keeps the tool from waiting for a key press.
      const { code, stdout, stderr } = await os.run(toolchain.resolveExecutable('gh'), args, {
        timeoutMs,
        cwd: tmpdir(),
        maxBytes: OUTPUT_MAX_BYTES,
        cleanEnvironment: true,
        environment: definedFields({
          ...toolchain.backgroundEnvironment(),
          ...Object.fromEntries(PASSED.map((name) => [name, env[name]])),
          ...{ GH_PROMPT_DISABLED: '1', GH_NO_UPDATE_NOTIFIER: '1', GH_PAGER: 'cat', CLICOLOR: '0' },
        }),
      })
      // With code 1 or 8 the tool may still have printed the checks: output that starts with [ is
      // kept, and the rest falls through to the failures. A null code reads as 0 here but fails
      // the strict comparison below, so a run without an exit code is a failure.
      const isCheckList = args[1] === 'checks' && CHECK_CODES.includes(code ?? 0) && /^\s*\[/.test(stdout)
      if (code === 0 || isCheckList) return { out: stdout }
      const known = FAILURES.find(([words]) => words.test(stderr))?.[1]
      return { out: '', failure: code === NOT_SIGNED_IN ? 'unauthenticated' : (known ?? 'failed') }
    } catch (error) {
      const code = textOr((error as { code?: unknown }).code, '')
      // A file that the system can't find counts the same as a tool reported as missing.
      const isMissing = error instanceof MissingToolError || code === 'ENOENT'
      return { out: '', failure: isMissing ? 'missing' : code === 'ETIMEDOUT' ? 'timeout' : 'failed' }
    }
  }
}
