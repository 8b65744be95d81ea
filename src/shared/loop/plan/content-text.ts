import { trimmedText } from '../../util/cut-text.ts'
import type { PlanInterpretation } from './interpretation.ts'
import type { LoopStep } from './loop-plan.ts'
import { referenceTo } from './references.ts'
import { PLANNER_TOOLS } from './tools/table.ts'

type Names = Pick<LoopStep, 'id' | 'content_ref'>

const itemOf = ({ content_ref = '' }: Names, interpretation?: PlanInterpretation) =>
  interpretation?.content.find(({ id }) => id === content_ref.trim())

/** The text of the content item that a step names. An item without one stands for the output of its source step. */
export function contentTextOf(step: Names, interpretation?: PlanInterpretation): string {
  const { text = '', source_step } = itemOf(step, interpretation) ?? {}
  return text.trim() || !source_step || source_step === step.id ? text : referenceTo(source_step)
}

export function withContentText(
  interpretation: PlanInterpretation,
  step: Names,
  text: string,
): PlanInterpretation {
  const named = itemOf(step, interpretation)
  if (!named || named.text === text) return interpretation
  const content = interpretation.content.map((item) => (item === named ? { ...item, text } : item))
  return { ...interpretation, content }
}

/**
 * Planners write a long text only once, which may be in the content item or in the input. A computer step's own text is
 * an instruction, not what it writes.
 */
export function withOwnText(step: LoopStep, interpretation?: PlanInterpretation): LoopStep {
  const onlyReads = step.effect === 'read' && step.tool !== 'answer'
  if (step.text || onlyReads || step.tool === 'computer' || !PLANNER_TOOLS[step.tool].text) return step
  const { text, content } = step.input
  const given = [text, content, contentTextOf(step, interpretation)].find((each) => trimmedText(each))
  return given ? { ...step, text: String(given) } : step
}
