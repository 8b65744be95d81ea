/*
 * Draws the missed outcomes as an open, collapsible list with a button on each row and, from two
 * rows on, one for all. Both buttons go through dismissOutcomes, which sends the ids to the main
 * process. Nothing here keeps state: a row disappears only when the parent passes a list without
 * it.
 */
import { taskDisplayTitle } from '../../../shared/asks/display-title.ts'
import type { OperationOutcome, OperationStatus } from '../../../shared/daily/operations.ts'
import { countOf } from '../../../shared/util/words.ts'
import { XIcon } from '../../shared/icons/glyphs.tsx'
import { Button, IconButton } from '../../ui/kit/controls/button.tsx'
import text from '../controls/text.module.css'
import styles from './away.module.css'

const HEADING = 'While you were away'

/**
 * The Record type makes the compiler demand a word for every status, so a new status cannot show
 * up as an empty label.
 */
const STATUS_WORDS: Record<OperationStatus, string> = {
  running: 'Running',
  waiting: 'Waiting',
  waiting_for_input: 'Needs you',
  completed: 'Done',
  failed: 'Failed',
  canceled: 'Canceled',
}

/** The rows go once the main process sends its new snapshot. */
export function dismissOutcomes(outcomes: OperationOutcome[]): void {
  const ids = outcomes.map(({ id }) => id)
  // A failed call is dropped without a message. The row then stays, and its button can be pressed
  // again.
  window.jarnIsland.deliverOutcomes(ids, 'dismissed').catch(() => {})
}

/**
 * The kind is tested first, so a notification reads 'Missed' whatever its status. A completed task
 * tagged 'Needs review' reads 'Ended', because 'Done' would suggest that nothing is left to do.
 */
function wordsOf({ kind, status, actionTag }: OperationOutcome): string {
  if (kind === 'notification') return 'Missed'
  return status === 'completed' && actionTag === 'Needs review' ? 'Ended' : STATUS_WORDS[status]
}

function AwayRow({ outcome }: { outcome: OperationOutcome }) {
  const { kind, label, status, actionTag, why } = outcome
  const title = taskDisplayTitle(outcome.title)
  // A label equal to the title is shown once instead of as "Mail: Mail".
  const name = label && label !== title ? `${label}: ${title}` : title
  // The line begins with the label or the title, which the row already shows.
  const lead = `${label ?? outcome.title}: `
  // With the label "Mail", the text "Mail: 3 sent" is cut to "3 sent", while a text with another
  // beginning stays whole. Without a label the prefix is built from the raw title, not from the
  // display title shown in the row.
  const preview = outcome.text.startsWith(lead) ? outcome.text.slice(lead.length) : outcome.text
  return (
    <li className={styles.row} data-kind={kind} data-status={status}>
      <span className={styles.dot} />
      <strong className={text.oneLine} title={name}>
        {name}
      </strong>
      <small>{wordsOf(outcome)}</small>
      <IconButton small label="Dismiss" onClick={() => dismissOutcomes([outcome])}>
        <XIcon />
      </IconButton>
      <p className={styles.preview} title={preview}>
        {preview}
      </p>
      {(actionTag || why) && (
        <p className={styles.reason}>
          {actionTag && <span className={text.tag}>{actionTag}</span>}
          {why}
        </p>
      )}
    </li>
  )
}

/** Results and notices that the user was not told of in time. They stay until they are dismissed. */
export function AwayList({ outcomes }: { outcomes: OperationOutcome[] }) {
  // Without this an empty island would still show the heading with a count of zero.
  if (outcomes.length === 0) return null
  return (
    <section className={styles.away} aria-label={HEADING}>
      <details open>
        <summary>
          {HEADING} <small>{countOf(outcomes.length, 'update')}</small>
        </summary>
        <ul>
          {outcomes.map((outcome) => (
            <AwayRow key={outcome.id} outcome={outcome} />
          ))}
        </ul>
      </details>
      {outcomes.length > 1 && (
        <Button small tone="plain" className={styles.clear} onClick={() => dismissOutcomes(outcomes)}>
          Clear all
        </Button>
      )}
    </section>
  )
}
