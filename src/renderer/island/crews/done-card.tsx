/*
 * Draws the card of an ended crew: its outcome, its notes, and buttons to check, apply, undo or
 * dismiss. All buttons share one `act`, so they are disabled together while a control is under
 * way. The reply to a review also carries the diff, which is caught on its way to the row control
 * and opens below the buttons.
 */
import { useCallback, useState } from 'react'
import { Button } from '../../ui/kit/controls/button.tsx'
import text from '../controls/text.module.css'
import { TaskDiff } from '../results/task-diff.tsx'
import type { CrewDoneCardModel } from './crew-model.ts'
import styles from './crews.module.css'
import { CrewHead } from './parts.tsx'
import { type CrewControl, useRowControl } from './row-control.ts'

/** What an ended crew left, with the buttons for its changes of the project. */
export function CrewDoneCard({ card, control }: { card: CrewDoneCardModel; control: CrewControl }) {
  // Undefined means that the diff is closed. Hiding it drops the text, so the next "Check changes"
  // asks for it anew.
  const [diff, setDiff] = useState<string>()
  // Must keep its identity between renders: `useRowControl` makes a new row control for a new
  // function, and the lock of a control under way would be lost with the old one.
  const controlAndShow = useCallback<CrewControl>(
    async (crewId, action, input) => {
      const reply = await control(crewId, action, input)
      // `act` tells only whether a control went through, so the diff has to be taken from the
      // reply at this point. A refused review leaves the card as it was.
      if (action === 'review' && reply.ok) setDiff(reply.diff)
      return reply
    },
    [control],
  )
  const { busy, refusal, act } = useRowControl(controlAndShow)
  const { id, title, goal, tone, outcome, changesLine, changesNote, notes } = card
  const isOpen = diff !== undefined
  // Apply and Undo are shown whenever there are changes and are disabled when they do not apply,
  // so the row of buttons keeps its shape. "Hide changes" only closes the diff and sends nothing.
  return (
    <section className={styles.crew} aria-label={title}>
      <CrewHead title={title} goal={goal} tone={tone} />
      {outcome && <p className={styles.outcome}>{outcome}</p>}
      {[changesLine, changesNote, ...notes].filter(Boolean).map((line) => (
        <p key={line} className={text.note}>
          {line}
        </p>
      ))}
      <div className={styles.buttons}>
        {card.hasChanges && (
          <>
            <Button
              small
              aria-expanded={isOpen}
              disabled={busy}
              onClick={() => (isOpen ? setDiff(undefined) : void act(id, 'review'))}
            >
              {isOpen ? 'Hide changes' : 'Check changes'}
            </Button>
            <Button
              small
              tone={card.canApply ? 'ink' : 'quiet'}
              title="Put these changes in your project"
              disabled={busy || !card.canApply}
              onClick={() => void act(id, 'apply')}
            >
              Apply
            </Button>
            <Button
              small
              title="Take the applied changes out of your project again"
              disabled={busy || !card.canUndo}
              onClick={() => void act(id, 'undo')}
            >
              Undo
            </Button>
          </>
        )}
        <Button
          small
          tone="plain"
          title="Remove this card"
          disabled={busy}
          onClick={() => void act(id, 'dismiss')}
        >
          Dismiss
        </Button>
      </div>
      <p role="status" className={text.note} data-tone="danger">
        {refusal}
      </p>
      {isOpen && <TaskDiff text={diff} />}
    </section>
  )
}
