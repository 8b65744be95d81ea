import { ofFocus } from '../../../../safety/gate/acts/act-gate.ts'
import { terminalTyping } from '../../../../safety/terminal/input-kinds.ts'
import { typedPart, typeInPieces } from '../../executor/actions/type-in-pieces.ts'
import type { Halt } from '../deps.ts'
import { passGate } from '../gated-input.ts'
import { describeFocused, type FocusedField, fieldId, isSameText, POLL_MS, readBack } from '../read-back.ts'
import { CONTINUES, endKeyOf, holdsLine, mayReplace } from '../replaces-line.ts'
import {
  DONE,
  halted,
  inputHalt,
  isSecure,
  type KeysRun,
  navigates,
  type OpOutcome,
  SECURE_FIELD,
  send,
} from '../run.ts'
import { containsText, type KeysElement } from '../selectors.ts'

const COMMAND_WAIT_MS = 8000
const NEW_PAGE_WAIT_MS = 1500

const HOLDS_TEXT = halted(
  'unread_text',
  'this field already holds a text, so nothing was typed into it. Say what becomes of that text: after `focus`, press "cmd+a" to replace it, or "cmd+down" to add at its end',
)

/** Halts when the page or document that a chord should have opened does not come. */
async function oldPageHalt(run: KeysRun): Promise<OpOutcome | undefined> {
  const { deps, options, pin, madeNew: old } = run
  run.madeNew = undefined
  // An empty field loses nothing, and two new documents often share their title.
  if (!old?.title || old.value === '') return undefined
  for (const deadline = deps.now() + NEW_PAGE_WAIT_MS; ; await deps.sleep(POLL_MS, options.signal)) {
    const field = await deps.desktop.focused()
    if (
      !field ||
      fieldId(field) !== old.field ||
      field.value !== old.value ||
      (await deps.desktop.title()) !== old.title
    )
      return undefined
    if (deps.now() < deadline && !options.signal.aborted) continue
    const showing = `${pin.name} still shows "${old.title.slice(0, 60)}" with focus in ${describeFocused(field)}`
    return halted('nothing_new', `nothing new opened: ${showing}, so nothing was typed or pasted into it`)
  }
}

/** A line typed too early would be input to the command before it. A program that stays, such as ssh, gets it. */
async function waitForCommand({ deps, options, pin }: KeysRun): Promise<void> {
  const deadline = deps.now() + COMMAND_WAIT_MS
  const isRunning = async () => (await deps.desktop.terminalTabDone(pin)) === false
  while ((await isRunning()) && deps.now() < deadline && !options.signal.aborted)
    await deps.sleep(POLL_MS, options.signal)
}

async function typeText(run: KeysRun, text: string): Promise<OpOutcome> {
  const { deps, options } = run
  const replyOf = (halt: Halt | undefined) => ({ ok: !halt, error: halt?.observed, halt })
  const result = await typeInPieces(text, {
    // The whole text has been judged, so an empty key asks only for the checks that all input shares.
    refusal: async () => {
      const halt = await inputHalt(run, 'key', '')
      return halt && replyOf(halt)
    },
    type: async (piece) => replyOf((await send(run, () => deps.input.type(piece))).halt),
    focused: deps.desktop.focused,
    sleep: (ms) => deps.sleep(ms, options.signal),
  })
  if (result.ok) return {}
  const { typed, reply } = result
  const { reason, observed } = reply.halt!
  return halted(reason, typed === 0 ? observed : `${typedPart(typed)}; then ${observed}`)
}

const isNamedLike = (field: FocusedField | null, { label }: KeysElement) =>
  containsText(field?.label, label) || containsText(label, field?.label)

/** Types or pastes a text into the focused field, and reads it back. */
export async function write(run: KeysRun, given: string, pastes: boolean): Promise<OpOutcome> {
  const { deps, options, pin, inTerminal } = run
  const { desktop, input, refusedDrafts } = deps
  const old = await oldPageHalt(run)
  if (old) return old
  if (run.hasRunCommand) await waitForCommand(run)
  const refusal = await inputHalt(run, 'type', given)
  if (refusal?.reason === DONE) return { detail: refusal.observed }
  if (refusal) return { halt: refusal }
  // A terminal gets the one line that its gate has judged, and the Return that the gate counts on.
  const { text, submit } = inTerminal ? terminalTyping(given) : { text: given, submit: false }
  const field = await desktop.focused()
  if (isSecure(field)) return SECURE_FIELD
  const { value = '' } = field ?? {}
  const isAddition = CONTINUES.test(text) || run.placedIn === value
  const { aimedAt } = run
  run.aimedAt = undefined
  const isInLine = !!aimedAt && isNamedLike(field, aimedAt) && holdsLine(aimedAt, field)
  // The box of a chat may hold the user's own message.
  const isNewValue = isInLine && !options.chat && !isAddition
  const mayLose = isNewValue && !mayReplace(field!, text, options.recipient)
  // Before the gate, which may ask the user about the text.
  if (mayLose && !refusedDrafts.isRefused(pin.name, value)) return HOLDS_TEXT
  const act = { act: 'type', control: ofFocus(field), content: { text } } as const
  const halt = await passGate(run, { what: 'Type', act, field })
  if (halt) return { halt }
  // The text would be added to the message that the user refused.
  const replaces = value !== '' && !isAddition && (refusedDrafts.take(pin.name, value) || isNewValue)
  if (replaces || isInLine) {
    // A click on the field can leave the caret within its text.
    const placed = await send(run, () => input.key(replaces ? 'cmd+a' : endKeyOf(field!)))
    if (placed.halt) return placed
  }
  // A typed line break would send the text, and a typed tab would move on to an unchecked field.
  const sent = await (pastes || /[\n\r\t]/.test(text)
    ? send(run, () => input.paste(text))
    : typeText(run, text))
  if (sent.halt) return sent
  if (submit) {
    run.hasRunCommand = true
    const moved = await inputHalt(run, 'key', '')
    return moved ? { halt: moved } : send(run, () => input.key('return'))
  }
  const reader = { focused: desktop.focused, sleep: (ms: number) => deps.sleep(ms, options.signal) }
  run.hasSubmitted = false
  const expect = await readBack(reader, text, await navigates(run, field))
  const now = (await desktop.focused())?.value ?? ''
  const isAllTyped =
    replaces ||
    (field && !value.trim()) ||
    isSameText(now, text) ||
    refusedDrafts.isLastTyped(pin.name, value)
  if (isAllTyped) refusedDrafts.noteTyped(pin.name, now)
  return { expect, ...(expect.pass === false && halted('not_typed', expect.observed)) }
}
