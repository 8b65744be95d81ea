const PTT_DEBUG_LINE_RE = /^ptt-monitor-debug:/

/** Limits how many of the helper's debug lines reach the log. */
export class PttStderrGate {
  readonly #burst: number
  readonly #windowMs: number
  #windowStart = Number.NEGATIVE_INFINITY
  #printed = 0
  #suppressed = 0
  #summary = 0

  constructor(burst = 5, windowMs = 60_000) {
    this.#burst = burst
    this.#windowMs = windowMs
  }

  /** "summary": log the count from `takeSummary` in place of the line. */
  offer(line: string, now: number): 'print' | 'summary' | 'drop' {
    if (!PTT_DEBUG_LINE_RE.test(line)) return 'print'
    if (now - this.#windowStart >= this.#windowMs) {
      this.#summary = this.#suppressed
      this.#windowStart = now
      this.#suppressed = 0
      this.#printed = this.#summary > 0 ? 1 : 0
      if (this.#summary > 0) return 'summary'
    }
    if (this.#printed < this.#burst) {
      this.#printed += 1
      return 'print'
    }
    this.#suppressed += 1
    return 'drop'
  }

  takeSummary(): number {
    const count = this.#summary
    this.#summary = 0
    return count
  }
}
