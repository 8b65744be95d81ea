import { HandledIds } from '../handled-ids.ts'
import { type DeliveryBeat, isMomentBeat, isQuestion, type NewBeat } from './beat.ts'

export const DELIVERY_QUEUE_MAX = 24
export const REPLY_WINDOW_MS = 30_000
export const LATE_BEAT_MS = 60_000
export const HELD_QUESTION_MAX_MS = 120_000

/** Whether a question is still open where it was asked. */
export type QuestionState = 'resolved' | 'gone' | 'waiting' | 'unknown'
export type ResolvedReason = 'stale-reply' | 'expired' | 'answered' | 'gone'

export type DeliveryDecision =
  | { kind: 'none' }
  | { kind: 'card'; beats: DeliveryBeat[] }
  | { kind: 'resolved'; beat: DeliveryBeat; reason: ResolvedReason }
  | { kind: 'speak'; beat: DeliveryBeat; late: boolean; ageMs: number }

const hadCardAttempt = (beat: DeliveryBeat) => beat.carded || beat.cardTried
const expired = (beat: DeliveryBeat, now: number) =>
  isMomentBeat(beat) && now - beat.at > HELD_QUESTION_MAX_MS
const resolved = (beat: DeliveryBeat, reason: ResolvedReason): DeliveryDecision => ({
  kind: 'resolved',
  beat: { ...beat },
  reason,
})

/** Holds results until they are spoken, and decides what happens to them next. */
export class OutcomeDeliveryQueue {
  #beats: DeliveryBeat[] = []
  #seq = 0
  /** The keys whose outcome was said. A caption about one of them is old news. */
  readonly #finished = new HandledIds()

  get size(): number {
    return this.#beats.length
  }

  list(): DeliveryBeat[] {
    return this.#beats.map((beat) => ({ ...beat }))
  }

  /** A beat of the same kind and key is updated and keeps its place. A beat without text is not queued. */
  park({ kind, text: given, key, operationId, asks }: NewBeat, now: number): void {
    const text = kind === 'caption' && key && this.#finished.has(key) ? '' : given.trim()
    const queued = key ? this.#beats.find((beat) => beat.kind === kind && beat.key === key) : undefined
    if (queued) {
      queued.text = text || queued.text
      queued.operationId = operationId ?? queued.operationId
      queued.asks = asks
      return
    }
    this.#seq += 1
    if (text)
      this.#beats.push({ id: `beat:${now}:${this.#seq}`, kind, text, at: now, key, operationId, asks })

    // Only a beat that a card holds may be dropped, so the queue can stay above its bound.
    while (this.size > DELIVERY_QUEUE_MAX) {
      const spare = this.#beats.find((beat) => beat.carded && beat.kind !== 'awaiting_input')
      if (!spare) return
      this.#drop((beat) => beat === spare)
    }
  }

  /** The task or session no longer waits for an answer. */
  retireQuestions(key: string): void {
    this.#drop((beat) => beat.key === key && isQuestion(beat))
  }

  /** The task has ended. */
  finishKey(key: string): void {
    this.#finished.add([key])
    this.#drop((beat) => beat.kind === 'caption' && beat.key === key)
  }

  /** The user has moved on. Outcomes stay. */
  dropReplies(): void {
    this.#drop((beat) => beat.kind === 'reply' || isMomentBeat(beat))
  }

  /** Cards come before speech, so that a waiting result is never held by this queue alone. */
  next(now: number, lineFree: boolean, live: (beat: DeliveryBeat) => QuestionState): DeliveryDecision {
    const beats = this.#beats
    const stale = beats.find((beat) => beat.kind === 'reply' && now - beat.at > REPLY_WINDOW_MS)
    if (stale) return resolved(stale, 'stale-reply')
    const old = beats.find((beat) => expired(beat, now) && (hadCardAttempt(beat) || !beat.operationId))
    if (old) return resolved(old, 'expired')
    for (const question of beats.filter(isQuestion)) {
      const state = live(question)
      if (state === 'resolved' || state === 'gone')
        return resolved(question, state === 'gone' ? state : 'answered')
    }

    const head = lineFree ? this.#head(now) : undefined
    const waiting = beats.filter(
      (beat) => !hadCardAttempt(beat) && beat.kind !== 'reply' && (beat !== head || beat.refused),
    )
    if (waiting.length > 0) return { kind: 'card', beats: waiting.map((beat) => ({ ...beat })) }
    if (!head) return { kind: 'none' }
    const ageMs = Math.max(0, now - head.at)
    return { kind: 'speak', beat: { ...head }, late: ageMs > LATE_BEAT_MS, ageMs }
  }

  settled({ kind, beat }: Extract<DeliveryDecision, { beat: DeliveryBeat }>, ok = true): void {
    if (!ok) {
      for (const queued of this.#beats) if (queued.id === beat.id) queued.refused = true
      return
    }
    this.#drop(({ id }) => id === beat.id)
    if (kind === 'speak' && beat.key && (beat.kind === 'outcome' || beat.kind === 'done'))
      this.finishKey(beat.key)
  }

  cardsFiled(proposed: readonly DeliveryBeat[], cardedIds: readonly string[]): void {
    for (const beat of this.#beats)
      if (proposed.some(({ id }) => id === beat.id))
        beat[cardedIds.includes(beat.id) ? 'carded' : 'cardTried'] = true
  }

  /** A session that waits for the user goes first. */
  #head(now: number): DeliveryBeat | undefined {
    const current = this.#beats.filter((beat) => !expired(beat, now))
    return current.find(({ kind }) => kind === 'awaiting_input') ?? current.sort((a, b) => a.at - b.at)[0]
  }

  #drop(matches: (beat: DeliveryBeat) => boolean): void {
    this.#beats = this.#beats.filter((beat) => !matches(beat))
  }
}
