import type { TimerEntry } from './entry.ts'

export const QUICK_TIMER_PRESETS = [
  { id: '1m', label: '1m', durationMs: 60_000 },
  { id: '5m', label: '5m', durationMs: 300_000 },
  { id: '15m', label: '15m', durationMs: 900_000 },
  { id: '30m', label: '30m', durationMs: 1_800_000 },
  { id: '1h', label: '1h', durationMs: 3_600_000 },
] as const

export const DEFAULT_POMODORO_WORK_MIN = 25
export const DEFAULT_POMODORO_BREAK_MIN = 5

export interface PomodoroView {
  /** Whether the phase's timer is live. */
  active: boolean
  phase: 'idle' | 'work' | 'break'
  workMin: number
  breakMin: number
  timer: TimerEntry | null
}

export interface TimerSnapshot {
  /** The live timers, soonest first. */
  timers: TimerEntry[]
  /** The timers that have ended and whose rows the user has not closed, the latest first. */
  ended: TimerEntry[]
  pomodoro: PomodoroView
}
