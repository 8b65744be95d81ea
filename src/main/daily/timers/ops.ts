/*
 * Connects the IPC channels for timers to the timer store and its pomodoro. Arguments arrive
 * untyped, so the handlers reduce them to plain values first and leave limits and error texts to
 * the store.
 */
import { DAILY_IPC, TIMER_IPC } from '../../../shared/ipc/daily.ts'
import { asObject, numberOr, textOr } from '../../../shared/util/json.ts'
import type { Handle } from '../ipc.ts'
import type { TimerStore } from './timer-store.ts'

export function registerTimerOps(handle: Handle, timers: TimerStore): void {
  const { pomodoro } = timers
  handle(TIMER_IPC.set, (_event, request) => {
    // A request that is no object gives a duration of 0, which the store refuses as too short.
    const { durationMs, label, reminder } = asObject(request) ?? {}
    return timers.set({
      durationMs: numberOr(durationMs, 0),
      label: textOr(label, ''),
      reminder: reminder === true,
    })
  })
  handle(TIMER_IPC.cancel, (_event, which) => {
    const { id, all } = asObject(which) ?? {}
    // With neither an id nor all, the store cancels the timer that is due soonest.
    return timers.cancel({ id: textOr(id, ''), all: all === true })
  })
  handle(TIMER_IPC.list, () => timers.live())

  handle(DAILY_IPC.timerQuick, (_event, id, label) => timers.setQuick(textOr(id, ''), textOr(label, '')))
  handle(DAILY_IPC.timerState, () => ({
    timers: timers.live(),
    ended: timers.ended(),
    pomodoro: pomodoro.pomodoroState(),
  }))
  handle(DAILY_IPC.timerPomodoro, (_event, action, options) => {
    const { workMin, breakMin } = asObject(options) ?? {}
    if (action === 'start') return pomodoro.startPomodoro(workMin, breakMin)
    // An action other than "start" or "skip" stops the pomodoro.
    return action === 'skip' ? pomodoro.skipPomodoroPhase() : pomodoro.stopPomodoro()
  })
}
