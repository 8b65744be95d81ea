/** A countdown timer or a short reminder. Times are in ms since the epoch. */
export interface TimerEntry {
  id: string
  /** What the timer is for, in the user's words, such as "pasta" or "to check the oven". */
  label?: string
  /** The timer reminds the user to do what its label says. */
  reminder?: true
  /** The id of the account that set the timer; absent when nobody was signed in. */
  account?: string
  durationMs: number
  createdAt: number
  dueAt: number
  /** When Jarn began to tell the user. `firedAt` follows once they have been told. */
  tellingAt?: number
  firedAt?: number
  canceledAt?: number
  /** When the user closed the row that says that the timer has ended. */
  closedAt?: number
}

/**
 * "asleep" and "closed" mean that the timer came due while the machine slept or Jarn was not running, "signed-out" that its
 * account was not signed in.
 */
export type FireReason = 'on-time' | 'asleep' | 'closed' | 'signed-out'

export interface TimerRequest {
  durationMs: number
  label?: string
  reminder?: boolean
}

/** `error` is a line to say. */
export type TimerSetResult = { ok: true; timer: TimerEntry; isUnsaved?: true } | { ok: false; error: string }

/** With neither field, the timer that is due soonest. */
export interface TimerSelector {
  id?: string
  all?: boolean
}

export interface TimerCancelResult {
  canceled: TimerEntry[]
  remaining: TimerEntry[]
}

/** A live timer can be past its due time until the next sweep fires it. */
export const isLive = (timer: TimerEntry): boolean =>
  [timer.tellingAt, timer.firedAt, timer.canceledAt].every((at) => at === undefined)

/** The live timers, soonest first. */
export const liveTimers = (timers: readonly TimerEntry[]): TimerEntry[] =>
  timers.filter(isLive).sort((a, b) => a.dueAt - b.dueAt)
