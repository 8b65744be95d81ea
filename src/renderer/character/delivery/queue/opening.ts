import { attempt } from '../attempt.ts'
import type { DeliveryBeat } from './beat.ts'
import {
  DELIVERY_QUEUE_MAX,
  type OutcomeDeliveryQueue,
  type QuestionState,
  type ResolvedReason,
} from './outcome-queue.ts'

const MAX_DECISIONS = DELIVERY_QUEUE_MAX + 4

export interface DeliveryIo {
  /** Returns the ids of the beats that a card now holds. */
  card(beats: DeliveryBeat[]): string[]
  /** Returns whether the line took the beat. */
  speak(beat: DeliveryBeat, late: boolean, ageMs: number): boolean
  live(beat: DeliveryBeat): QuestionState
  resolved(beat: DeliveryBeat, reason: ResolvedReason): void
}

/** Carries out the queue's decisions and speaks at most one beat. Returns whether the queue changed. */
export function runDeliveryOpening(
  queue: OutcomeDeliveryQueue,
  now: number,
  lineFree: boolean,
  io: DeliveryIo,
): boolean {
  for (let taken = 0; taken < MAX_DECISIONS; taken++) {
    const decision = queue.next(now, lineFree, io.live)
    switch (decision.kind) {
      case 'none':
        return taken > 0
      case 'card':
        queue.cardsFiled(
          decision.beats,
          attempt(() => io.card(decision.beats), []),
        )
        break
      case 'resolved':
        queue.settled(decision)
        io.resolved(decision.beat, decision.reason)
        break
      case 'speak':
        queue.settled(
          decision,
          attempt(() => io.speak(decision.beat, decision.late, decision.ageMs), false),
        )
        return true
    }
  }
  return true
}
