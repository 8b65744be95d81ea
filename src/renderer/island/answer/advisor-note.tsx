/*
 * Shows a badge, an insight and, if given, a question and a button that submits the suggested ask.
 * Dismissing stores the time in sessionStorage, where isQuiet finds it when a later note mounts,
 * so the quiet spell holds across notes.
 */
import { useState } from 'react'
import type { CtoNote } from '../../../shared/island/records.ts'
import { XIcon } from '../../shared/icons/glyphs.tsx'
import { Button, IconButton } from '../../ui/kit/controls/button.tsx'
import text from '../controls/text.module.css'
import styles from './answer.module.css'

const DISMISSED_AT_KEY = 'jarn_cto_note_dismissed_at'
const QUIET_AFTER_DISMISS_MS = 15 * 60_000

/** Whether the user dismissed a note a short while ago. */
function isQuiet(): boolean {
  // A missing key becomes NaN, which fails both comparisons, so the note is shown. A stored time
  // that lies in the future does not hide it either.
  const sinceMs = Date.now() - Number(sessionStorage.getItem(DISMISSED_AT_KEY) ?? Number.NaN)
  return sinceMs >= 0 && sinceMs < QUIET_AFTER_DISMISS_MS
}

interface AdvisorNoteProps {
  note: CtoNote
  onAsk(ask: string): void
}

/** One piece of engineering advice under an answer. Once dismissed, no other is shown for a while. */
export function AdvisorNote({ note, onAsk }: AdvisorNoteProps) {
  const { badge, insight, question, tryAsk, tryLabel } = note
  // isQuiet is passed uncalled, so React runs it for the first render and not again on updates.
  const [isHidden, setIsHidden] = useState(isQuiet)
  if (isHidden) return null

  function dismiss(): void {
    sessionStorage.setItem(DISMISSED_AT_KEY, String(Date.now()))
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
        <Button small onClick={() => onAsk(tryAsk)}>
          {tryLabel}
        </Button>
      )}
    </aside>
  )
}
