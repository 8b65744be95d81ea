const WARM_MS = 5000
const INTENTS: readonly unknown[] = ['ptt', 'microphone', 'release', 'typing']

interface InputReadinessDeps {
  allowed(): boolean
  /** Whether what is known of the application in front is fresh already. */
  frontReady(): boolean
  /** Starts the warm-up. Returns false when it can't. */
  start(): boolean
  /** Whether what was started last still runs. */
  live?(): boolean
  now?(): number
}

type InputReadinessResult = {
  state: 'denied' | 'throttled' | 'warm' | 'started' | 'unavailable'
  frontReady: boolean
  /** Since the last warm-up; -1 before the first one. */
  previousPrimeAgeMs: number
}

/** Warms up what an ask needs when the user starts to speak or type, with a rate limit. */
export class InputReadiness {
  readonly #deps: InputReadinessDeps
  #primedAt: number | undefined
  #started = false

  constructor(deps: InputReadinessDeps) {
    this.#deps = deps
  }

  prepare(intent: unknown): InputReadinessResult {
    const { allowed, start, live, now = Date.now } = this.#deps
    const age = this.#primedAt === undefined ? undefined : Math.max(0, now() - this.#primedAt)
    const previousPrimeAgeMs = age ?? -1
    if (!INTENTS.includes(intent) || !allowed())
      return { state: 'denied', frontReady: false, previousPrimeAgeMs }

    const frontReady = this.#deps.frontReady()
    const died = this.#started && live?.() === false
    if (age !== undefined && age < WARM_MS && !died)
      return { state: 'throttled', frontReady, previousPrimeAgeMs }

    this.#primedAt = now()
    this.#started = start()
    const state = this.#started ? (frontReady ? 'warm' : 'started') : 'unavailable'
    return { state, frontReady, previousPrimeAgeMs }
  }
}
