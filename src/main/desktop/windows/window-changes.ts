import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { Frame, WindowMoveResult, WindowTarget } from '../../../shared/ipc/windows.ts'
import { asObject, type JsonObject } from '../../../shared/util/json.ts'
import type { AskHelper } from './ask-helper.ts'
import { isFrame, sidesOf } from './frame.ts'

const MOVE_TIMEOUT_MS = 4000
const RAISE_TIMEOUT_MS = 2500
const STATE_TIMEOUT_MS = 4000

interface WindowChangesDeps {
  os: Pick<OperatingSystem, 'name'>
  askHelper: AskHelper
  axBinaryPath(): string | null
  /** The user's switch for operating applications. */
  axControlAllowed(): boolean
  /** The first-run tour keeps windows where it shows them. */
  isLiveSetupActive(): boolean
  forgetWindows(): void
}

export type Changed = { ok: true } | { ok: false; error: string }

export type WindowChanges = ReturnType<typeof createWindowChanges>

const digits = (value: number) => `${value}` as const
export const errorOf = (reply: { error?: unknown } | null): string =>
  typeof reply?.error === 'string' && reply.error ? reply.error : 'helper-failed'

function appliedFrame(reply: unknown): Frame {
  const sides = asObject(reply) ?? {}
  const side = (name: keyof Frame) => (Number.isFinite(sides[name]) ? (sides[name] as number) : 0)
  return { x: side('x'), y: side('y'), w: side('w'), h: side('h') }
}

/** Moves, raises and resizes windows of other applications. */
export function createWindowChanges(deps: WindowChangesDeps) {
  const { os, askHelper, axBinaryPath, axControlAllowed, isLiveSetupActive, forgetWindows } = deps
  /** Moves under way, by where their windows are. */
  const moving = new Map<string, Promise<unknown>>()

  /** `to` is where the window is to be moved. */
  function refusal(pid: number, to?: Frame): string | undefined {
    if (!(pid > 0)) return 'usage'
    if (pid === process.pid) return 'self'
    if (to && isLiveSetupActive()) return 'setup-active'
    if (to && !isFrame(to)) return 'invalid-rect'
    if (!axControlAllowed()) return 'privacy-gate'
    return axBinaryPath() ? undefined : 'helper-missing'
  }

  /** Whatever the outcome, the cached window list may be stale. */
  const change: AskHelper = async (command, timeoutMs) => {
    const reply = await askHelper(command, timeoutMs)
    forgetWindows()
    return reply
  }

  const changeIfAllowed: AskHelper = async (command, timeoutMs) =>
    axControlAllowed() ? change(command, timeoutMs) : { ok: false, error: 'privacy-gate' }

  async function sendMove({ pid, id, ...from }: WindowTarget, to: Frame): Promise<JsonObject | null> {
    const sides = [...sidesOf(to), ...(isFrame(from) ? sidesOf(from) : [])].map((side) => digits(side!))
    if (os.name === 'win32')
      return change(['movewindow', digits(id || 0), digits(pid), ...sides], MOVE_TIMEOUT_MS)
    // Two maximized windows have the same place.
    if (id) return change(['movewindow', digits(pid), ...sides, `--id=${id}`], MOVE_TIMEOUT_MS)
    // Without a number, the macOS helper finds it by its frame, so the second of two with the same frame must wait.
    const place = [pid, ...sidesOf(from)].join()
    const turn = (moving.get(place) ?? Promise.resolve()).then(() =>
      change(['movewindow', digits(pid), ...sides], MOVE_TIMEOUT_MS),
    )
    moving.set(place, turn)
    const reply = await turn
    if (moving.get(place) === turn) moving.delete(place)
    return reply
  }

  return {
    async moveWindow(target: WindowTarget, to: Frame): Promise<WindowMoveResult> {
      const { pid } = target
      const error = os.name === 'linux' ? 'unsupported-platform' : refusal(pid, to)
      if (error) return { ok: false, error }
      const reply = await sendMove(target, to)
      if (reply?.ok !== true) return { ok: false, error: errorOf(reply) }
      const exact = reply.exact === true
      const resized = reply.resized !== false
      const applied = appliedFrame(reply.applied)
      const { x, y, w, h } = applied
      console.log(`[jarn-windows] move pid=${pid} → ${w}x${h} @${x},${y} exact=${exact} resized=${resized}`)
      return { ok: true, exact, resized, applied }
    },

    /** On a Mac. */
    async raiseWindow(target: WindowTarget): Promise<Changed> {
      const { pid, id, x, y, w, h } = target
      const error = os.name === 'darwin' ? refusal(pid) : 'unsupported-platform'
      if (error) return { ok: false, error }
      const place = isFrame(target) ? ([`--x=${x!}`, `--y=${y!}`, `--w=${w!}`, `--h=${h!}`] as const) : []
      // Two maximized windows have the same place.
      const number = id ? ([`--id=${id}`] as const) : []
      const reply = await change(['raisewindow', `--pid=${pid}`, ...number, ...place], RAISE_TIMEOUT_MS)
      if (reply?.ok === true) return { ok: true }
      if (reply) console.log(`[jarn-windows] raise pid=${pid} refused: ${errorOf(reply)}`)
      return { ok: false, error: errorOf(reply) }
    },

    changeIfAllowed,

    /** On Windows. Returns the helper's reply. */
    raiseById: ({ id, pid }: { id: number; pid: number }): Promise<JsonObject | null> =>
      changeIfAllowed(['raise', digits(id), digits(pid)], RAISE_TIMEOUT_MS),

    /** On Windows: "minimize", "maximize", or any other word to restore the window. */
    async winWindowState(id: number, pid: number, state: string): Promise<Changed> {
      const reply = await changeIfAllowed(['windowstate', digits(id), digits(pid), state], STATE_TIMEOUT_MS)
      if (reply?.ok !== true) return { ok: false, error: errorOf(reply) }
      const { minimized, maximized } = reply
      const done =
        state === 'minimize'
          ? minimized === true
          : minimized !== true && (state !== 'maximize' || maximized === true)
      return done ? { ok: true } : { ok: false, error: 'unchanged' }
    },
  }
}
