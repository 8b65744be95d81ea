/*
 * Picks the one countdown worth showing from a timer snapshot and words its label and clock. The
 * callers pass the current time in and get back the time left together with the timer entry, which
 * they need to cancel it.
 */
import { isLive, type TimerEntry } from '../../../shared/daily/timers/entry.ts'
import type { PomodoroView, TimerSnapshot } from '../../../shared/daily/timers/quick.ts'
import { formatClockSeconds } from '../controls/format-clock-seconds.ts'

export interface ActiveCountdown {
  kind: 'pomodoro' | 'timer'
  label: string
  remainingMs: number
  timer: TimerEntry
}

/** The time left, up to the next whole second. */
export const formatRemainingClock = (remainingMs: number): string =>
  formatClockSeconds(Math.ceil(remainingMs / 1000))

/**
 * A label of only spaces counts as missing, hence || and not ??.
 */
export const timerLabel = ({ label }: TimerEntry): string => label?.trim() || 'Timer'

export function pomodoroPhaseLabel({ active, phase, workMin, breakMin }: PomodoroView): string {
  if (active && phase === 'work') return 'Focus'
  if (active && phase === 'break') return 'Break'
  return `${workMin}/${breakMin} Focus`
}

/** The countdown to show: that of a running pomodoro, else that of the timer that is due first. */
export function pickActiveCountdown(
  { timers, pomodoro }: Omit<TimerSnapshot, 'ended'>,
  now: number,
): ActiveCountdown | null {
  // A timer due exactly now no longer runs, so remainingMs is above 0 in each result.
  const runs = (timer: TimerEntry | null): timer is TimerEntry =>
    timer !== null && isLive(timer) && timer.dueAt > now
  const remaining = (timer: TimerEntry) => ({ remainingMs: timer.dueAt - now, timer })
  if (pomodoro.active && pomodoro.phase !== 'idle' && runs(pomodoro.timer))
    return { kind: 'pomodoro', label: pomodoroPhaseLabel(pomodoro), ...remaining(pomodoro.timer) }
  // The filter makes a new array, so sorting does not reorder the snapshot. With nothing running,
  // first is undefined and the result is null.
  const [first] = timers.filter(runs).sort((one, other) => one.dueAt - other.dueAt)
  return first ? { kind: 'timer', label: timerLabel(first), ...remaining(first) } : null
}
