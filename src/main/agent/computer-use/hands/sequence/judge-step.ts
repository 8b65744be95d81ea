/*
 * Puts a planned act before the safety gate and turns the verdict into a go-ahead, a question to
 * the user or a step failure. judgeStep describes the step as gate input, has it judged, and maps
 * a refusal to a code and hint for the model; a question about money first passes the check for
 * unseen page text. When the user agrees, the caller gets the question back with a probe that
 * judges the same input again. The sequence supplies the text typed last and whether input has
 * already gone out.
 */
import { AX_TEXT_TAGS, type GuideElement } from '../../../../../shared/desktop/guide-element.ts'
import { textOr } from '../../../../../shared/util/json.ts'
import { oneLine } from '../../../../../shared/util/one-line.ts'
import type { FocusedElement } from '../../../../desktop/accessibility/focused-element.ts'
import type { LoopGateInput } from '../../../../safety/gate/act-request.ts'
import { ofFocus } from '../../../../safety/gate/acts/act-gate.ts'
import { labelHold } from '../../../../safety/gate/acts/label-hold.ts'
import { enforcedOutcome } from '../../../../safety/gate/enforced-outcome.ts'
import { controlOfElement } from '../../../../safety/gate/facts/observed.ts'
import { changeSince } from '../../../../safety/gate/rules/change-since.ts'
import type { GateDecision } from '../../../../safety/gate/rules/request.ts'
import type { HandsQuestion } from '../../../tools/hands-contract.ts'
import { isSameText } from '../../keys/read-back.ts'
import { askUser } from '../consent.ts'
import type { Run } from '../run.ts'
import { failure, refreshRows, type Sequence, type StepFailure } from './sequence.ts'
import type { SequenceStep } from './steps.ts'

const UNSEEN_MAX = 90

/**
 * One shared object for each refusal by the user, also returned by the browser acts, so a caller
 * must not change its fields.
 */
export const NOT_APPROVED = failure('needs_user', 'Not executed: the user did not approve this.')

/**
 * Refuses a payment while the page shows what the model has not seen yet, such as another price or time. The acts before
 * the payment may have changed what is paid for.
 */
export async function unseenBeforePayment(sequence: Sequence): Promise<StepFailure | undefined> {
  const { run } = sequence
  // Without earlier input in this sequence there is nothing it could have changed, so the check
  // ends before the screen is read again. Otherwise the refresh must come before screen.current()
  // is used below.
  if (!sequence.inputEmitted || (await refreshRows(sequence))) return undefined
  const textsOf = (rows: readonly GuideElement[] = []) =>
    rows.filter(({ tag }) => AX_TEXT_TAGS.has(tag)).map(({ label }) => label)
  // Labels are compared as whole strings: if the model was shown "Total 20" and the page now says
  // "Total 25", the second is unseen. When nothing was shown yet, the set is empty and every
  // non-empty text counts as unseen.
  const seen = new Set(textsOf(run.shown?.observation.elements))
  const unseen = textsOf(run.screen.current().elements).filter((text) => text && !seen.has(text))
  if (unseen.length === 0) return undefined
  const hint = `Not pressed yet, because the page has changed: "${oneLine(unseen.join(' / '), UNSEEN_MAX)}". Check that it is what the task asks for, then press.`
  return failure('look_first', hint)
}

/**
 * Without a targetEl the act is judged by the focus. Few fields of the row are required, so a
 * caller can pass one made up from a tag and a label, as a menu command does.
 */
interface Subject {
  targetEl?: Pick<GuideElement, 'tag' | 'label' | 'ax'>
  focused?: FocusedElement | null
}

/**
 * The step's own label stands in only when the target row has an empty one. An empty `filledText`
 * still counts as filled, because only undefined means that nothing was typed.
 */
function gateInputOf(
  { run, filledText }: Sequence,
  { op, text, label }: SequenceStep,
  { targetEl, focused = null }: Subject,
): LoopGateInput {
  // Whatever is neither a key nor typing is judged as a click. The act also decides which extra
  // facts go along: the hold for a click on a row, the key for a key, the content for typing.
  const act = op === 'key' ? 'key' : op === 'type' || op === 'ax_type' ? 'type' : 'click'
  // The target row wins over the focus, which may still be in another field.
  const control = targetEl
    ? controlOfElement({ ...targetEl, label: targetEl.label || textOr(label, '') })
    : ofFocus(focused)
  return {
    act,
    site: op,
    control,
    preview: true,
    ...(act === 'click' && targetEl && { hold: labelHold(targetEl, run.screen.current().elements) }),
    ...(act === 'key' && { key: textOr(text, '') }),
    ...(act === 'type' && { content: { text: textOr(text, ''), from: 'jarn' } }),
    filled: filledText !== undefined,
    typed: filledText,
  }
}

/** An act that the user was asked about. */
export interface AskedStep {
  question: HandsQuestion
  /** Whether the screen still shows what the question told. */
  isUnchanged(): Promise<boolean>
}

function refusalOf({ request }: Run, { effect, why, message }: GateDecision, error: string): StepFailure {
  const isSend = effect === 'send' || effect === 'publish'
  // Only a send or publish to the wrong place gets the hint on how to recover. A payment, or a
  // send refused for another reason, keeps the gate's own error.
  if (why !== 'wrong_destination' || !isSend) return failure('gate_denied', error)
  const open = message?.recipient ? `"${message.recipient}" is open` : 'something else is open'
  return failure(
    'wrong_recipient',
    `Nothing was sent: ${open}, not "${request.step?.destination?.display}". Delete only what you wrote there, open the right one and type it again.`,
  )
}

/** Shows the gate's question about an act, if it has one, before the act is tried. */
export async function judgeStep(
  sequence: Sequence,
  step: SequenceStep,
  subject: Subject,
): Promise<StepFailure | { ok: true; asked?: AskedStep }> {
  const { run, filledText } = sequence
  const input = gateInputOf(sequence, step, subject)
  // Both judgements use the same input, built once before the question. Only `asked` differs, so a
  // changed verdict comes from the screen and not from the step.
  const judge = (asked: boolean) =>
    run.attempt(() => run.deps.computerAct.judgeAct({ ...input, asked }), null)
  const decided = await judge(false)
  if (!decided) return { ok: true }
  const { decision, why, message } = decided
  // Reported before the outcome is worked out, so a verdict that holds nothing up is reported too.
  run.progress({ gates: [{ site: step.op, verdict: decision, why, turn: run.turn }] })
  const outcome = enforcedOutcome(decided)
  if (!outcome) return { ok: true }
  if ('error' in outcome) return refusalOf(run, decided, outcome.error)

  const { danger, kind = '', question: text = '' } = outcome
  // Comes before the question, so that the user is not asked to approve a price that the model has
  // not seen.
  const unseen = kind === 'money' && (await unseenBeforePayment(sequence))
  if (unseen) return unseen
  const question = { kind, question: text }
  const sent = message?.text
  // A yes executes nothing here. The caller gets isUnchanged to call before the act, since the
  // screen may change while the user thinks about the answer.
  if (await askUser(run, question, { danger, text: sent }))
    return {
      ok: true,
      asked: { question, isUnchanged: async () => !changeSince(decided, await judge(true)) },
    }
  // Reached only after a no. The draft is noted only when it is the text this sequence typed; a
  // message that was already in the field is not.
  if (sent && isSameText(sent, filledText)) run.deps.refusedDrafts.noteRefused(run.screen.current().app, sent)
  return NOT_APPROVED
}
