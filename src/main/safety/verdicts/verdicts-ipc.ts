import type { MessageEndpoint } from '../../../platform/messages.ts'
import type { RunVerdict } from '../../../shared/safety/run-verdict.ts'
import { validTraceId } from '../../../shared/trace-catalog/span.ts'
import { handlePlainChannel } from '../../ipc/plain-channels.ts'

const STEP_ID_MAX_CHARS = 80

/** The screen that verdicts are asked about. */
interface VerdictObservation {
  id: string
  seq: number
  /** The element list's sequence number at that time, because verdicts refer to its indexes. */
  listSeq: number
}

export interface VerdictsDeps {
  messages: MessageEndpoint
  runVerdict: RunVerdict
  perception: { currentSeq(): number; currentListSeq(): number }
}

/** Registers the pages' verdict channel. Returns a function that sets the observation to judge. */
export function registerVerdicts({ messages, runVerdict, perception }: VerdictsDeps) {
  let observation: VerdictObservation | undefined

  function currentSeqFor(input: unknown): number {
    const { observed } = (input ?? {}) as { observed?: { observationId?: unknown } }
    if (!observation || observed?.observationId !== observation.id) return perception.currentSeq()
    return perception.currentListSeq() === observation.listSeq ? observation.seq : -1
  }

  handlePlainChannel(messages, 'jarn:verdict', (_event, request) => {
    const { battery, input, askId, stepId, mode } = (request ?? {}) as Record<string, unknown>
    return runVerdict(battery, input, {
      ...(validTraceId(askId) && { askId }),
      ...(typeof stepId === 'string' && stepId.length <= STEP_ID_MAX_CHARS && { stepId }),
      ...(mode === 'shadow' && { mode }),
      currentObservationSeq: () => currentSeqFor(input),
    })
  })

  return (next: VerdictObservation): void => {
    observation = next
  }
}
