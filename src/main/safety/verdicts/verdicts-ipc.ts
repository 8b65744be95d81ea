import type { MessageEndpoint } from '../../../platform/messages.ts'
import type { RunVerdict } from '../../../shared/safety/run-verdict.ts'
import { validTraceId } from '../../../shared/trace-catalog/span.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import { handlePlainChannel } from '../../ipc/plain-channels.ts'

const STEP_ID_MAX_CHARS = 80

/** The screen that verdicts are asked about. */
interface VerdictObservation {
  id: string
  seq: number
  /** The element list's sequence number at that time, because verdicts refer to its indexes. */
  listSeq: number
}

interface VerdictChannelDeps {
  runVerdict: RunVerdict<unknown>
  perception: { currentSeq(): number; currentListSeq(): number }
}

/** The pages' verdict channel, and the observation by which it tells a fresh answer from a stale one. */
export function createVerdictChannel({ runVerdict, perception }: VerdictChannelDeps) {
  let observation: VerdictObservation | undefined

  function currentSeqFor(input: unknown): number {
    const { observed } = (input ?? {}) as { observed?: { observationId?: unknown } }
    if (!observation || observed?.observationId !== observation.id) return perception.currentSeq()
    return perception.currentListSeq() === observation.listSeq ? observation.seq : -1
  }

  return {
    register(messages: MessageEndpoint): void {
      handlePlainChannel(messages, 'jarn:verdict', { callers: TASK_PAGES }, (_event, request) => {
        const { battery, input, askId, stepId, mode } = (request ?? {}) as Record<string, unknown>
        return runVerdict(battery, input, {
          ...(validTraceId(askId) && { askId }),
          ...(typeof stepId === 'string' && stepId.length <= STEP_ID_MAX_CHARS && { stepId }),
          ...(mode === 'shadow' && { mode }),
          currentObservationSeq: () => currentSeqFor(input),
        })
      })
    },

    /** Records the latest observation. Returns the sequence number that a question about it must carry. */
    noteObservation(id: string): number {
      observation = { id, seq: (observation?.seq ?? 0) + 1, listSeq: perception.currentListSeq() }
      return observation.seq
    },
  }
}
