import { MEMORY_FACT_MAX } from '../../../../shared/memory/item.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import type { LoopTool, ToolReceipt } from '../../loop/tool-contract.ts'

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
}

export const refusal = (error: string, out?: string): ToolReceipt => ({
  ok: false,
  error,
  ...(out && { out }),
})

export const memoryWriteTool = (deps: MemoryWriteDeps): LoopTool => ({
  lane: 'free',
  gate: 'loop',
  async run({ ask_id, step, confirmed, signal }) {
    const action = step.action?.trim().toLowerCase()
    if (action !== 'save' && action !== 'forget')
      return refusal('bad_action', 'memory_write action is save or forget')
    const text = oneLine(step.text ?? '')
    if (!text) return refusal('no_text', 'memory_write needs the fact in text')
    if (text.length > MEMORY_FACT_MAX)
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
