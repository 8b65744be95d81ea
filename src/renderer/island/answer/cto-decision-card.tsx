/*
 * Shows one note of advice with an optional question and an optional ask, and hides it once
 * dismissed. Dismissing writes the time to session storage, and a card that mounts later reads it
 * there to decide whether to stay hidden.
 */
import { useState } from 'react'
import type { CtoNote } from '../../../shared/island/records.ts'
import { XIcon } from '../../shared/icons/glyphs.tsx'
import { Button, IconButton } from '../../ui/kit/controls/button.tsx'
import text from '../controls/text.module.css'
import styles from './answer.module.css'

const CTO_DISMISS_STORAGE_KEY = 'jarn_cto_note_dismissed_at'
const CTO_DISMISS_COOLDOWN_MS = 15 * 60_000

/** Whether the user dismissed a note a short while ago. */
function isCtoCooldownActive(): boolean {
  // With nothing stored the difference is NaN, which fails both comparisons below, so the note is
  // shown.
  const sinceMs = Date.now() - Number(sessionStorage.getItem(CTO_DISMISS_STORAGE_KEY) ?? Number.NaN)
  // A stored time that lies in the future, as after the clock was set back, does not hide the
  // note. Dismissed at 1,000,000, notes stay hidden at 1,899,999 and may show from 1,900,000.
  return sinceMs >= 0 && sinceMs < CTO_DISMISS_COOLDOWN_MS
}

interface CtoDecisionCardProps {
  note: CtoNote
  onAsk(ask: string, own: string): void
}

/** One piece of engineering advice under an answer. Once dismissed, no other is shown for a while. */
export function CtoDecisionCard({ note, onAsk }: CtoDecisionCardProps) {
  const { badge, insight, question, tryAsk, tryLabel } = note
  // Passed as a function, so storage is read once per mount. A hidden card does not return by
  // itself when the time is up.
  const [isHidden, setIsHidden] = useState(isCtoCooldownActive)
  if (isHidden) return null

  function dismiss(): void {
    sessionStorage.setItem(CTO_DISMISS_STORAGE_KEY, String(Date.now()))
    setIsHidden(true)
  }

  return (
    <aside className={styles.advice} aria-label={badge}>
      <header>
        <span className={text.tag}>{badge}</span>
        <IconButton small label="Dismiss note" title="Dismiss" onClick={dismiss}>
          <XIcon />
        </IconButton>
      </header>
      <p>{insight}</p>
      {question && <p className={text.note}>{question}</p>}
      {tryAsk && tryLabel && (
        <Button small onClick={() => onAsk(tryAsk, tryLabel)}>
          {tryLabel}
        </Button>
      )}
    </aside>
  )
}
