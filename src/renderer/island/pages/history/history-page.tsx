/*
 * Shows past sessions in days that fold, and deletes one or all of them. Sessions come from
 * `useSessions`, or from samples during the tour, and pass through `historyDays` to `Day` and
 * `SessionRow`. Answers travel back up as callbacks, and the page alone changes the store.
 */
import { useId, useMemo, useRef, useState } from 'react'
import { countOf } from '../../../../shared/util/words.ts'
import { trackTyped } from '../../../shared/analytics/track.ts'
import { ownLine } from '../../../shared/platform-wording.ts'
import { BareButton, Button } from '../../../ui/kit/controls/button.tsx'
import type { HistoryPageProps } from '../../panel/dashboard-pages.tsx'
import { EmptyState } from '../entries/empty-state.tsx'
import { ConfirmQuestion } from '../rows/confirm-question.tsx'
import { ChevronRightIcon } from '../rows/icons.tsx'
import { tourDemoHistory } from '../tour-samples/history.ts'
import { useTourDemo } from '../tour-samples/tour-demo.ts'
import { type HistoryDay, historyDays } from './days.ts'
import styles from './history.module.css'
import { sessionName } from './session-facts.ts'
import { SessionRow } from './session-row.tsx'
import { useSessions } from './use-sessions.ts'

/**
 * A closed day previews this many session names. An open one shows its rows instead.
 */
const FIRST_ASKS_SHOWN = 3

interface DayProps {
  day: HistoryDay
  /**
   * Read only when the day mounts, so later changes neither open nor close it.
   */
  startsOpen: boolean
  /** The session that waits for the answer whether to delete it. */
  confirmingId: string
  /**
   * Gets an empty string when a row withdraws its question.
   */
  onConfirming(id: string): void
  onDelete(id: string): void
}

function Day({ day, startsOpen, confirmingId, onConfirming, onDelete }: DayProps) {
  const [isOpen, setIsOpen] = useState(startsOpen)
  // Names the section by its label alone, without the preview and the count that share the button.
  const id = useId()
  const { label, sessions } = day
  return (
    <section aria-labelledby={id}>
      <h2>
        <BareButton className={styles.day} aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
          <ChevronRightIcon />
          <span id={id}>{label}</span>
          <span className={styles.firstAsks}>
            {!isOpen && sessions.slice(0, FIRST_ASKS_SHOWN).map(sessionName).join(' · ')}
          </span>
          <span>{countOf(sessions.length, 'session')}</span>
        </BareButton>
      </h2>
      {isOpen && (
        <ul className={styles.sessions}>
          {sessions.map((session) => (
            <SessionRow
              key={session.id}
              session={session}
              isConfirming={session.id === confirmingId}
              onConfirming={(confirming) => onConfirming(confirming ? session.id : '')}
              onDelete={() => onDelete(session.id)}
            />
          ))}
        </ul>
      )}
    </section>
  )
}

/**
 * Nothing is deleted until the question is confirmed, and a second click on the trigger takes the
 * question away again.
 */
function ClearHistory({ onClear }: { onClear(): void }) {
  const [isAsking, setIsAsking] = useState(false)
  const trigger = useRef<HTMLButtonElement>(null)
  return (
    <div className={styles.clear}>
      <Button
        ref={trigger}
        small
        tone="plain"
        aria-expanded={isAsking}
        onClick={() => setIsAsking(!isAsking)}
      >
        Clear history
      </Button>
      {isAsking && (
        <ConfirmQuestion
          question={ownLine('Delete the whole history from this Mac? You cannot bring it back.')}
          action="Delete all"
          onConfirm={onClear}
          onClose={() => {
            setIsAsking(false)
            // The focused button vanishes with the question, so the focus returns to the trigger
            // and keyboard users keep their place. The trigger may be gone too once the history is
            // empty, hence the optional call.
            trigger.current?.focus({ preventScroll: true })
          }}
        />
      )}
    </div>
  )
}

/** The user's past asks by day. */
export function HistoryPage({ onHistoryCleared }: HistoryPageProps) {
  const { sessions: own, remove, clear } = useSessions()
  const isTour = useTourDemo()
  // Without the memo each render would build new samples with new times.
  const sessions = useMemo(() => (isTour ? tourDemoHistory(Date.now()) : own), [isTour, own])
  // Held here and not in the rows, so that a question in one row closes the one in another, across
  // days as well.
  const [confirmingId, setConfirmingId] = useState('')

  // A missing list is not an empty one: drawing nothing avoids a claim that there is no history.
  // Both early returns stand after the hooks, which have to run in every render.
  if (!sessions) return null
  if (sessions.length === 0)
    return (
      <EmptyState
        title="No history yet"
        about="What you ask Jarn stands here afterwards, with the apps and pages it used and what it checked."
      />
    )
  return (
    <div className={styles.page}>
      {historyDays(sessions).map((day, at) => (
        <Day
          key={day.label}
          day={day}
          startsOpen={at === 0}
          confirmingId={confirmingId}
          onConfirming={setConfirmingId}
          onDelete={remove}
        />
      ))}
      <ClearHistory
        onClear={() => {
          // The sessions are cleared first, then the owner of the page is told.
          clear()
          onHistoryCleared()
          trackTyped('history_cleared')
        }}
      />
    </div>
  )
}
