import type { LoopPlan, LoopStep } from '../../../../../shared/loop/plan/loop-plan.ts'
import { COMMIT_EFFECTS, isOneOf } from '../../../../../shared/loop/plan/vocabulary.ts'
import { READ_TOOLS, type StepResult } from '../../../../../shared/loop/steps.ts'
import { stepLines } from '../../../../../shared/loop/wording/step-lines.ts'
import type { Ask } from '../ask.ts'
import { reportOfOpened, spokenReport } from '../reports.ts'

export const onlyReads = ({ tool, effect }: LoopStep): boolean =>
  READ_TOOLS.includes(tool) || effect === 'read'

/** In a plan of several steps without an acknowledgement, opens and reads are announced as they start. */
export function announceStep({ state, speech }: Ask, plan: LoopPlan, step: LoopStep): void {
  const speak = plan.interpretation?.speak
  if (plan.steps.length < 2 || plan.ack.trim() || speak === 'nothing' || speak === 'ack_only') return
  if (step.tool === 'answer' || !(step.tool === 'open' || onlyReads(step))) return
  if (!step.say || isOneOf(COMMIT_EFFECTS, step.effect) || state.saidSteps.has(step.id)) return
  state.saidSteps.add(step.id)
  speech.say('step', step.say, step.id)
}

/** The planned text of an answer may hold references and UTC times. The saved one is what the user sees. */
function asShown({ state, artifacts }: Ask, step: LoopStep): LoopStep {
  const artifact = step.tool === 'answer' && state.receipts.get(step.id)?.artifact
  return artifact ? { ...step, text: artifacts.texts.get(artifact) } : step
}

/** Speaks the lines of finished steps that have had none yet: the answers, and what was changed or opened. */
export function reportSteps(ask: Ask, plan: LoopPlan, results: StepResult[], turn: number): void {
  const { state, speech } = ask
  const steps = plan.steps.map((step) => asShown(ask, step))
  const answerSentence = [...state.all, ...steps].some(({ tool }) => tool !== 'answer')
  // "Texting Ben", said as the step began, does not tell that the message was only opened.
  const unsaid = results.filter(({ id }) => !state.saidSteps.has(id) || reportOfOpened(state, id))
  for (const { step: id, text } of stepLines({ ...plan, steps }, unsaid, answerSentence)) {
    state.saidSteps.add(id)
    const isAnswer = steps.some((step) => step.id === id && step.tool === 'answer')
    if (isAnswer) speech.say('answer', speech.earlyAnswer.unspokenPart(turn, text), id)
    // "Reading Notes" would be late once it has been read.
    else speech.say('step', spokenReport(state, id), id)
  }
}
