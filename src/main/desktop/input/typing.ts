/*
 * Puts text into the focused field, by keystrokes or by a paste that borrows the clipboard. Both
 * ways pass through `insert`, which checks for a route, takes the stop signal, fits the text to
 * the target and asks `beforeInput` before any key is sent. `focusAndPaste` clicks first, may
 * select the old content, and ends in `pasteText`, so it asks again before each of these steps. A
 * stop and a change of the front app are separate signals, and a stop takes precedence when both
 * have happened.
 */
import type { Clipboard } from '../../../platform/clipboard.ts'
import type { Point } from '../../../platform/screen.ts'
import { normalizeCombo } from '../../../shared/desktop/keys.ts'
import type { FocusedElement } from '../accessibility/focused-element.ts'
import { FRONT_CHANGED, type FrontWatch } from '../focus/front-change.ts'
import type { AppRef } from '../focus/same-app.ts'
import type { InputCancel } from './input-cancel.ts'
import type { InputRoutes } from './input-routes.ts'
import { textForTarget } from './insertion-text.ts'
import type { KeyPresses } from './key-presses.ts'
import { describeInsertion } from './paste-receipt.ts'
import { runPasteTransaction } from './paste-transaction.ts'
import type { PasteboardBridge } from './pasteboard-bridge.ts'
import { type AxRunReply, refused } from './run-reply.ts'
import { win32TypeTextViaAx } from './windows-typing.ts'

const DEFAULT_KEY_DELAY_MS = 4
/** Fields that complete what is typed fall behind fast keys. */
const AUTOCOMPLETE_KEY_DELAY_MS = 45
/**
 * Caps the delay a caller asks for: 400 becomes 250, which is still four keys a second.
 */
const MAX_KEY_DELAY_MS = 250
/**
 * Pauses after the click and after select-all, since the target app handles both in its own time
 * and a paste sent too early could miss the field or the selection.
 */
const FOCUS_SETTLE_MS = 120
const SELECT_SETTLE_MS = 40

/**
 * Compared with lowercased roles, so an entry with a capital letter would never match.
 */
const AUTOCOMPLETE_KINDS = ['axcombobox', 'axsearchfield', 'combobox', 'searchbox']

/** How long to wait between the keys that go to the element. */
export function keyDelayFor(
  focused: Pick<FocusedElement, 'role' | 'subrole' | 'autocomplete'> | null,
): number {
  // Any one sign is enough: the flag, the role or the subrole. With no focused element the default
  // pace applies.
  const completes =
    focused?.autocomplete ||
    [focused?.role, focused?.subrole].some((kind) => kind && AUTOCOMPLETE_KINDS.includes(kind.toLowerCase()))
  return completes ? AUTOCOMPLETE_KEY_DELAY_MS : DEFAULT_KEY_DELAY_MS
}

interface InsertionOptions {
  /** The result of `keyDelayFor`. Defaults to the system's pace. */
  keyDelayMs?: number
  /** Called right before any input is sent. A refusal becomes the operation's reply. */
  beforeInput?(): AxRunReply | null | undefined | Promise<AxRunReply | null | undefined>
}

interface TypingDeps {
  clipboard: Clipboard
  cancel: Pick<InputCancel, 'inputSignal' | 'sleep'>
  routes: InputRoutes
  keys: Pick<KeyPresses, 'pressChord' | 'win32ChordRung'>
  bridge: PasteboardBridge
  clickAt(point: Point): Promise<AxRunReply>
  /** The application that the user works in. */
  getLastUserFrontmostApp(): AppRef | null
  /**
   * The watch runs until its `end` is called, so each use here ends it in `finally`.
   */
  watchFront(app: AppRef | null): FrontWatch
  isTerminalTarget(name: string, bundle: string): boolean
}

const NOT_REPLACED = 'the old text of the field could not be selected, so nothing was pasted'
/**
 * Written the Mac way; on Windows the same chord goes out as ctrl+v.
 */
const PASTE = normalizeCombo('cmd+v')!
const SELECT_ALL = normalizeCombo('cmd+a')!

/** Types or pastes text into the focused field. */
export function createTyping(deps: TypingDeps) {
  const { clipboard, cancel, routes, keys, bridge, getLastUserFrontmostApp } = deps
  const { byRoute, inputRoute, perform, runAx } = routes

  // An unknown app is treated as no terminal, so its line breaks stay. The log names the app and
  // the step but not the text, which may be private.
  function forInsertion(text: string, where: string): string {
    const app = getLastUserFrontmostApp()
    const fitting = textForTarget(text, app !== null && deps.isTerminalTarget(app.name, app.bundle))
    if (fitting !== text)
      console.log(
        `[jarn-input] ${where}: collapsed newline(s) for the terminal target "${app?.name ?? ''}" — a line break there would have run the command`,
      )
    return fitting
  }

  /** What typing and pasting have in common before the first key. */
  async function insert(
    where: 'typeText' | 'pasteText',
    failure: string,
    text: string,
    { beforeInput }: InsertionOptions,
    work: (text: string, signal: AbortSignal) => Promise<AxRunReply>,
  ): Promise<AxRunReply> {
    if (!text) return refused('empty')
    return perform(failure, async () => {
      if (!inputRoute()) return refused('input-unavailable')
      // Taken before `beforeInput` is awaited. A stop during that wait then still counts, even if
      // input has been rearmed since.
      const signal = cancel.inputSignal()
      const fitting = forInsertion(text, where)
      // A second check, because fitting can leave nothing: a lone line break for a terminal
      // becomes empty.
      if (!fitting) return refused('empty')
      const refusal = await beforeInput?.()
      // Comes before the refusal, so a stop during the check is reported as "aborted" whatever the
      // check answered.
      if (signal.aborted) return refused('aborted')
      return refusal ?? work(fitting, signal)
    })
  }

  async function pressPaste(signal: AbortSignal): Promise<void> {
    const { ok, error } = signal.aborted ? refused('aborted') : await keys.pressChord(PASTE)
    // The callback returns no value, so throwing is how the transaction learns that the chord
    // failed.
    if (!ok) throw new Error(error || 'paste-chord-failed')
  }

  const pasteText = (text: string, options: InsertionOptions = {}): Promise<AxRunReply> =>
    insert('pasteText', 'paste-failed', text, options, async (fitting, signal) => {
      // The clipboard and the field are read first, which takes a busy app a while.
      const { changed, end } = deps.watchFront(getLastUserFrontmostApp())
      const { receipt, ...result } = await runPasteTransaction(fitting, {
        clipboard,
        bridge,
        pressPaste: () => pressPaste(signal),
        // A function, not a value, so that the transaction sees the signals as they are when it
        // asks, not as they were at the start.
        refusal: () => (signal.aborted ? 'aborted' : changed.aborted ? FRONT_CHANGED : undefined),
      }).finally(end)
      return { ...result, insertion: receipt, evidence: describeInsertion(receipt) }
    })

  return {
    pasteText,

    typeText: (text: string, options: InsertionOptions = {}): Promise<AxRunReply> =>
      insert('typeText', 'type-failed', text, options, (fitting, signal) => {
        const { keyDelayMs = 0 } = options
        // Zero stands for the system's pace. Negative, NaN and infinite delays fall back to it
        // instead of being capped.
        const delay =
          keyDelayMs > 0 && Number.isFinite(keyDelayMs) ? Math.min(MAX_KEY_DELAY_MS, keyDelayMs) : 0
        return byRoute(
          'type-failed',
          async (input) => {
            const { changed, end } = deps.watchFront(getLastUserFrontmostApp())
            // Either signal stops the typing: the user's stop or another app coming to the front.
            const reply = await input
              .typeText(fitting, delay, AbortSignal.any([signal, changed]))
              .finally(end)
            // Blames the front change only if typing failed and no stop was asked for. Text that
            // was completed before the switch remains a success.
            const hasLeft = !reply.ok && changed.aborted && !signal.aborted
            return hasLeft ? { ...reply, error: { ...reply.error, message: FRONT_CHANGED } } : reply
          },
          () =>
            win32TypeTextViaAx(fitting, {
              runAx,
              pressChord: keys.win32ChordRung,
              isAborted: () => signal.aborted,
            }),
        )
      }),

    /** Clicks into a field and pastes. `replace` replaces the field's content. */
    async focusAndPaste(
      point: Point,
      text: string,
      { replace, ...options }: InsertionOptions & { replace?: boolean } = {},
    ): Promise<AxRunReply> {
      // Refused here as well as in `insert`, since otherwise the click would already have
      // happened.
      if (!text) return refused('empty')
      return perform('paste-failed', async () => {
        const signal = cancel.inputSignal()
        // Asked before the click and before selecting; `pasteText` then asks once more. With
        // `replace` that makes three calls to `beforeInput`, so it must bear repetition.
        const ask = async () =>
          (await options.beforeInput?.()) ?? (signal.aborted ? refused('aborted') : undefined)
        const refusal = await ask()
        if (refusal) return refusal
        const clicked = await deps.clickAt(point)
        if (!clicked.ok) return clicked
        await cancel.sleep(FOCUS_SETTLE_MS)
        if (replace) {
          const held = await ask()
          if (held) return held
          const selected = await keys.pressChord(SELECT_ALL)
          // Otherwise the text would be inserted into the old one and reported as replacing it.
          if (!selected.ok) return { ...selected, evidence: NOT_REPLACED }
          await cancel.sleep(SELECT_SETTLE_MS)
        }
        // `pasteText` takes a signal of its own, so a stop during the click or the pauses has to
        // be caught here, on the signal taken at the start.
        return signal.aborted ? refused('aborted') : pasteText(text, options)
      })
    },
  }
}
