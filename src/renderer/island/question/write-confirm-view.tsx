/*
 * Shows one write that a connector wants to make and sends the user's yes or no through
 * `mailboxAnswer`. `send` is the single way out: the two buttons and the card's close control all
 * call it. A delivered answer leaves the view locked, while a refused or failed one unlocks it and
 * puts a note in the footer. `WriteFields` reports when a field is being edited, which blocks Yes
 * but not No.
 */
import { useRef, useState } from 'react'
import type { ConnectorWriteCard } from '../../../shared/island/records.ts'
import { EXPRESSION } from '../../shared/character/messages.ts'
import { Button } from '../../ui/kit/controls/button.tsx'
import { JarnGlyph } from '../character/slot.tsx'
import { Card } from '../controls/card.tsx'
import text from '../controls/text.module.css'
import { QUESTION_FOOTER_ALLOWANCE } from '../shell/sizes.ts'
import { OUTSIDE_CONTENT_WARNING } from './outside-content.ts'
import styles from './question.module.css'
import { COULD_NOT_SEND } from './use-question-reply.ts'
import { WriteFields } from './write-fields.tsx'

type Answer = 'yes' | 'no'

/**
 * `none` is the face before an answer is given and again after one that was not delivered.
 */
const FACES = { none: EXPRESSION.asking, yes: EXPRESSION.happy, no: EXPRESSION.neutral }

interface WriteConfirmViewProps {
  /** `scope` says how far a yes reaches. */
  card: ConnectorWriteCard & { scope?: 'once' | 'task' }
  onSize(height: number): void
}

/** Key it by the card's id: its state belongs to one card. */
export function WriteConfirmView({ card, onSize }: WriteConfirmViewProps) {
  const [sent, setSent] = useState<Answer>()
  const [note, setNote] = useState('')
  const [editing, setEditing] = useState(false)
  // A second click can come before `sent` has been rendered and the buttons are disabled, so the
  // lock that `send` checks is a ref.
  const sending = useRef(false)

  async function send(answer: Answer): Promise<void> {
    if (sending.current) return
    sending.current = true
    setSent(answer)
    console.log(`[jarn-connectors] write card ${answer} tapped`)
    // The answer goes to the card's `taskId`, not its `id`. A rejected call becomes `undefined`
    // and is handled like an answer that was not delivered.
    const result = await window.jarnIsland
      .mailboxAnswer(card.taskId, answer === 'yes' ? 'Yes' : 'No')
      .catch(() => undefined)
    // `sending` stays true here on purpose: closing the card after a delivered yes must not send a
    // no as well.
    if (result?.delivered) return
    sending.current = false
    setSent(undefined)
    // An empty `detail` also falls back to the general note, so that a failure does not go
    // unexplained.
    setNote(result?.detail || COULD_NOT_SEND)
  }

  // In the footer, so that a long card cannot scroll a warning out of sight.
  const footer = (
    <>
      {[
        { line: card.edited && 'Changed. Check it, then say yes or no.' },
        {
          line: card.untrusted && OUTSIDE_CONTENT_WARNING,
          tone: 'warn',
        },
        { line: note, tone: 'danger' },
      ].map(
        ({ line, tone }) =>
          line && (
            <p key={line} role="status" className={`${text.note} ${styles.inset}`} data-tone={tone}>
              {line}
            </p>
          ),
      )}
      <div className={styles.verdict}>
        <Button
          tone="ink"
          disabled={sent !== undefined || editing}
          aria-pressed={sent === 'yes'}
          onClick={() => void send('yes')}
        >
          Yes
        </Button>
        <Button disabled={sent !== undefined} aria-pressed={sent === 'no'} onClick={() => void send('no')}>
          No
        </Button>
      </div>
      <p className={styles.hints}>
        <span>{card.scope === 'task' ? 'Covers such changes in this task' : 'Covers this one change'}</span>
        <span>Say yes or no, or tap</span>
      </p>
    </>
  )

  // Closing the card counts as a no. While an answer is on its way, `locked` swaps an open editor
  // for plain text and disables the edit buttons.
  return (
    <Card
      variant="sheet"
      title={`${card.service}: ${card.action}`}
      glyph={<JarnGlyph expression={FACES[sent ?? 'none']} reaction={sent === 'yes' ? 'hop' : undefined} />}
      footer={footer}
      footerAllowance={QUESTION_FOOTER_ALLOWANCE}
      onClose={() => void send('no')}
      onSize={onSize}
    >
      <p className={styles.question} data-question>
        {card.summary}
      </p>
      <WriteFields card={card} locked={sent !== undefined} onEditing={setEditing} />
    </Card>
  )
}
