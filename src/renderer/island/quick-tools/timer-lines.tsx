/*
 * Shows a line for timers that have ended and a line for the running countdown. Both draw from one
 * snapshot, read once in the parent, so they cannot disagree about a timer. Closing the ended line
 * hides it at once and cancels those timers in the background. The countdown line redraws itself
 * as the seconds pass and ignores the later clicks of a double click.
 */
import { useState } from 'react'
import type { TimerEntry } from '../../../shared/daily/timers/entry.ts'
import type { TimerSnapshot } from '../../../shared/daily/timers/quick.ts'
import { XIcon } from '../../shared/icons/glyphs.tsx'
import { Button, IconButton } from '../../ui/kit/controls/button.tsx'
import { isFurtherClick } from '../../ui/kit/controls/rest-of-press.ts'
import text from '../controls/text.module.css'
import { useRedrawAt } from '../tasks/use-redraw-at.ts'
import { formatRemainingClock, pickActiveCountdown, timerLabel } from './countdown.ts'
import styles from './quick-tools.module.css'
import { useTimers } from './use-timers.ts'

/** With the day, unless it is today. */
function endOf({ dueAt }: TimerEntry): string {
  const due = new Date(dueAt)
  // Compares the calendar day in local time, so a timer that ended shortly before midnight gets
  // its day a few minutes later.
  const isToday = due.toDateString() === new Date().toDateString()
  const day = isToday ? {} : ({ weekday: 'short', month: 'short', day: 'numeric' } as const)
  return due.toLocaleString('en-US', { ...day, hour: 'numeric', minute: '2-digit' })
}

/** Names the timers that have ended, the latest first. Of several, each has its own time. */
function EndedTimers({ timers }: { timers: TimerEntry[] }) {
  // Ids hidden here before the snapshot has dropped them. A timer that ends later has another id
  // and still appears.
  const [closedIds, setClosedIds] = useState<string[]>([])
  const shown = timers.filter(({ id }) => !closedIds.includes(id))
  // Nothing is sorted here: the order is that of the snapshot. When all are closed, latest is
  // undefined and the line goes.
  const [latest, ...others] = shown
  if (!latest) return null
  const names = shown.map(timerLabel).join(', ')
  // Used when several have ended, as one shared time would not fit them all. A single timer shows
  // its name and its time apart.
  const each = shown.map((timer) => `${timerLabel(timer)} ${endOf(timer)}`)

  function close(): void {
    // Takes the ids as they are at the click, so the loop cancels just what the user saw.
    const ids = shown.map(({ id }) => id)
    // Hides before the calls answer. The updater form builds on the newest list, so calls that
    // fail one after another do not undo each other's change.
    setClosedIds((others) => [...others, ...ids])
    // Each timer is cancelled on its own. If one of three fails, only that one comes back into the
    // line.
    for (const id of ids)
      window.jarn
        .cancelTimer({ id })
        .catch(() => setClosedIds((others) => others.filter((other) => other !== id)))
  }
  return (
    <div className={styles.live}>
      <span className={text.oneLine} title={each.join('\n')}>
        {others.length > 0 ? `Ended: ${each.join(', ')}` : names}
      </span>
      {others.length === 0 && <span className={styles.clock}>Ended {endOf(latest)}</span>}
      <IconButton label={`Close ${names}`} onClick={close}>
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
      <EndedTimers timers={timers.ended} />
      <CountdownLine timers={timers} />
    </>
  )
}

function CountdownLine({ timers }: { timers: TimerSnapshot }) {
  const now = Date.now()
  const countdown = pickActiveCountdown(timers, now)
  // With 4300 ms left the next redraw is in 300 ms, when the rounded-up clock steps from 5 to 4.
  // On a whole second the remainder is 0, so a full second is used. Without a countdown, null is
  // passed and not a time.
  useRedrawAt(countdown && now + (countdown.remainingMs % 1000 || 1000))
  if (!countdown) return null

  const { kind, label, remainingMs, timer } = countdown
  const steer = (action: 'skip' | 'stop') => window.jarnDaily.pomodoro(action).catch(() => {})
  // A pomodoro is stopped through its own call, not by cancelling the timer it holds.
  const stop = () =>
    kind === 'pomodoro' ? steer('stop') : window.jarn.cancelTimer({ id: timer.id }).catch(() => {})
  // After the first click of a double click, the next timer or phase is in this place.
  return (
    <div className={styles.live}>
      <span className={text.oneLine} title={label}>
        {label}
      </span>
      <span role="timer" aria-label={`${label}, time left`} className={styles.clock}>
        {formatRemainingClock(remainingMs)}
      </span>
      {kind === 'pomodoro' && (
        <Button small onClick={(event) => isFurtherClick(event) || steer('skip')}>
          Skip
        </Button>
      )}
      <IconButton label={`Stop ${label}`} onClick={(event) => isFurtherClick(event) || stop()}>
        <XIcon />
      </IconButton>
    </div>
  )
}
