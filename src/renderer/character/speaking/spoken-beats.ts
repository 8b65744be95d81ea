import { isShortAckPhrase, normalizeSpeechKey } from '../../../shared/speech/delivery/speech-key.ts'

const MAX_BEATS = 8

interface SpokenBeat {
  norm: string
  ack: boolean
  /** The start time of the ask during which the line was spoken. */
  ask: number
  at: number
}

/** The lines spoken lately. Within one ask, a line is said once, and so is an acknowledgement of any wording. */
export class SpokenBeats {
  readonly #windowMs: number
  readonly #askStartedAt: () => number
  #beats: SpokenBeat[] = []

  constructor(windowMs: number, askStartedAt: () => number) {
    this.#windowMs = windowMs
    this.#askStartedAt = askStartedAt
  }

  record(text: string, isAck: boolean, now = Date.now()): void {
    const beat = this.#beatOf(text, isAck, now)
    if (beat.norm) this.#beats = [...this.#recent(now), beat].slice(-MAX_BEATS)
  }

  /** With `exact` false, only a second acknowledgement is a duplicate. */
  isDuplicate(text: string, isAck: boolean, { exact = true, now = Date.now() } = {}): boolean {
    const { norm, ack, ask } = this.#beatOf(text, isAck, now)
    if (!norm) return false
    return this.#recent(now).some(
      (beat) => beat.ask === ask && ((exact && beat.norm === norm) || (ack && beat.ack)),
    )
  }

  forget(text: string): void {
    const norm = normalizeSpeechKey(text)
    this.#beats = this.#beats.filter((beat) => beat.norm !== norm)
  }

  clear(): void {
    this.#beats = []
  }

  #beatOf(text: string, isAck: boolean, at: number): SpokenBeat {
    return {
      norm: normalizeSpeechKey(text),
      ack: isAck || isShortAckPhrase(text),
      ask: this.#askStartedAt(),
      at,
    }
  }

  #recent(now: number): SpokenBeat[] {
    return this.#beats.filter((beat) => now - beat.at < this.#windowMs)
  }
}
