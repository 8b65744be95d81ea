/*
 * Runs a pomodoro on top of the timer store, keeping only the phase lengths and the id of the
 * latest timer. Whether a phase is active is worked out from the live timers, so canceling the
 * timer elsewhere also ends the pomodoro. The store reports a firing through timerFired, which may
 * begin the break.
 */
import type { FireReason } from '../../../shared/daily/timers/entry.ts'
import {
  DEFAULT_POMODORO_BREAK_MIN,
  DEFAULT_POMODORO_WORK_MIN,
  type PomodoroView,
} from '../../../shared/daily/timers/quick.ts'
import { numberOr } from '../../../shared/util/json.ts'
import type { TimerStore } from './timer-store.ts'

type Phase = 'work' | 'break'
type Timers = Pick<TimerStore, 'set' | 'cancel' | 'live'>

const LABELS = { work: 'Pomodoro focus', break: 'Pomodoro break' }

/**
 * Zero is falsy, so both 0 and -1 end up as the fallback.
 */
const positiveOr = (value: unknown, fallback: number) => Math.max(0, numberOr(value, 0)) || fallback

/** A focus phase and then a break, each run by an ordinary timer. It is idle whenever that timer is not live. */
export class Pomodoro {
  readonly #timers: Timers
  #minutes = { work: DEFAULT_POMODORO_WORK_MIN, break: DEFAULT_POMODORO_BREAK_MIN }
  #latest: { phase: Phase; timerId: string } | null = null

  constructor(timers: Timers) {
    this.#timers = timers
  }

  pomodoroState(): PomodoroView {
    const timer = this.#timers.live().find(({ id }) => id === this.#latest?.timerId) ?? null
    return {
      active: timer !== null,
      phase: timer && this.#latest ? this.#latest.phase : 'idle',
      workMin: this.#minutes.work,
      breakMin: this.#minutes.break,
      timer,
    }
  }

  startPomodoro(workMin?: unknown, breakMin?: unknown): PomodoroView {
    // Cancels the old phase first; its timer would otherwise keep running after its id is
    // overwritten.
    this.stopPomodoro()
    this.#minutes = {
      work: positiveOr(workMin, DEFAULT_POMODORO_WORK_MIN),
      break: positiveOr(breakMin, DEFAULT_POMODORO_BREAK_MIN),
    }
    return this.#begin('work')
  }

  skipPomodoroPhase(): PomodoroView {
    // The phase must be read before stopping, because afterwards it is "idle" and no break would
    // begin.
    const { phase } = this.pomodoroState()
    const stopped = this.stopPomodoro()
    return phase === 'work' ? this.#begin('break') : stopped
  }

  stopPomodoro(): PomodoroView {
    if (this.#latest) this.#timers.cancel({ id: this.#latest.timerId })
    return this.pomodoroState()
  }

  /**
   * The store asks this before it calls timerFired, which can replace the id with that of the
   * break.
   */
  isPhase(timerId: string): boolean {
    return timerId === this.#latest?.timerId
  }

  /** A focus phase that ended while the machine slept gets no break. */
  timerFired(id: string, reason: FireReason): void {
    if (this.isPhase(id) && this.#latest?.phase === 'work' && reason === 'on-time') this.#begin('break')
  }

  #begin(phase: Phase): PomodoroView {
    const result = this.#timers.set({ durationMs: this.#minutes[phase] * 60_000, label: LABELS[phase] })
    // A refused timer leaves null and so the idle state: 5000 minutes, for example, exceed the
    // store's limit of 24 hours.
    this.#latest = result.ok ? { phase, timerId: result.timer.id } : null
    return this.pomodoroState()
  }
}
