import type { OperatingSystem } from '../../platform/operating-system.ts'
import type { PermissionStatus } from '../../shared/ipc/permissions.ts'
import { asObject, parseJson } from '../../shared/util/json.ts'
import type { HelperHealth } from '../desktop/helper/helper-health.ts'

export const CACHE_TTL_MS = 2000
/** Generous, because a busy machine starts programs slowly and a wrong "unknown" looks like a missing permission. */
const CHECK_TIMEOUT_MS = 6000
/** Includes the time for the user to read the system's prompt. */
const REQUEST_TIMEOUT_MS = 60_000
const FAILURE_LOG_EVERY_MS = 10 * 60_000
const MAX_ANSWER_BYTES = 65_536

type NativePermissionId = 'mic' | 'screen' | 'ax' | 'input'

/** The permissions as a fresh process sees them. */
type NativePermSnapshot = Record<NativePermissionId, PermissionStatus>

export interface NativePermissionsDeps
  extends Pick<HelperHealth, 'helperQuiet' | 'noteHelperExecFailure' | 'noteHelperOk'> {
  os: Pick<OperatingSystem, 'name' | 'run'>
  axBinaryPath(): string | null
  reportError(
    error: string,
    context: { where: string; level: 'warning'; data: Record<string, unknown> },
  ): void
  now?(): number
}

export interface NativePermissions {
  /** Null when the helper can't tell. */
  nativePermCheck(): Promise<NativePermSnapshot | null>
  invalidatePermCache(): void
  /** Raises the system's prompt for one permission; null when the helper can't. */
  nativePermRequest(which: NativePermissionId): Promise<{ granted: boolean; status: PermissionStatus } | null>
}

const STATUSES: readonly PermissionStatus[] = ['granted', 'denied', 'restricted', 'not-determined']

export function asStatus(word: unknown): PermissionStatus {
  return STATUSES.find((status) => status === word) ?? 'unknown'
}

/** macOS does not report most permission changes to a running process, so a fresh native helper checks them. */
export function createNativePermissions(deps: NativePermissionsDeps): NativePermissions {
  const { os, axBinaryPath, now = Date.now } = deps
  /** The last check, running or done; `at` is when it was done. */
  let check: { answer: Promise<NativePermSnapshot | null>; at?: number } | undefined
  const loggedAt = new Map<string, number>()

  function logFailure(args: readonly string[], what: string): void {
    const key = `${args[0]} ${what}`
    if (now() - (loggedAt.get(key) ?? Number.NEGATIVE_INFINITY) < FAILURE_LOG_EVERY_MS) return
    loggedAt.set(key, now())
    console.warn(`[jarn-desktop] perm-native: \`jarn-ax ${args.join(' ')}\` failed: ${what}`)
  }

  async function runHelper(
    args: readonly string[],
    timeoutMs: number,
  ): Promise<Record<string, unknown> | null> {
    const path = os.name === 'darwin' && !deps.helperQuiet() ? axBinaryPath() : null
    if (!path) return null
    let stdout: string
    try {
      const result = await os.run(path, args, { timeoutMs, maxBytes: MAX_ANSWER_BYTES })
      if (result.code !== 0) {
        logFailure(args, result.code === null ? 'ended by a signal' : `exit code ${result.code}`)
        return null
      }
      stdout = result.stdout
    } catch (error) {
      const { code, message } = error as NodeJS.ErrnoException
      if (!deps.noteHelperExecFailure(String(code))) logFailure(args, code ?? message)
      return null
    }
    deps.noteHelperOk()
    return asObject(parseJson(stdout))
  }

  async function runCheck(): Promise<NativePermSnapshot | null> {
    const answer = await runHelper(['permcheck'], CHECK_TIMEOUT_MS)
    if (answer?.ok !== true) return null
    const { mic, screen, ax, input } = answer
    return { mic: asStatus(mic), screen: asStatus(screen), ax: asStatus(ax), input: asStatus(input) }
  }

  return {
    nativePermCheck() {
      if (check && (check.at === undefined || now() - check.at < CACHE_TTL_MS)) return check.answer
      const started: typeof check = { answer: runCheck() }
      check = started
      void started.answer.then(() => {
        started.at = now()
      })
      return started.answer
    },
    // A running check may predate the change: its callers get its result, later callers don't.
    invalidatePermCache() {
      check = undefined
    },

    async nativePermRequest(which) {
      const answer = await runHelper(['permrequest', which], REQUEST_TIMEOUT_MS)
      check = undefined
      if (answer?.ok !== true) {
        deps.reportError(`native permission request unavailable for ${which}`, {
          where: 'perm.native_request_unavailable',
          level: 'warning',
          data: { permission: which, helper: axBinaryPath() ? 'present' : 'missing' },
        })
        return null
      }
      return { granted: answer.granted === true, status: asStatus(answer.status) }
    },
  }
}
