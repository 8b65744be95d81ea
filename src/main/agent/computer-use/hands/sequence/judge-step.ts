import type { GuideElement } from '../../../../../shared/desktop/guide-element.ts'
import { isOneOf, ORDERED_EFFECTS, STOP_VALUES } from '../../../../../shared/loop/plan/vocabulary.ts'
import { orderedApprovals } from '../../../../../shared/safety/approvals.ts'
import type { FocusedElement } from '../../../../desktop/accessibility/focused-element.ts'
import { enforcedOutcome } from '../../../../safety/gate/enforced-outcome.ts'
import type { HandsQuestion } from '../../../tools/hands-contract.ts'
import { evaluateBuiltInGate } from '../built-in-gate.ts'
import { askUser, questionKindOf, readDraft, withSentText } from '../consent.ts'
import { failure, type Sequence, type StepFailure } from './sequence.ts'
import type { SequenceStep } from './steps.ts'

export const NOT_APPROVED = failure('needs_user', 'Not executed: the user did not approve this.')

/**
 * Puts an act before the built-in gate, and the gate's question before the user. `draft` is the message that was open
 * when the user was asked about a press.
 */
export async function judgeStep(
  { run, filledText }: Pick<Sequence, 'run' | 'filledText'>,
  step: SequenceStep,
  subject: { targetEl?: Pick<GuideElement, 'tag' | 'label' | 'ax'>; focused?: FocusedElement | null },
): Promise<StepFailure | { ok: true; approved?: HandsQuestion; draft?: string }> {
  const { app, url } = run.screen.current()
  const { effect, destination, stop_before, ordered } = run.request.step ?? {}
  const stopBefore = isOneOf(STOP_VALUES, stop_before) ? stop_before : undefined
  // A confirmed step is not passed on: the computer tool answers its questions, and counts them.
  const verdict = evaluateBuiltInGate({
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
  })
  run.progress({ gates: [{ site: step.op, verdict: verdict.decision, why: verdict.why, turn: run.turn }] })
  const outcome = enforcedOutcome(verdict)
  if (!outcome) return { ok: true }
  if ('error' in outcome) return failure('gate_denied', outcome.error)

  const kind = questionKindOf(verdict.effect)
  const draft = kind === 'post' && !subject.focused ? await readDraft(run) : undefined
  // The field may have held more than what was typed into it. A page's node need not be in the tab that shows.
  const text = step.op === 'click_node' ? filledText || draft : draft || filledText
  const sent = kind === 'post' ? subject.focused?.value || text : ''
  const question = { kind, question: withSentText(verdict.question, sent) }
  return (await askUser(run, question, outcome.danger))
    ? { ok: true, approved: question, draft }
    : NOT_APPROVED
}
