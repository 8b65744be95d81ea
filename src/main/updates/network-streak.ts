/**
 * Counts consecutive failures and reports a streak once, when both its number of failures and its
 * duration reach their minimum; a success starts everything over.
 */
const STREAK_MIN_FAILURES = 5
const STREAK_MIN_MS = 2 * 60 * 60_000

interface StreakReport {
  failures: number
  streakMs: number
}

/** Reports a streak of transient network errors once, when it is long and dense enough. */
export class TransientNetworkStreak {
  private readonly minFailures: number
  private readonly minMs: number
  private count = 0
  private startedAt = 0
  private reported = false

  constructor(minFailures = STREAK_MIN_FAILURES, minMs = STREAK_MIN_MS) {
    this.minFailures = minFailures
    this.minMs = minMs
  }

  get failures(): number {
    return this.count
  }

  fail(now: number): StreakReport | null {
    if (this.count === 0) this.startedAt = now
    this.count += 1
    const streakMs = now - this.startedAt
    // With the defaults and one failure an hour, the fifth one reports a streak of four hours;
    // five within a minute report nothing yet.
    if (this.reported || this.count < this.minFailures || streakMs < this.minMs) return null
    this.reported = true
    return { failures: this.count, streakMs }
  }

  succeed(): void {
    this.count = 0
    this.startedAt = 0
    this.reported = false
  }
}
