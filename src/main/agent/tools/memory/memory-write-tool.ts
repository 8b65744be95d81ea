import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import { MEMORY_FACT_MAX } from '../../../../shared/memory/item.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import type { LoopTool, StepRefusal, ToolReceipt } from '../../loop/tool-contract.ts'

export interface MemoryWriteRequest {
  ask_id: string
  action: 'save' | 'forget'
  text: string
  /** It holds for every ask. */
  always?: boolean
  /** The saved fact that the new one corrects. */
  replaces?: string
  /** The memory scope when the step began. */
  scope: string
}

interface MemoryWriteDeps {
  /** Null while memory is off. */
  scope(): Promise<string | null>
  write(request: MemoryWriteRequest, signal: AbortSignal): Promise<ToolReceipt>
  /** The saved facts that these words name, or why none of them can be forgotten. Null while memory is off. */
  factsNamed(text: string): Promise<string[] | StepRefusal | null>
}

export const refusal = (error: string, out?: string): ToolReceipt => ({
  ok: false,
  error,
  ...(out && { out }),
})

/** The planner has only some of the facts, so it can't tell from them that nothing is saved. */
const NO_MATCH = {
  error: 'no_match',
  out: 'no saved fact matches that, and nothing was forgotten. If `memory` has the fact, name it as it stands there. `memory` has only some of the facts: look with memory_search before you say that nothing is saved',
}

const actionOf = ({ action }: LoopStep) => action?.trim().toLowerCase()

export const memoryWriteTool = (deps: MemoryWriteDeps): LoopTool => ({
  lane: 'free',
  gate: 'loop',

  async precheck(step) {
    const text = oneLine(step.text ?? '')
    if (actionOf(step) !== 'forget' || !text) return undefined
    const facts = await deps.factsNamed(text).catch(() => null)
    if (facts && 'error' in facts) return facts
    return facts?.length === 0 ? NO_MATCH : undefined
  },

  async removes(step) {
    const facts = actionOf(step) === 'forget' && (await deps.factsNamed(oneLine(step.text ?? '')))
    return facts && !('error' in facts) ? facts : null
  },

  async run({ ask_id, step, confirmed, signal }) {
    const action = actionOf(step)
    if (action !== 'save' && action !== 'forget')
      return refusal('bad_action', 'memory_write action is save or forget')
    const text = oneLine(step.text ?? '')
    if (!text) return refusal('no_text', 'memory_write needs the fact in text')
    // A fact that the user has saved elsewhere may be longer, and is forgotten by its own words.
    if (action === 'save' && text.length > MEMORY_FACT_MAX)
      return refusal('too_long', `one fact of at most ${MEMORY_FACT_MAX} characters`)
    if (action === 'forget' && step.effect !== 'delete' && !confirmed)
      return refusal(
        'needs_confirm',
        'forgetting removes saved memory: plan it again with effect delete so the user can approve',
      )
    const scope = await deps.scope().catch(() => null)
    if (!scope)
      return refusal(
        'memory_off',
        'Jarn memory is off or unavailable right now, so nothing was saved or changed. Say so; never put the fact in a file instead.',
      )

    const replaces = textOr(step.input.replaces, undefined)
    return deps
      .write({ ask_id, action, text, scope, replaces, always: step.input.always === true }, signal)
      .catch(() => refusal('no_host', 'the memory writer did not answer; nothing is confirmed saved'))
  },
})
