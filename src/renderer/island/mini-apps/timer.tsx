/*
 * Runs a countdown or a stopwatch. The buttons replace the stored state, each render derives the
 * elapsed time from it and the clock, and an effect plans the next render while the timer runs.
 * Once it is paused or done, nothing is scheduled.
 */
import { useEffect, useReducer, useState } from 'react'
import type { EmbedOf } from '../../../shared/answers/embeds/schemas.ts'
import { Button } from '../../ui/kit/controls/button.tsx'
import { formatClockSeconds } from '../controls/format-clock-seconds.ts'
import { ProgressBar } from '../tiles/agent-plan.tsx'
import kit from '../visuals/visuals.module.css'
import styles from './mini-apps.module.css'
import type { MiniAppProps } from './parts/actions.tsx'

const MINUTE_MS = 60_000

/** Keeps wall-clock times and no count of ticks, so that it stays right while the page is throttled or asleep. */
interface TimerState {
  /**
   * The length of a countdown, or the value from which a stopwatch counts up.
   */
  totalMs: number
  /** The time that had run before `startedAt`. */
  earlierMs: number
  /** Absent while paused. */
  startedAt?: number
}

function Timer({ seconds, label, mode, autoStart }: EmbedOf<'timer'>) {
  const countsDown = mode !== 'stopwatch'
  const fresh = (running: boolean): TimerState => ({
    totalMs: seconds * 1000,
    earlierMs: 0,
    startedAt: running ? Date.now() : undefined,
  })
  const [state, setState] = useState(() => fresh(autoStart !== false))
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  const { totalMs, earlierMs, startedAt } = state
  // The maximum keeps the time from running backwards when the system clock is set to before
  // `startedAt`.
  const elapsedNow = () => earlierMs + (startedAt === undefined ? 0 : Math.max(0, Date.now() - startedAt))

  const elapsedMs = elapsedNow()
  const done = countsDown && elapsedMs >= totalMs
  const running = startedAt !== undefined && !done
  // After 2,400 ms a countdown from 90 shows 90 - 2 = 88, and a stopwatch from 0 shows 2.
  const shownSeconds = totalMs / 1000 + (countsDown ? -1 : 1) * Math.floor(elapsedMs / 1000)

  // Has no dependency list on purpose: every redraw has to plan the one after it.
  useEffect(() => {
    if (!running) return
    // Waits for the rest of the current second, 600 ms at 2,400 ms elapsed, so late redraws do not
    // add up.
    const timer = setTimeout(redraw, 1000 - (elapsedMs % 1000))
    return () => clearTimeout(timer)
  })

  function toggle(): void {
    if (done) setState(fresh(true))
    else setState({ totalMs, earlierMs: elapsedNow(), startedAt: running ? undefined : Date.now() })
  }
  // A finished countdown drops its overrun: 60 s becomes 60 of 120 s used, paused with a full
  // minute left.
  const addMinute = () =>
    setState({ ...(done ? { earlierMs: totalMs } : state), totalMs: totalMs + MINUTE_MS })

  return (
    <>
      <div className={styles.head}>
        <div className={kit.grow}>
          <small className={kit.sub}>{label}</small>
          <span role="timer" className={kit.figure} data-done={done}>
            {done ? 'Done!' : formatClockSeconds(shownSeconds)}
          </span>
        </div>
        <Button small tone="ink" onClick={toggle}>
          {running ? 'Pause' : done ? 'Restart' : 'Start'}
        </Button>
        {countsDown && (
          <Button small onClick={addMinute}>
            +1m
          </Button>
        )}
        <Button small onClick={() => setState(fresh(false))}>
          Reset
        </Button>
      </div>
      {countsDown && (
        <ProgressBar aria-label="Time left" percent={done ? 0 : ((shownSeconds * 1000) / totalMs) * 100} />
      )}
    </>
  )
}

export function TimerMiniApp({ embed }: MiniAppProps<'timer'>) {
  // A new label alone leaves the timer running.
  return <Timer key={`${embed.seconds} ${embed.autoStart} ${embed.mode}`} {...embed} />
}
