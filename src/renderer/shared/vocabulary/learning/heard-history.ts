import type { VocabPair } from '../../../../shared/memory/item.ts'
import { explicitCorrection, replacedSpan, spansOf } from './misheard.ts'

const HISTORY_MAX = 6
const RECURRENCE_MIN = 2
const RETYPE_WINDOW_MS = 90_000

/** A correction that the user is asked to confirm. */
export interface VocabDraft extends VocabPair {
  source: 'review-edit' | 'explicit-correction'
}

export interface SentAsk {
  spoken: boolean
  /** The transcript that was shown for review, before the user edited it. */
  heard?: string
}

/** The latest transcripts, against which the user's next ask may be a correction. */
export class HeardHistory {
  #transcripts: string[] = []
  #notedAt = 0
  /** How many transcripts held each word and each pair of words. */
  readonly #counts = new Map<string, number>()
  readonly #askedPairs = new Set<string>()

  noteHeardTranscript(transcript: string, now = Date.now()): void {
    if (!transcript.trim()) return
    this.#notedAt = now
    this.#transcripts = [...this.#transcripts, transcript.trim()].slice(-HISTORY_MAX)
    for (const key of new Set(spansOf(transcript.toLowerCase())))
      this.#counts.set(key, this.#heardCount(key) + 1)
  }

  /** A draft is worth a question; any other pair only biases the recogniser. */
  correctionIn(text: string, { spoken, heard }: SentAsk, now = Date.now()): VocabDraft | VocabPair | null {
    const edited = heard ? replacedSpan(heard, text) : null
    if (edited && this.#heardCount(edited.heard) >= RECURRENCE_MIN)
      return { ...edited, source: 'review-edit' }
    // A spoken ask is itself the newest transcript.
    const previous = this.#transcripts.at(spoken ? -2 : -1) ?? ''
    const explicit = explicitCorrection(text, previous)
    if (explicit) return { ...explicit, source: 'explicit-correction' }
    const isRetype = !heard && !spoken && now - this.#notedAt <= RETYPE_WINDOW_MS
    return isRetype ? replacedSpan(previous, text) : edited
  }

  /** Returns true only the first time for a pair. */
  claimVocabQuestion({ heard, meant }: VocabPair): boolean {
    const key = `${heard}|${meant}`.toLowerCase()
    return !this.#askedPairs.has(key) && Boolean(this.#askedPairs.add(key))
  }

  #heardCount(span: string): number {
    return this.#counts.get(span.toLowerCase()) ?? 0
  }
}
