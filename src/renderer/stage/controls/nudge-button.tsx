/*
 * Shows a button only after a delay, inside an area that claims the mouse while the pointer is
 * over it.
 */
import { useEffect, useState } from 'react'
import { Interactive } from './interactive.tsx'
import styles from './nudge-button.module.css'
import { StageButton } from './stage-button.tsx'

interface NudgeButtonProps {
  /** In milliseconds. */
  after?: number
  label: string
  strong?: boolean
  onClick(): void
}

/** Offers another way on to a user who waits. */
export function NudgeButton({ after = 8000, label, strong = false, onClick }: NudgeButtonProps) {
  const [isShown, setIsShown] = useState(false)
  useEffect(() => {
    // A new delay hides the button again and starts the wait from zero; the cleanup drops the old
    // timer.
    setIsShown(false)
    // The third argument is handed to the callback, so this calls `setIsShown(true)`.
    const timer = setTimeout(setIsShown, after, true)
    return () => clearTimeout(timer)
  }, [after])
  if (!isShown) return null
  return (
    <Interactive className={styles.nudge}>
      <StageButton tone={strong ? 'ink' : 'quiet'} onClick={() => onClick()}>
        {label}
      </StageButton>
    </Interactive>
  )
}
