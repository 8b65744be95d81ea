/*
 * Offers the timer presets and the controls of the focus session. Each press sends a request over
 * the bridge; a successful start calls onStarted so that the parent can close the drawer, and a
 * failure leaves it open with a notice. Which focus buttons appear depends on the snapshot from
 * useTimers, not on the answer to a press.
 */
import { useState } from 'react'
import { QUICK_TIMER_PRESETS } from '../../../shared/daily/timers/quick.ts'
import { Button } from '../../ui/kit/controls/button.tsx'
import text from '../controls/text.module.css'
import { pomodoroPhaseLabel } from './countdown.ts'
import styles from './quick-tools.module.css'
import { useTimers } from './use-timers.ts'

/** Starts a timer or a focus session. Its countdown then stands at the top of the panel. */
export function TimerDrawer({ onStarted }: { onStarted(): void }) {
  const { pomodoro } = useTimers()
  const [notice, setNotice] = useState('')

  async function startTimer(id: string): Promise<void> {
    setNotice('')
    const failure = 'Could not start timer.'
    // A rejected call takes the shape of a refused one, so both end in the same branch below. An
    // empty error text also gives way to the general message.
    const answer = await window.jarnDaily.quickTimer(id).catch(() => ({ ok: false, error: failure }) as const)
    if (answer.ok) onStarted()
    else setNotice(answer.error || failure)
  }

  // Only a start calls onStarted. After skip or stop the drawer stays open for the next choice.
  async function steerFocus(action: 'start' | 'skip' | 'stop'): Promise<void> {
    setNotice('')
    try {
      // A rejection jumps to the catch, so onStarted is not called for a session that failed to
      // start.
      await window.jarnDaily.pomodoro(action)
      if (action === 'start') onStarted()
    } catch {
      setNotice('Could not update focus timer.')
    }
  }

  // In a running break the first button reads "Skip break". With no session and times of 25 and 5,
  // the start button reads "25/5 Focus".
  return (
    <div className={styles.drawer}>
      <fieldset className={styles.choices}>
        <legend>Timer</legend>
        {QUICK_TIMER_PRESETS.map(({ id, label }) => (
          <Button key={id} small onClick={() => startTimer(id)}>
            {label}
          </Button>
        ))}
      </fieldset>
      <fieldset className={styles.choices}>
        <legend>Focus</legend>
        {pomodoro.active ? (
          <>
            <Button small onClick={() => steerFocus('skip')}>
              Skip {pomodoroPhaseLabel(pomodoro).toLowerCase()}
            </Button>
            <Button small onClick={() => steerFocus('stop')}>
              Stop
            </Button>
          </>
        ) : (
          <Button small onClick={() => steerFocus('start')}>
            {pomodoroPhaseLabel(pomodoro)}
          </Button>
        )}
      </fieldset>
      <p role="status" className={text.note} data-tone="danger">
        {notice}
      </p>
    </div>
  )
}
