import type { DesktopWindow, WindowList } from '../../../shared/ipc/windows.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import { pause } from '../../../shared/util/pause.ts'
import { errorOf, type WindowChanges } from './window-changes.ts'

const WIN_RAISE_POLL_MS = 150
/** An application may take its time over closing, or over asking whether to save. */
const CLOSE_TIMEOUT_MS = 5000
const PRESS_TIMEOUT_MS = 5000

export interface AppWindowsDeps extends Pick<WindowChanges, 'changeIfAllowed' | 'raiseById'> {
  listWindows(options: { fresh: true; quiet: true }): Promise<WindowList>
  sleep?(ms: number): Promise<unknown>
  now?(): number
}

/** The process decides when it is known, else any of the names. */
interface AppQuery {
  pid?: number
  names?: readonly string[]
}

type WinRaiseResult = { waitedMs: number } & (
  | { ok: true; method: string }
  /** "no-window" when none came up in time. */
  | { ok: false; error: string }
)

/** "needs-you": a window stayed open, for example to ask whether to save. */
type CloseOutcome = 'closed' | 'quit' | 'not-running' | 'needs-you' | 'error'

type SavePromptAnswer =
  | { ok: true; outcome: 'pressed'; closed: boolean }
  | { ok: false; outcome: 'no-prompt' }
  | { ok: false; outcome: 'error'; error: string }

const plainName = (name: string) =>
  name
    .trim()
    .toLowerCase()
    .replace(/\.exe$/, '')

export const isVisible = ({ onScreen, minimized }: DesktopWindow): boolean => onScreen && !minimized

/** The front-most visible window of an application. */
function pickWindowToRaise(windows: readonly DesktopWindow[], query: AppQuery): DesktopWindow | undefined {
  const { pid = 0 } = query
  const names = new Set(query.names?.map(plainName).filter(Boolean))
  const isMeant = (window: DesktopWindow) =>
    pid > 0 ? window.pid === pid : [window.app, window.exe ?? ''].some((name) => names.has(plainName(name)))
  return windows.find((window) => window.pid !== process.pid && isVisible(window) && isMeant(window))
}

/** Operations on all windows of an application, on Windows. */
export function createAppWindows(deps: AppWindowsDeps) {
  const { listWindows, changeIfAllowed, raiseById, sleep = pause, now = Date.now } = deps
  /** The window that a close left open, by its application's name. */
  const savePromptWindows = new Map<string, Pick<DesktopWindow, 'id' | 'pid'>>()

  const list = () => listWindows({ fresh: true, quiet: true })
  const close = ({ id, pid }: DesktopWindow): Promise<JsonObject | null> =>
    changeIfAllowed(['closewindow', `${id}`, `${pid}`, '--asked'], CLOSE_TIMEOUT_MS)

  return {
    /** Brings an application forward as soon as it has a window. */
    async winRaiseAppWindow(query: AppQuery, waitMs: number): Promise<WinRaiseResult> {
      const startedAt = now()
      for (;;) {
        const window = pickWindowToRaise((await list()).windows, query)
        if (window) {
          const reply = await raiseById(window)
          const waitedMs = now() - startedAt
          if (reply?.ok !== true) return { ok: false, error: errorOf(reply), waitedMs }
          const method = typeof reply.method === 'string' && reply.method ? reply.method : 'raise'
          return { ok: true, method, waitedMs }
        }
        const waitedMs = now() - startedAt
        if (waitedMs >= waitMs) return { ok: false, error: 'no-window', waitedMs }
        await sleep(Math.min(WIN_RAISE_POLL_MS, waitMs - waitedMs))
      }
    },

    /** Closes the front window of an application, or with "quit" all that can be seen. */
    async winCloseAppWindows(app: string, mode: 'quit' | 'window'): Promise<CloseOutcome> {
      const { ok, windows } = await list()
      if (!ok) return 'error'
      const first = pickWindowToRaise(windows, { names: [app] })
      if (!first) return 'not-running'
      const targets =
        mode === 'quit' ? windows.filter((window) => window.pid === first.pid && isVisible(window)) : [first]
      let open: DesktopWindow | undefined
      for (const window of targets) {
        const reply = await close(window)
        if (reply?.ok !== true) return 'error'
        if (reply.closed !== true) open ??= window
      }
      if (!open) return mode === 'quit' ? 'quit' : 'closed'
      savePromptWindows.set(plainName(app), open)
      await raiseById(open)
      return 'needs-you'
    },

    /** Answers the save prompt that a close left open. */
    async winAnswerSavePrompt(app: string, choice: 'save' | 'discard' | 'cancel'): Promise<SavePromptAnswer> {
      const { ok, windows } = await list()
      if (!ok) return { ok: false, outcome: 'error', error: 'list-failed' }
      const name = plainName(app)
      const asking = savePromptWindows.get(name)
      const window = windows.find(({ id, pid }) => id === asking?.id && pid === asking.pid)
      if (!window) {
        savePromptWindows.delete(name)
        return { ok: false, outcome: 'no-prompt' }
      }
      const command = ['saveprompt', `${window.id}`, `${window.pid}`, choice] as const
      const reply = await changeIfAllowed([...command], PRESS_TIMEOUT_MS)
      const answered = reply?.ok === true
      const isGone = reply?.error === 'no-prompt'
      if (answered || isGone) savePromptWindows.delete(name)
      if (answered) return { ok: true, outcome: 'pressed', closed: reply.closed === true }
      return isGone
        ? { ok: false, outcome: 'no-prompt' }
        : { ok: false, outcome: 'error', error: errorOf(reply) }
    },
  }
}
