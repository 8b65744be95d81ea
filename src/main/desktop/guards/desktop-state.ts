import type { SystemName } from '../../../platform/operating-system.ts'
import { asObject, parseJson, textOr } from '../../../shared/util/json.ts'
import { HelperRunError, type RunHelper } from '../helper/run-result.ts'

export const DESKTOP_STATE_TIMEOUT_MS = 1500
/** Extra time for a helper that overruns its own timeout. */
const GRACE_MS = 250
const MESSAGE_MAX = 120

/** Undefined means that the helper could not determine it. */
type Known = boolean | undefined

interface DesktopStateWindow {
  /** 0 when unknown, as is the process. */
  hwnd: number
  pid: number
  /** Its application runs as administrator. */
  elevated: Known
  integrity: string
  /** It doesn't respond. */
  hung: boolean
  /** Windows would refuse Jarn's input to it. */
  blocksInput: Known
  reason?: string
}

/** Why input and reading may fail on Windows without an error. */
export interface DesktopState {
  applicable: true
  /** Input doesn't reach the user's desktop. */
  locked: boolean
  /** Windows asks for an administrator on a desktop of its own. */
  secure: Known
  sessionLocked: Known
  inputDesktop: string | null
  self: { pid: number; elevated: Known; integrity: string }
  foreground: DesktopStateWindow
  target?: DesktopStateWindow
  ms?: number
}

const known = (value: unknown): Known => (typeof value === 'boolean' ? value : undefined)
const nonEmpty = (value: unknown) => (typeof value === 'string' && value ? value : undefined)

const processOf = (raw: Record<string, unknown>) => ({
  pid: Number(raw.pid) || 0,
  elevated: known(raw.elevated),
  integrity: nonEmpty(raw.integrity) ?? 'unknown',
})

function windowOf(raw: unknown): DesktopStateWindow | null {
  const window = asObject(raw)
  if (!window) return null
  const reason = nonEmpty(window.reason)
  return {
    hwnd: Number(window.hwnd) || 0,
    ...processOf(window),
    hung: window.hung === true,
    blocksInput: known(window.blocksInput),
    ...(reason && { reason }),
  }
}

export function parseDesktopState(stdout: string): DesktopState | null {
  const reply = asObject(parseJson(stdout))
  const foreground = windowOf(reply?.foreground)
  if (reply?.ok !== true || typeof reply.locked !== 'boolean' || !foreground) return null
  const target = windowOf(reply.target)
  return {
    applicable: true,
    locked: reply.locked,
    secure: known(reply.secure),
    sessionLocked: known(reply.sessionLocked),
    inputDesktop: textOr(reply.inputDesktop, null),
    self: processOf(asObject(reply.self) ?? {}),
    foreground,
    ...(target && { target }),
    ...(typeof reply.ms === 'number' && { ms: reply.ms }),
  }
}

const logFailure = (what: string) => console.warn(`[jarn-desktop] desktop state: ${what}`)

function describe(error: unknown): string {
  const { killed, code, message } = error as Partial<HelperRunError>
  const exit = typeof code === 'number' ? `, exit ${code}` : ''
  return `${killed ? 'timed out' : 'helper error'}${exit}: ${String(message).slice(0, MESSAGE_MAX)}`
}

function questionAbout({ hwnd = 0, pid = 0 }: { hwnd?: number; pid?: number }): string[] {
  if (hwnd > 0) return [`--hwnd=${Math.trunc(hwnd)}`]
  return pid > 0 ? [`--pid=${Math.trunc(pid)}`] : []
}

/** Returns a reader that never rejects, and resolves null when the state can't be determined. */
export function createDesktopStateReader(deps: {
  os: { name: SystemName }
  runHelper: RunHelper
  /** Whether the user's session is locked. */
  isLocked(): boolean
}) {
  return async function readDesktopState({
    target = {},
  }: {
    target?: { hwnd?: number; pid?: number }
  } = {}): Promise<DesktopState | { applicable: false } | null> {
    if (deps.os.name !== 'win32') return { applicable: false }
    const late = Promise.withResolvers<never>()
    const timer = setTimeout(
      () => late.reject(new HelperRunError('no answer', { killed: true })),
      DESKTOP_STATE_TIMEOUT_MS + GRACE_MS,
    ).unref()
    try {
      const run = deps.runHelper(['desktopstate', ...questionAbout(target)], {
        timeout: DESKTOP_STATE_TIMEOUT_MS,
      })
      const state = parseDesktopState((await Promise.race([run, late.promise])).stdout)
      if (!state) logFailure('no usable answer (an older helper without desktopstate?)')
      // The helper can't tell a locked screen from the question of an administrator's rights.
      return state?.locked && !deps.isLocked() ? { ...state, secure: true } : state
    } catch (error) {
      logFailure(describe(error))
      return null
    } finally {
      clearTimeout(timer)
    }
  }
}
