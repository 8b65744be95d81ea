/*
 * Draws one row with the running countdown and the buttons that steer it. Each render picks the
 * countdown anew from the timers and the clock, then books the next redraw. The buttons change
 * nothing here: the row follows once useTimers returns new timers.
 */
import { XIcon } from '../../shared/icons/glyphs.tsx'
import { Button, IconButton } from '../../ui/kit/controls/button.tsx'
import text from '../controls/text.module.css'
import { useRedrawAt } from '../tasks/use-redraw-at.ts'
import { formatRemainingClock, pickActiveCountdown } from './countdown.ts'
import styles from './quick-tools.module.css'
import { useTimers } from './use-timers.ts'

/** The time left of the running pomodoro or timer. */
export function CountdownLine() {
  const timers = useTimers()
  const now = Date.now()
  const countdown = pickActiveCountdown(timers, now)
  // Redraws when the rounded-up clock changes: with 4300 ms left that is in 300 ms, when 5 seconds
  // become 4. A remainder of 0 would ask for a redraw at once, so it becomes 1000.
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
