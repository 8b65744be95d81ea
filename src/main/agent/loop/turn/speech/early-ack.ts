import { LINES } from '../../../../../shared/loop/wording/lines.ts'
import { Timer } from '../timer.ts'
import { expectsReply } from './ask-kinds.ts'
import type { Say, SpeechContext } from './say.ts'

const EARLY_ACK_MS = 400
/** Until these times after the ask's start, the acknowledgement waits for what might make it unnecessary. */
export const EARLY_ACK_INSTANT_MS = 700
export const EARLY_ACK_FIRST_MS = 1500

export type EarlyAck = ReturnType<typeof createEarlyAck>

/** Says "On it." soon after an ask for an action starts, unless something better is said first. */
export function createEarlyAck({ input, deps, state, stops, confirmations }: SpeechContext, say: Say) {
  const timer = new Timer()
  const startedAt = deps.clock()
  /** One entry for each thing that the acknowledgement waits for. */
  const waits = new Set<{ untilMs: number }>()
  let held = false
  let suppressed = false

  function fire(): void {
    held = false
    if (stops.soft.aborted || state.spoken.length > 0 || confirmations.anyOpen()) return
    if (suppressed || expectsReply(input.said)) return
    const waitMs = Math.max(0, ...[...waits].map(({ untilMs }) => untilMs)) - (deps.clock() - startedAt)
    if (waitMs >= 1) {
      held = true
      timer.start(waitMs, fire)
    } else {
      say('ack', deps.phrase?.('action') || LINES.early_act)
    }
  }

  function clear(): void {
    held = false
    timer.clear()
  }

  timer.start(EARLY_ACK_MS, fire)
  return {
    clear,
    isSuppressed: () => suppressed,

    /** Called when the ask turns out to end in an answer. */
    suppress(): void {
      suppressed = true
      clear()
    },

    /** Holds the acknowledgement until `untilMs` after the ask's start. Returns a function that releases it sooner. */
    holdUntil(untilMs: number): () => void {
      const wait = { untilMs }
      waits.add(wait)
      return () => {
        // The timer lets the caller speak or suppress first.
        if (waits.delete(wait) && held) timer.start(0, fire)
      }
    },
  }
}
