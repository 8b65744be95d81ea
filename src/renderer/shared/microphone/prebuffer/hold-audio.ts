import { isDigitalZero, msOfSamples } from '../pcm.ts'

const PTT_PREROLL_MAX_MS = 1500
/** As long as a hold may last. */
export const PREBUFFER_CAP_MS = 180_000

export interface PrebufferEntry {
  b64: string
  samples: number
  /** The wall-clock time of the last sample. */
  endAt: number
}

/** The most recent audio of one source, from which a hold takes what came after its key-down. */
export class AudioRing {
  #entries: PrebufferEntry[] = []

  get entries(): readonly PrebufferEntry[] {
    return this.#entries
  }

  add(entry: PrebufferEntry): void {
    this.#entries = [...this.#entries, entry].filter(({ endAt }) => endAt > entry.endAt - PTT_PREROLL_MAX_MS)
  }

  clear(): void {
    this.#entries = []
  }
}

/** The audio of one hold. Entries from before its start are kept aside, because the start may still move earlier. */
export class HoldAudio {
  #entries: PrebufferEntry[]
  #keepFrom = Number.POSITIVE_INFINITY
  #keptSamples = 0

  constructor(startAt: number, earlier: readonly PrebufferEntry[] = []) {
    this.#entries = [...earlier]
    this.startNoLaterThan(startAt)
  }

  get ms(): number {
    return Math.round(msOfSamples(this.#keptSamples))
  }

  get kept(): PrebufferEntry[] {
    return this.#entries.filter((entry) => this.covers(entry))
  }

  covers({ endAt }: PrebufferEntry): boolean {
    return endAt > this.#keepFrom
  }

  startNoLaterThan(startAt: number): void {
    // A chunk that ends exactly at the start still counts.
    this.#keepFrom = Math.min(this.#keepFrom, startAt - 0.5)
    this.#recount()
  }

  /** Returns false, and drops the entry, when the hold is full. */
  add(entry: PrebufferEntry): boolean {
    if (this.ms >= PREBUFFER_CAP_MS) return false
    this.#entries.push(entry)
    if (this.covers(entry)) this.#keptSamples += entry.samples
    return true
  }

  dropDigitalZeros(): void {
    this.#entries = this.#entries.filter(({ b64 }) => !isDigitalZero(b64))
    this.#recount()
  }

  #recount(): void {
    this.#keptSamples = this.kept.reduce((sum, { samples }) => sum + samples, 0)
  }
}

/** Without a key-down, a hold reaches as far back as a ring does. */
export const turnStartFor = (keyDownAt: number) => keyDownAt || Date.now() - PTT_PREROLL_MAX_MS
