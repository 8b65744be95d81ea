import { comboIsBlocked } from '../../../../../shared/desktop/blocked-combos.ts'
import { normalizeCombo, win32Modifiers } from '../../../../../shared/desktop/keys.ts'
import type { ExecActionResult } from '../../../../../shared/ipc/computer-acts.ts'
import { clamp } from '../../../../../shared/util/clamp.ts'
import { isTerminalTarget } from '../../../../desktop/focus/app-keys.ts'
import { pasteNeverDispatched } from '../../../../desktop/input/paste-receipt.ts'
import { fieldKind } from '../../../../safety/gate/facts/roles.ts'
import { terminalTyping } from '../../../../safety/terminal/input-kinds.ts'
import { readBack } from '../../keys/read-back.ts'
import type { Checks } from '../checks.ts'
import type { Desktop } from '../deps.ts'
import type { TypeCheck } from '../hooks/keyboard-holds.ts'
import type { Act } from './bracket.ts'
import { typedPart, typeInPieces } from './type-in-pieces.ts'
import type { WindowsRungs } from './windows-rungs.ts'

const PASTE_FROM_CHARS = 1000
const HOLD_MAX_MS = 30_000
const HOLD_GRACE_MS = 4000
const DONE: ExecActionResult = { ok: true }

type FieldFacts = Pick<Extract<TypeCheck, { ok: true }>, 'keyDelayMs' | 'value'>

/** A final line break asks for Return after the text. */
export function splitSubmitText(typed: string): { text: string; submit: boolean } {
  let end = typed.length
  while (end > 0 && '\r\n'.includes(typed[end - 1]!)) end--
  return { text: typed.slice(0, end), submit: end < typed.length }
}

export type KeyboardActions = ReturnType<typeof createKeyboardActions>

export function createKeyboardActions(
  { platform, input, overlay, accessibility }: Desktop,
  checks: Checks,
  rungs: WindowsRungs,
) {
  const { keyboard } = checks

  const pressKey = (act: Act, text: string) =>
    act.send({ action: 'key', text }, async () => {
      overlay.pointer.pointFocused('key')
      rungs.winRememberPressPoint(undefined)
      return rungs.keyResult(text, await input.pressKeyComboOpen(text))
    })

  async function typeText(
    act: Act,
    text: string,
    { keyDelayMs, value }: FieldFacts,
  ): Promise<ExecActionResult> {
    const result = await typeInPieces<ExecActionResult>(text, {
      before: value,
      refusal: async (piece) => (await act.recheck()) ?? keyboard.writingRefusal(piece, act.front),
      type: (piece) =>
        piece === '\t'
          ? pressKey(act, 'tab')
          : act.send(
              { action: 'type', text: piece },
              async () => (await rungs.win32TypeRung('type', piece)) ?? input.typeText(piece, { keyDelayMs }),
            ),
      focused: () => accessibility.readFocusedElement().catch(() => null),
      sleep: input.sleep,
    })
    if (result.ok) return DONE
    const { reply, typed } = result
    if (typed === 0) return reply
    const error = `partly-typed: ${typedPart(typed)}. The rest was not: ${reply.error}`
    return { ok: false, error, focusChanged: reply.focusChanged, line: reply.line }
  }

  /** A typed line break is a Return, which would send the first line. A pasted one is not. */
  async function insert(act: Act, text: string, field: FieldFacts): Promise<ExecActionResult> {
    const hasLines = /[\r\n]/.test(text)
    if (!hasLines && text.length < PASTE_FROM_CHARS) return typeText(act, text, field)
    const pasted = await act.send({ action: 'type', text }, () => input.pasteText(text))
    return !hasLines && pasteNeverDispatched(pasted) ? typeText(act, text, field) : pasted
  }

  /** The text in the field that was clicked last. Undefined when it cannot be read. */
  async function pressedValue(): Promise<string | undefined> {
    const point = rungs.pressedField()
    if (!point) return undefined
    const { role, value } = await accessibility.runHitTestDaemon(point)
    return fieldKind({ role }) ? value : undefined
  }

  /** Some apps never report a focus, so only the field that was clicked for the text tells that it was lost. */
  async function lostText(text: string, app: string, before: string): Promise<ExecActionResult | null> {
    // A field may correct, format or shorten what is typed, so any change shows that the text arrived.
    const focused = async () => ((await pressedValue()) === before ? { value: before } : null)
    const { pass } = await readBack({ focused, sleep: input.sleep }, text, false)
    if (pass !== false) return null
    const error = `focus-lost: nothing in ${app} has keyboard focus, and the field that was clicked has not changed. If the text is not there, click the field again, then type again.`
    return { ok: false, error }
  }

  const keyRefusal = async (act: Act, action: string, chord: string) =>
    (await checks.terminalRefusal(action, chord, { front: act.front })) ?? keyboard.keyHold(chord, act.front)

  return {
    /** `first` is pressed right before: the text takes the place of what the field holds, or goes to its end. */
    async type(
      act: Act,
      given: string,
      first?: 'cmd+a' | 'cmd+right' | 'cmd+down',
    ): Promise<ExecActionResult> {
      if (!given) return { ok: false, error: 'empty' }
      const { front } = act
      const held = await checks.terminalRefusal('type', given, { front })
      if (held) return held
      // A terminal gets the one line that its gate has judged.
      const { text, submit } = (
        isTerminalTarget(front.name, front.bundle) ? terminalTyping : splitSubmitText
      )(given)

      const checked = await keyboard.beforeType(text, front)
      if (!checked.ok) return checked
      // After a typed tab, Return goes to another control, so it can only be judged then.
      const movesFocus = text.includes('\t') && !/[\r\n]/.test(text)
      const judgeReturn = () => keyboard.keyHold(checked.submitKey, front, movesFocus ? '' : text)
      // Otherwise asked before the typing, so that repeating the action after the user's yes does not type the text twice.
      const returnHold = submit && !movesFocus && (await judgeReturn())
      if (returnHold) return returnHold

      const placed = first ? await pressKey(act, first) : DONE
      if (!placed.ok) return placed
      overlay.pointer.pointFocused('type')
      const before = text && checked.unfocused ? await pressedValue() : undefined
      const inserted = text
        ? await insert(act, text, first === 'cmd+a' ? { ...checked, value: '' } : checked)
        : DONE
      const lost = inserted.ok && before !== undefined && (await lostText(text, front.name, before))
      if (lost) return lost
      if (!inserted.ok || !submit) return inserted
      const refusal = (await act.recheck()) ?? (movesFocus ? await judgeReturn() : null)
      if (!refusal) return pressKey(act, checked.submitKey)
      return {
        ok: false,
        error: `partly-typed: the text was typed, but Return was not pressed: ${refusal.error}`,
      }
    },

    async key(act: Act, chord: string): Promise<ExecActionResult> {
      if (!chord.trim()) return { ok: false, error: 'empty' }
      const refusal = await keyRefusal(act, 'key', chord)
      if (refusal) return refusal
      if (!comboIsBlocked(chord, platform.os.name) || normalizeCombo(chord)?.signature !== 'cmd+q')
        return pressKey(act, chord)
      const blocked = {
        ok: false,
        error: 'combo-blocked: this shortcut quits the app, which the user did not ask for.',
      }
      return act.send(
        { action: 'key', text: chord },
        async () => (await checks.blockedChord(chord, act.front)) ?? blocked,
      )
    },

    async holdKey(act: Act, text: string, seconds: number): Promise<ExecActionResult> {
      const chord = normalizeCombo(text)
      if (!chord) return { ok: false, error: 'unsupported-key' }
      if (comboIsBlocked(text, platform.os.name)) return { ok: false, error: 'combo-blocked' }
      const refusal = await keyRefusal(act, 'hold_key', text)
      if (refusal) return refusal
      const ms = Math.round(clamp(seconds * 1000 || 0, 0, HOLD_MAX_MS))
      const modifiers = platform.os.name === 'win32' ? win32Modifiers(chord.modifiers) : chord.modifiers
      const keys = [...modifiers, chord.key].join('+')
      return act.send({ action: 'hold_key', text }, () =>
        input.runAx(['hold_key', keys, `${ms}`], ms + HOLD_GRACE_MS),
      )
    },
  }
}
