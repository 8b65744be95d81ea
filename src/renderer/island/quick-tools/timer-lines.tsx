import { useState } from 'react'
import type { TimerEntry } from '../../../shared/daily/timers/entry.ts'
import type { TimerSnapshot } from '../../../shared/daily/timers/quick.ts'
import { XIcon } from '../../shared/icons/glyphs.tsx'
import { Button, IconButton } from '../../ui/kit/controls/button.tsx'
import text from '../controls/text.module.css'
import { useRedrawAt } from '../tasks/use-redraw-at.ts'
import { formatRemainingClock, pickActiveCountdown, timerLabel } from './countdown.ts'
import styles from './quick-tools.module.css'
import { useTimers } from './use-timers.ts'

const timeOf = (at: number) =>
  new Date(at).toLocaleTimeString('en-US', { hour: 'numeric', minute: '2-digit' })

function EndedTimer({ timer }: { timer: TimerEntry }) {
  const [isClosed, setIsClosed] = useState(false)
  const label = timerLabel(timer)
  if (isClosed) return null

  function close(): void {
    setIsClosed(true)
    window.jarn.cancelTimer({ id: timer.id }).catch(() => setIsClosed(false))
  }
  return (
    <div className={styles.live}>
      <span className={text.oneLine} title={label}>
        {label}
      </span>
      <span className={styles.clock}>Ended {timeOf(timer.dueAt)}</span>
      <IconButton label={`Close ${label}`} onClick={close}>
        <XIcon />
      </IconButton>
    </div>
  )
}

/** The timers that have ended, and the time left of the running pomodoro or timer. */
export function TimerLines() {
  const timers = useTimers()
  return (
    <>
      {timers.ended.map((timer) => (
        <EndedTimer key={timer.id} timer={timer} />
      ))}
      <CountdownLine timers={timers} />
    </>
  )
}

function CountdownLine({ timers }: { timers: TimerSnapshot }) {
  const now = Date.now()
  const countdown = pickActiveCountdown(timers, now)
  useRedrawAt(countdown && now + (countdown.remainingMs % 1000 || 1000))
  if (!countdown) return null

  const { kind, label, remainingMs, timer } = countdown
  const steer = (action: 'skip' | 'stop') => window.jarnDaily.pomodoro(action).catch(() => {})
  return (
    <div className={styles.live}>
      <span className={text.oneLine} title={label}>
        {label}
      </span>
      <span role="timer" aria-label={`${label}, time left`} className={styles.clock}>
        {formatRemainingClock(remainingMs)}
      </span>
      {kind === 'pomodoro' && (
        <Button small onClick={() => steer('skip')}>
          Skip
        </Button>
      )}
      <IconButton
        label={`Stop ${label}`}
        onClick={() =>
          kind === 'pomodoro' ? steer('stop') : window.jarn.cancelTimer({ id: timer.id }).catch(() => {})
        }
      >
        <XIcon />
      </IconButton>
    </div>
  )
}
