/*
 * Shows in one line how the last task went, with a check or an alert icon, in two forms. The
 * receipt unfolds in place and keeps only whether it is open; the ended background task keeps
 * nothing and leaves the opening to its caller. Both set `data-ok` from the same value that picks
 * the icon.
 */
import { useState } from 'react'
import type { TaskReceipt } from '../../../shared/island/records.ts'
import { taskStanding } from '../../../shared/tasks/standing.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { CheckIcon, CircleAlertIcon } from '../../shared/icons/line-icons.tsx'
import { Button } from '../../ui/kit/controls/button.tsx'
import { ReceiptView } from '../answer/receipt/receipt-view.tsx'
import text from '../controls/text.module.css'
import { backgroundTaskLabel } from '../tasks/model/status.ts'
import { backgroundTaskHeadline } from '../tasks/model/titles.ts'
import styles from './chips.module.css'

/** Says what the last ask did, and lists its steps when pressed. It goes with the next ask. */
export function TaskReceiptChip({ askId, text: line, ok }: TaskReceipt) {
  // `ReceiptView` is mounted only while this is true, so closing the receipt discards the view's
  // own state.
  const [isOpen, setIsOpen] = useState(false)
  return (
    <div className={styles.receipt} data-ok={ok}>
      <Button className={styles.pill} title={line} aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        {ok ? <CheckIcon /> : <CircleAlertIcon />}
        <span className={styles.lead}>Last task</span>
        <span className={text.oneLine}>{line}</span>
      </Button>
      {isOpen && <ReceiptView askId={askId} />}
    </div>
  )
}

/** Takes the place of the receipt once the background task of that ask no longer runs. */
export function EndedTaskChip({ task, onOpen }: { task: BackgroundTask; onOpen(): void }) {
  const [label, headline] = [backgroundTaskLabel(task), backgroundTaskHeadline(task)]
  // Whatever is not listed here gets the alert icon, so a new standing counts as a failure until
  // it is added.
  const isWell = ['unapplied', 'applied', 'done'].includes(taskStanding(task))
  return (
    <div className={styles.receipt} data-ok={isWell}>
      <Button className={styles.pill} title={`${label}: ${headline}`} onClick={onOpen}>
        {isWell ? <CheckIcon /> : <CircleAlertIcon />}
        <span className={styles.lead}>{label}</span>
        <span className={text.oneLine}>{headline}</span>
      </Button>
    </div>
  )
}
