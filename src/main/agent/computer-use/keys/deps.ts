import type { Effect } from '../../../../shared/loop/plan/vocabulary.ts'
import type { LoopGate } from '../../../safety/gate/loop-gate.ts'
import type { KeysMatch, WaitDownloadSpec } from './grammar/records.ts'
import type { FocusedField } from './read-back.ts'
import type { RefusedDrafts } from './refused-drafts.ts'
import type { KeysElement } from './selectors.ts'

export interface KeysReply {
  ok: boolean
  error?: string
}

export interface KeysFront {
  name: string
  bundle: string
}

export interface KeysWindow {
  id: number
  pid: number
}

/** The app in front and its window. A read that fails resolves to null. */
export interface KeysDesktop {
  front(): Promise<KeysFront | null>
  /** Whether the app is in front. It is brought back only from behind Jarn's own windows. */
  pinInFront(app: KeysFront): Promise<boolean>
  frontWindowId(): Promise<KeysWindow | null>
  /** Whether the window is open, and neither minimized nor hidden. */
  isWindowShown(window: KeysWindow): Promise<boolean | null>
  refront(window: KeysWindow): Promise<unknown>
  title(): Promise<string | null>
  focused(): Promise<FocusedField | null>
  /** With `scrolled`, also the elements that are scrolled out of view. */
  elements(options?: { scrolled?: boolean }): Promise<KeysElement[] | null>
  /** Whether something else lies over the middle of the element, as where the page ends below a toolbar. */
  isCovered(element: KeysElement, match: KeysMatch): Promise<boolean>
  /**
   * Scrolls to the element with the text or, with `kinds`, to a control with such a tag that is called so. With
   * `beside`, the label of a field, it has to be in the same form. Resolves to false when there is none.
   */
  scrollTo(text: string, among?: { kinds: readonly string[]; beside?: string }): Promise<boolean>
  clipboard(): Promise<string | null>
  terminalTabDone(front: KeysFront): Promise<boolean | null>
}

export interface KeysInput {
  /**
   * Why no input may be sent now, such as a system dialog; null when it may. A click's `text` is its label. With
   * `isDone`, what the input was for has been done without it.
   * `confirm` asks the user about a terminal command that needs their yes.
   */
  refusal(
    action: 'key' | 'type' | 'click',
    text: string,
    confirm: (question: string) => Promise<boolean>,
  ): Promise<{ why: string; isDone?: boolean } | null>
  key(chord: string): Promise<KeysReply>
  type(text: string): Promise<KeysReply>
  paste(text: string): Promise<KeysReply>
  /** `before` had the focus until now. */
  focusElement(element: KeysElement, match: KeysMatch, before: FocusedField | null): Promise<KeysReply>
  pressElement(element: KeysElement, match: KeysMatch): Promise<KeysReply>
}

export interface KeysDeps {
  desktop: KeysDesktop
  input: KeysInput
  gate: Pick<LoopGate, 'judge' | 'passed' | 'dropToken'>
  dialogs: {
    answerDialog(path: string, signal: AbortSignal): Promise<KeysReply>
    waitDownload(
      options: WaitDownloadSpec & { sinceMs: number; signal: AbortSignal },
    ): Promise<KeysReply & { path?: string }>
  }
  refusedDrafts: RefusedDrafts
  /** Why a step must not replace this text, of which the ask has not read everything. */
  lossOf(text: string): string | undefined
  sleep(ms: number, signal: AbortSignal): Promise<unknown>
  /** The wall clock. */
  now(): number
}

export interface KeysRunOptions {
  effect: Effect
  signal: AbortSignal
  /** Whom the step's message is for. */
  recipient?: string
  /** Return in a text field sends what the field holds. */
  composes?: boolean
  chat?: boolean
  /** Resolves to true only for a yes. */
  confirm?(question: string): Promise<boolean>
  /** Labels and chords that are never pressed. */
  never?: readonly string[]
}

/** Why a run ended early. */
export interface Halt {
  reason: string
  observed: string
  /** The message that the user did not want sent. */
  draft?: string
}
