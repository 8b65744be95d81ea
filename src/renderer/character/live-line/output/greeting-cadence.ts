const GREETING_QUIET_GAP_MS = 90_000

const DIRECTIONS = [
  'Keep this hello easy and lightly playful; no recap is needed.',
  'Make this hello feel like a fresh welcome; a shared detail is optional.',
  'Keep it breezy and understated; do not repeat your previous opening.',
]

/** Decides whether Jarn may greet now, and varies the greetings. The page and its lines share one. */
export class GreetingCadence {
  readonly #now: () => number
  #lastMoment = Number.NEGATIVE_INFINITY
  #count = 0

  constructor(now = () => Date.now()) {
    this.#now = now
  }

  eligible(): boolean {
    return this.#now() - this.#lastMoment >= GREETING_QUIET_GAP_MS
  }

  /** Records that the user spoke or reached for the microphone. */
  activity(): void {
    this.#lastMoment = this.#now()
  }

  /** Records a greeting that the line accepted. */
  accepted(): void {
    this.activity()
    this.#count += 1
  }

  direction(): string {
    return DIRECTIONS[this.#count % DIRECTIONS.length]!
  }
}
