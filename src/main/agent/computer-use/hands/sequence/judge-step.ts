import { AX_TEXT_TAGS, type GuideElement } from '../../../../../shared/desktop/guide-element.ts'
import { isOneOf, ORDERED_EFFECTS, STOP_VALUES } from '../../../../../shared/loop/plan/vocabulary.ts'
import { orderedApprovals } from '../../../../../shared/safety/approvals.ts'
import { oneLine } from '../../../../../shared/util/one-line.ts'
import type { FocusedElement } from '../../../../desktop/accessibility/focused-element.ts'
import { detectPromptFacts } from '../../../../safety/gate/acts/prompt-facts.ts'
import { enforcedOutcome } from '../../../../safety/gate/enforced-outcome.ts'
import { withPayment } from '../../../../safety/gate/facts/payment.ts'
import type { HandsQuestion } from '../../../tools/hands-contract.ts'
import { isSameText } from '../../keys/read-back.ts'
import { evaluateBuiltInGate } from '../built-in-gate.ts'
import { askUser, questionKindOf, readDraft, windowOf, withSentText } from '../consent.ts'
import { failure, refreshRows, type Sequence, type StepFailure } from './sequence.ts'
import type { SequenceStep } from './steps.ts'

const UNSEEN_MAX = 90

export const NOT_APPROVED = failure('needs_user', 'Not executed: the user did not approve this.')

/**
 * What a page shows since the model last saw it, such as another price or time. The acts before a payment may have
 * changed what is paid for.
 */
async function unseenTexts(sequence: Sequence): Promise<string[]> {
  const { run } = sequence
  if (!sequence.inputEmitted || (await refreshRows(sequence))) return []
  const textsOf = (rows: readonly GuideElement[] = []) =>
    rows.filter(({ tag }) => AX_TEXT_TAGS.has(tag)).map(({ label }) => label)
  const seen = new Set(textsOf(run.shown?.observation.elements))
  return textsOf(run.screen.current().elements).filter((text) => text && !seen.has(text))
}

/**
 * Puts an act before the built-in gate, and the gate's question before the user. `draft` is the message that was open
 * when the user was asked about a press.
 */
export async function judgeStep(
  sequence: Sequence,
  step: SequenceStep,
  subject: { targetEl?: Pick<GuideElement, 'tag' | 'label' | 'ax'>; focused?: FocusedElement | null },
): Promise<StepFailure | { ok: true; approved?: HandsQuestion; draft?: string }> {
  const { run, filledText } = sequence
  const { app, url, elements } = run.screen.current()
  // The executor's gate asks about a permission, in its own words.
  if (subject.targetEl && detectPromptFacts(subject.targetEl.label, elements)) return { ok: true }
  const { effect, destination, stop_before, ordered } = run.request.step ?? {}
  const stopBefore = isOneOf(STOP_VALUES, stop_before) ? stop_before : undefined
  // A confirmed step is not passed on: the computer tool answers its questions, and counts them.
  const gateInput = {
    // Only the executor can tell that a Return navigates; the model's word is not enough.
    step: { ...step, navigation: false },
    ...subject,
    app,
    url,
    destination,
    filled: filledText !== undefined,
    planEffect: effect,
    approved: isOneOf(ORDERED_EFFECTS, ordered) ? orderedApprovals(ordered, destination?.from) : [],
    standingApprovals: run.deps.standingApprovals(),
    stopBefore,
  }
  let verdict = evaluateBuiltInGate(gateInput)
  const reachesOthers = verdict.decision === 'confirm' && questionKindOf(verdict.effect) === 'post'
  const recipient = reachesOthers
    ? await run.attempt(() => run.deps.computerAct.openRecipient(), undefined)
    : undefined
  // "Don't ask again" covers one conversation of an app.
  if (recipient?.name) verdict = evaluateBuiltInGate({ ...gateInput, conversation: recipient.name })
  run.progress({ gates: [{ site: step.op, verdict: verdict.decision, why: verdict.why, turn: run.turn }] })
  const outcome = enforcedOutcome(verdict)
  if (!outcome) return { ok: true }
  if ('error' in outcome) return failure('gate_denied', outcome.error)

  const kind = questionKindOf(verdict.effect)
  const unseen = kind === 'money' ? await unseenTexts(sequence) : []
  if (unseen.length > 0)
    return failure(
      'look_first',
      `Not pressed yet, because the page has changed: "${oneLine(unseen.join(' / '), UNSEEN_MAX)}". Check that it is what the task asks for, then press.`,
    )
  if (recipient?.isWrong) {
    const open = recipient.name ? `"${recipient.name}" is open` : 'something else is open'
    return failure(
      'wrong_recipient',
      `Nothing was sent: ${open}, not "${destination?.display}". Delete the text there, open the right one and type it again.`,
    )
  }
  const draft = kind === 'post' && !subject.focused ? await readDraft(run) : undefined
  // The field may have held more than what was typed into it. A page's node need not be in the tab that shows.
  const text = step.op === 'click_node' ? filledText || draft : draft || filledText
  const sent = kind === 'post' ? subject.focused?.value || text : ''
  const asked = verdict.questionFor(recipient?.name)
  const question = {
    kind,
    question: kind === 'money' ? withPayment(asked, windowOf(run)) : withSentText(asked, sent),
  }
  if (await askUser(run, question, outcome.danger)) return { ok: true, approved: question, draft }
  if (sent && isSameText(sent, filledText)) run.deps.refusedDrafts.noteRefused(app, sent)
  return NOT_APPROVED
}
