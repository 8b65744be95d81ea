import { normalizeCombo } from '../../../shared/desktop/keys.ts'
import type { SystemDialogInfo, SystemDialogKind } from './system-dialogs.ts'

/** How long after an input an alert is still attributed to it. */
const SELF_SURFACE_WINDOW_MS = 3000
/** The maximum number of Escape presses for one dialog owner in one run. */
const SELF_SURFACE_MAX_DISMISS = 2
/** How long the input before a refused one can be undone. */
const BATCH_UNDO_MS = 3000

type Dialog = Pick<SystemDialogInfo, 'kind' | 'owner' | 'bundle'>

/** Dialogs that a run may have opened; all others are the user's, whoever caused them. */
const isDismissible = (kind: SystemDialogKind) => kind === 'alert'

const keyOf = ({ bundle, owner }: Dialog) => (bundle || owner).toLowerCase()

/** Decides whether an alert came from the run's own input, so that the run may close it. */
export class SelfSurfaceTracker {
  #clearAt = 0
  #passAt = 0
  #input: { opener: boolean; targets: string[]; at: number } | undefined
  #dismissed = new Map<string, number>()

  reset(): void {
    this.#clearAt = 0
    this.#passAt = 0
    this.#input = undefined
    this.#dismissed.clear()
  }

  /** An `opener` opens a panel or a menu; `targets` are the bundle and the name of the application it went to. */
  noteInput(opener: boolean, targets: readonly string[], now = Date.now()): void {
    this.#input = { opener, targets: targets.filter(Boolean).map((name) => name.toLowerCase()), at: now }
  }

  /** Records that no dialog was on the screen. */
  noteClear(now = Date.now()): void {
    this.#clearAt = now
  }

  /** Records that an input was allowed. */
  notePass(now = Date.now()): void {
    this.#passAt = now
  }

  noteDismiss(dialog: Dialog): void {
    const key = keyOf(dialog)
    this.#dismissed.set(key, (this.#dismissed.get(key) ?? 0) + 1)
  }

  selfCaused(dialog: Dialog | null, now = Date.now()): boolean {
    const input = this.#input
    if (!dialog || !isDismissible(dialog.kind)) return false
    if (this.#clearAt === 0 || this.#passAt < this.#clearAt) return false
    if (now - this.#passAt > SELF_SURFACE_WINDOW_MS || !input || input.at < this.#passAt) return false
    const isTarget = [dialog.bundle, dialog.owner].some((name) => input.targets.includes(name.toLowerCase()))
    return (input.opener || isTarget) && (this.#dismissed.get(keyOf(dialog)) ?? 0) < SELF_SURFACE_MAX_DISMISS
  }
}

/** Why a guard refused an input, and what comes next. */
export interface GuardVerdict {
  guard: 'system-dialog' | 'focus'
  cause: 'self' | 'system'
  recoverable: true
  undo: 'escape' | null
  /** The user has to act. */
  handBack: boolean
  waitFor: { kind: 'dialog-gone'; owner: string; bundle: string } | null
}

export function systemDialogVerdict(dialog: Dialog, selfCaused: boolean): GuardVerdict {
  const { kind, owner, bundle } = dialog
  const [guard, recoverable] = ['system-dialog', true] as const
  if (selfCaused && isDismissible(kind))
    return { guard, cause: 'self', recoverable, undo: 'escape', handBack: false, waitFor: null }
  const waitFor = { kind: 'dialog-gone', owner, bundle } as const
  return { guard, cause: 'system', recoverable, undo: null, handBack: true, waitFor }
}

/** Chords whose effect is a panel that Escape closes; Windows has Control for the command key. */
const PANEL_CHORDS = new Set(
  'cmd+f cmd+k cmd+o cmd+p cmd+space cmd+shift+g cmd+shift+o cmd+shift+p cmd+shift+s cmd+shift+slash'.split(
    ' ',
  ),
)

/** The key that closes what the input opened; undefined when it isn't meant to open anything. */
export function undoForInput(action: string, text: string): 'escape' | undefined {
  if (action === 'right_click') return 'escape'
  if (action !== 'key') return undefined
  const chord = normalizeCombo(text)?.signature.replace(/^ctrl\+/, 'cmd+')
  return chord && PANEL_CHORDS.has(chord) ? 'escape' : undefined
}

interface UndoEntry {
  action: string
  undo: 'escape' | undefined
  at: number
  /** The application in front, by its bundle or name; empty when unknown. */
  front: string
}

/** Remembers the last input, to undo it once when the next one is refused. */
export class InputUndoLedger {
  #last: UndoEntry | undefined

  reset(): void {
    this.#last = undefined
  }

  note(action: string, text: string, front: string, now = Date.now()): void {
    this.#last = { action, undo: undoForInput(action, text), at: now, front: front.toLowerCase() }
  }

  takeUndo(front: string, now = Date.now()): UndoEntry | null {
    const last = this.#last
    if (!last?.undo || now - last.at > BATCH_UNDO_MS || last.front !== front.toLowerCase()) return null
    this.#last = undefined
    return last
  }
}
