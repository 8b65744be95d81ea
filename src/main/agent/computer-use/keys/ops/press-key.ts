/*
 * Presses one key chord in the focused app, after a chain of checks that can each end the press
 * with a halt. The focused field is read once, and the checks, the gate's input and the later wait
 * for a sent message all use that reading. A chord that pastes, sends, deletes or activates a
 * button is described for the gate first, while others go straight to the press. Just before
 * pressing, notes are left on the shared run, which `write` later uses to decide whether to wait,
 * append or replace.
 */
import { chordOf, isSubmitChord } from '../../../../../shared/desktop/keys.ts'
import { presentFields } from '../../../../../shared/util/present.ts'
import { ofFocus } from '../../../../safety/gate/acts/act-gate.ts'
import { labelHold, returnHold, returnPrompt } from '../../../../safety/gate/acts/label-hold.ts'
import { detectPromptFacts } from '../../../../safety/gate/acts/prompt-facts.ts'
import { deletesSelection } from '../../../../safety/gate/facts/delete-keys.ts'
import { controlOfElement } from '../../../../safety/gate/facts/observed.ts'
import { isPasteChord } from '../../../../safety/gate/facts/paste-chords.ts'
import { roleOf } from '../../../../safety/gate/facts/roles.ts'
import { isSendChord } from '../../../../safety/gate/facts/send-chords.ts'
import type { GateControl } from '../../../../safety/gate/facts/vocabulary.ts'
import { type GatedInput, passGate } from '../gated-input.ts'
import { type FocusedField, fieldId } from '../read-back.ts'
import { holdsLetter } from '../replaces-line.ts'
import {
  halted,
  inputHalt,
  isSecure,
  type KeysRun,
  navigates,
  type OpOutcome,
  SECURE_FIELD,
  send,
} from '../run.ts'
import { closeWindow } from './close-window.ts'
import { messageShown } from './watch-effect.ts'

/**
 * Shift+enter and alt+enter don't match, so they never lead to a lookup of the window's button for
 * Return.
 */
const RETURN = /^(?:(?:cmd|ctrl)\+)?enter$/
const BUTTON_KEY = /^(?:(?:alt\+)?(?:shift\+)?space|(?:alt|shift)\+enter)$/
const DELETE_KEY = /^(?:shift\+)?(?:backspace|delete)$/
const NEW_CHORD = /^(?:cmd|ctrl)\+[nt]$/
const CLOSE_CHORD = /^(?:(?:cmd|ctrl)\+w|cmd\+q)$/
const SELECT_ALL = /^(?:cmd|ctrl)\+a$/
const CARET_KEY = /(?:^|\+)(?:up|down|left|right|home|end)$/
/**
 * The only chords let through while a secure field has the focus: they leave it or dismiss
 * something, and enter no character.
 */
const IN_PASSWORD_FIELD = /^(?:(?:shift\+)?tab|escape)$/

/** What the button that the key presses does and grants, by its label and the texts around it. */
async function pressedButton(
  { deps, inTerminal }: KeysRun,
  field: FocusedField | null,
  isReturn: boolean,
): Promise<Pick<GatedInput['act'], 'hold' | 'prompt'>> {
  // An unreadable element list counts as empty, so the button is then judged by its own role and
  // label alone.
  const rows = inTerminal ? [] : ((await deps.desktop.elements()) ?? [])
  if (isReturn) return { hold: returnHold(field, rows), prompt: returnPrompt(field, rows) }
  const { role, label = '' } = field ?? {}
  // The row has the button's place, so that a price elsewhere on the page does not count.
  const button = rows.find((row) => row.label === label && controlOfElement(row)?.role === role)
  return { hold: labelHold(button ?? { tag: role, label }, rows), prompt: detectPromptFacts(label, rows) }
}

/** What the gate has to judge of the key. Undefined for one that sends, deletes and confirms nothing. */
async function gatedKey(
  run: KeysRun,
  given: string,
  field: FocusedField | null,
  control: GateControl | undefined,
): Promise<GatedInput | undefined> {
  const { options, pin } = run
  const chord = chordOf(given)
  const what = `Press ${given}`
  if (BUTTON_KEY.test(chord) && roleOf(control) === 'axbutton')
    return { what, act: { act: 'click', control, ...(await pressedButton(run, field, false)) }, field }
  const key = { act: 'key', key: chord, control } as const
  if (deletesSelection(given, control))
    return { what, act: { ...key, hold: { danger: 'destructive', label: '' } }, field }
  // In a step meant to delete, a delete key goes to the gate even if it removes no selection, but
  // without a destructive hold.
  if (options.effect === 'delete' && DELETE_KEY.test(chord)) return { what, act: key, field }
  const isSend = isSendChord(given, pin.name)
  if (!isSend && !isSubmitChord(given)) return undefined
  const navigation = chord === 'enter' && (await navigates(run, field))
  // A send chord wins over a button. Return inside a field gets no hold, while an undefined
  // control counts as outside one, so the button is looked up.
  const pressed: Awaited<ReturnType<typeof pressedButton>> = isSend
    ? { hold: { danger: 'publish', label: '' } }
    : RETURN.test(chord) && !control?.in_field
      ? await pressedButton(run, field, true)
      : {}
  // A focus that could not be read may be in the message box.
  const isMessage = !field || control?.in_field === 'text'
  const sendsField = !!(options.chat || options.composes) && !navigation && isMessage
  return { what, act: { ...key, navigation, ...pressed }, field, sendsField }
}

/** Why the text in the field may not be replaced. Checked before it is selected, or the user's next key would delete it. */
function lossHalt({ deps, options, pin, ...run }: KeysRun, field: FocusedField): OpOutcome | undefined {
  const { role, value = '' } = field
  // A text area counts as long whatever it holds. Another web field must hold over 30 letters and
  // digits: "Oslo" has 4, so it may be replaced. This needs `aimedAt`, which `pressKey` clears
  // later.
  const isLong = role === 'AXTextArea' || (!!run.aimedAt && holdsLetter(run.aimedAt, field))
  const isSafe = options.effect === 'delete' || run.inTerminal || !isLong
  if (!run.overwrites || isSafe || deps.refusedDrafts.isLastTyped(pin.name, value)) return undefined
  const loss = deps.lossOf(value)
  return loss ? halted('unread_text', loss) : undefined
}

/** With `watches`, a chord that closes a window or sends a message waits for it. */
export async function pressKey(run: KeysRun, given: string, watches: boolean): Promise<OpOutcome> {
  const { deps, options, inTerminal } = run
  const { desktop, input } = deps
  const chord = chordOf(given)
  if (options.never?.some((each) => chordOf(each) === chord))
    return halted('forbidden', `${given} is never pressed in this task`)
  const refusal = await inputHalt(run, 'key', given)
  if (refusal) return { halt: refusal }
  const field = await desktop.focused()
  if (isSecure(field) && !IN_PASSWORD_FIELD.test(chord)) return SECURE_FIELD
  const loss = field && SELECT_ALL.test(chord) && lossHalt(run, field)
  if (loss) return loss
  const control = ofFocus(field)
  // A paste is judged as typing the clipboard's text, and an unreadable clipboard as typing an
  // empty one.
  const gated: GatedInput | undefined = isPasteChord(given)
    ? {
        what: `Press ${given}`,
        act: { act: 'type', control, pasted: (await desktop.clipboard()) ?? '' } as const,
        field,
      }
    : await gatedKey(run, given, field, control)
  const halt = gated && (await passGate(run, gated))
  if (halt) return { halt }

  // Must be noted before the press: `write` compares the focus and title with it, and a note of
  // the new page would look as if nothing had opened.
  if (NEW_CHORD.test(chord) && field)
    run.madeNew = { title: await desktop.title(), field: fieldId(field), value: field.value }
  // If the field still holds this value, `write` adds to it instead of replacing it. An unread
  // focus stores undefined, which matches no value there.
  if (CARET_KEY.test(chord)) run.placedIn = field?.value
  // Without an aimed element, `write` presses no end key of its own, which would undo a selection
  // just made with cmd+a.
  run.aimedAt = undefined
  run.hasRunCommand ||= inTerminal && chord === 'enter'
  const press = () => send(run, () => input.key(given))
  if (watches && CLOSE_CHORD.test(chord)) return closeWindow(run, press)
  const sent = await press()
  // Uses the field as read before the press, since its text is what `messageShown` looks for once
  // the field has been emptied.
  const message = watches && !sent.halt && gated?.sendsField && field
  return message ? { ...sent, ...presentFields({ expect: await messageShown(run, message) }) } : sent
}
