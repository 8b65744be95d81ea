/*
 * Draws one session as a row that unfolds to its summary, its turns, the receipt of its last ask
 * and a delete button. What the row shows is derived from the session on each render. The row
 * itself remembers only whether it is open; the parent owns the pending delete question, which
 * travels in through isConfirming and back through onConfirming. Deleting also goes through the
 * parent, and keyboard focus is moved by hand because the focused button leaves with its row.
 */
import { useRef, useState } from 'react'
import { looksLikeHost } from '../../../shared/icons/favicon.ts'
import { TrashIcon } from '../../../shared/icons/line-icons.tsx'
import { ownLine } from '../../../shared/platform-wording.ts'
import type { WorkSession } from '../../../shared/work-sessions/session.ts'
import { Button, IconButton } from '../../../ui/kit/controls/button.tsx'
import { ReceiptView } from '../../answer/receipt/receipt-view.tsx'
import { AppTile, SiteTile } from '../entries/app-tile.tsx'
import { EntryRow } from '../entries/entry-row.tsx'
import { focusNextEntry } from '../entries/focus-next-entry.ts'
import { ConfirmQuestion } from '../rows/confirm-question.tsx'
import { relTime } from './days.ts'
import styles from './history.module.css'
import {
  sessionAskId,
  sessionIconNames,
  sessionLastAt,
  sessionMemoryCount,
  sessionName,
} from './session-facts.ts'
import { HistoryTurnList } from './turn-list.tsx'

const TILES_MAX = 2

/**
 * Shows the first tiles and counts the rest, while the tooltip names them all.
 */
function SessionApps({ session }: { session: WorkSession }) {
  const names = sessionIconNames(session)
  // Five names give +3. A single name gives -1, which is why the counter is shown only above zero.
  const hidden = names.length - TILES_MAX
  if (names.length === 0) return null
  return (
    <span className={styles.apps} title={names.join(', ')}>
      {names
        .slice(0, TILES_MAX)
        .map((name) =>
          looksLikeHost(name) ? (
            <SiteTile key={name} host={name} size={18} />
          ) : (
            <AppTile key={name} iconKey={name} label={name} size={18} />
          ),
        )}
      {hidden > 0 && <small>+{hidden}</small>}
    </span>
  )
}

/**
 * Leaves out a fact that says nothing: no memories, a single turn, or a time of 0. The number of
 * turns is the stored turnCount, not the length of the turns array.
 */
function SessionFacts({ session }: { session: WorkSession }) {
  const memories = sessionMemoryCount(session)
  const lastAt = sessionLastAt(session)
  return (
    <span className={styles.facts}>
      <SessionApps session={session} />
      {memories > 0 && (
        <span title={`${memories} new ${memories === 1 ? 'memory' : 'memories'}`}>✦ {memories}</span>
      )}
      {session.turnCount > 1 && <span>{session.turnCount} turns</span>}
      {lastAt > 0 && <time>{relTime(lastAt)}</time>}
    </span>
  )
}

/**
 * The receipt is mounted only while the drawer is open, so closing it discards the view and
 * opening it again mounts a new one.
 */
function HistoryReceiptDrawer({ askId }: { askId: string }) {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <div className={styles.receipt}>
      <Button small aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        Receipt of the last ask
      </Button>
      {isOpen && <ReceiptView askId={askId} />}
    </div>
  )
}

interface SessionRowProps {
  session: WorkSession
  /** The row asks whether to delete the session. */
  isConfirming: boolean
  /**
   * Reports the wanted state only; the question appears or goes once the parent passes
   * isConfirming back.
   */
  onConfirming(confirming: boolean): void
  onDelete(): void
}

export function SessionRow({ session, isConfirming, onConfirming, onDelete }: SessionRowProps) {
  const [isOpen, setIsOpen] = useState(false)
  // Serves as the starting point for moving focus on after a deletion, and as the place to return
  // to when the question is closed.
  const trash = useRef<HTMLButtonElement>(null)
  const { summary, turns } = session
  // An empty id means that no ask has a receipt to offer, and the drawer is then left out.
  const askId = sessionAskId(session)
  return (
    <EntryRow
      title={sessionName(session)}
      facts={<SessionFacts session={session} />}
      isOpen={isOpen}
      onToggle={() => {
        setIsOpen(!isOpen)
        // Folding or unfolding withdraws a pending question, so a closed row does not keep one
        // waiting for its next opening.
        onConfirming(false)
      }}
    >
      {summary && <p className={styles.summary}>{summary}</p>}
      {!summary && turns.length === 0 && <p className={styles.summary}>Nothing recorded for this session.</p>}
      {turns.length > 0 && <HistoryTurnList turns={turns} />}
      <div className={styles.foot}>
        {askId && <HistoryReceiptDrawer askId={askId} />}
        <IconButton
          ref={trash}
          small
          label="Delete this session"
          aria-expanded={isConfirming}
          className={styles.trash}
          onClick={() => onConfirming(!isConfirming)}
        >
          <TrashIcon />
        </IconButton>
      </div>
      {isConfirming && (
        <ConfirmQuestion
          question={ownLine('Delete this session from this Mac?')}
          action="Delete"
          onConfirm={() => {
            // Focus has to move before the deletion, while the trash button is still in the page
            // and the ref still points to it.
            focusNextEntry(trash.current)
            onDelete()
          }}
          onClose={() => {
            onConfirming(false)
            // The button that opened the question gets the focus back; without preventScroll the
            // browser could scroll the list to it.
            trash.current?.focus({ preventScroll: true })
          }}
        />
      )}
    </EntryRow>
  )
}
