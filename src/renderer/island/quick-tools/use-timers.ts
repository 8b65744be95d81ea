import { useEffect, useEffectEvent } from 'react'
import {
  DEFAULT_POMODORO_BREAK_MIN,
  DEFAULT_POMODORO_WORK_MIN,
  type TimerSnapshot,
} from '../../../shared/daily/timers/quick.ts'
import { useFetched } from '../pages/rows/use-fetched.ts'

const NO_TIMERS: TimerSnapshot = {
  timers: [],
  ended: [],
  pomodoro: {
    active: false,
    phase: 'idle',
    workMin: DEFAULT_POMODORO_WORK_MIN,
    breakMin: DEFAULT_POMODORO_BREAK_MIN,
    timer: null,
  },
}

/** Returns the timers, also after they were changed elsewhere. */
export function useTimers(): TimerSnapshot {
  const { value, reload } = useFetched(window.jarnDaily.timerState, NO_TIMERS)
  const readAgain = useEffectEvent(reload)
  // Each timer that starts or ends is also an operation.
  useEffect(() => window.jarnIsland.onOperationsUpdate(() => readAgain()), [])
  return value
}
