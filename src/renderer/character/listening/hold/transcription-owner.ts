import type { HeardWords } from '../neighbours.ts'

/** Keeps only the newest hold's transcription, and offers a better reading at most once in a row. */
export class PttTranscriptionOwner {
  readonly #lastGrounding: HeardWords['lastTranscriptGrounding']
  #generation: number | null = null
  #offered = false

  constructor(lastGrounding: HeardWords['lastTranscriptGrounding']) {
    this.#lastGrounding = lastGrounding
  }

  get pending(): boolean {
    return this.#generation !== null
  }

  /** Resolves to null, without calling `settled`, when the result is stale. */
  async transcribe(
    generation: number,
    request: () => Promise<string>,
    settled: () => void,
  ): Promise<string | null> {
    this.#generation = generation
    const [result] = await Promise.allSettled([request()])
    if (this.#generation !== generation) return null
    this.#generation = null
    settled()
    if (result.status === 'rejected') throw result.reason
    return result.value.trim()
  }

  /** Returns whether a transcription was in flight. */
  supersede(): boolean {
    const { pending } = this
    this.#generation = null
    return pending
  }

  /** Returns the reading to put before the user in place of the text, or null. */
  didYouMean(text: string): string | null {
    const grounding = this.#lastGrounding()
    const reading = (!this.#offered && grounding?.text === text && grounding.didYouMean) || null
    this.#offered = reading !== null
    return reading
  }
}
