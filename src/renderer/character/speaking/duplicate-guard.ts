import { isShortAckPhrase, normalizeSpeechKey } from '../../../shared/speech/delivery/speech-key.ts'

export const VOICE_DEDUPE_WINDOW_MS = 8000
const MAX_BEATS = 8

interface SpokenBeat {
  norm: string
  ack: boolean
  /** When the ask that the line belongs to started. */
  ask: number
  at: number
}

/** Remembers the last lines, so that an ask says each line once and is acknowledged once. */
export class DuplicateGuard {
  readonly #lastAskStartedAt: () => number
  #beats: SpokenBeat[] = []

  constructor(lastAskStartedAt: () => number) {
    this.#lastAskStartedAt = lastAskStartedAt
  }

  /** Without `exact`, only a second acknowledgement counts. */
  shouldDropVoiceDuplicate(line: string, { ack, exact }: { ack: boolean; exact: boolean }): boolean {
    const next = this.#beatOf(line, ack)
    if (!next.norm) return false
    return this.#recentBeats().some(
      (beat) => beat.ask === next.ask && ((exact && beat.norm === next.norm) || (beat.ack && next.ack)),
    )
  }

  recordVoiceBeat(line: string, ack: boolean): void {
    const beat = this.#beatOf(line, ack)
    if (beat.norm) this.#beats = [...this.#recentBeats(), beat].slice(-MAX_BEATS)
  }

  clear(): void {
    this.#beats = []
  }

  #beatOf(line: string, ack: boolean): SpokenBeat {
    return {
      norm: normalizeSpeechKey(line),
      ack: ack || isShortAckPhrase(line),
      ask: this.#lastAskStartedAt(),
      at: Date.now(),
    }
  }

  #recentBeats(): SpokenBeat[] {
    return this.#beats.filter(({ at }) => Date.now() - at <= VOICE_DEDUPE_WINDOW_MS)
  }
}
