import { useState } from 'react'
import type { TaskReceipt } from '../../../shared/island/records.ts'
import { CheckIcon, CircleAlertIcon } from '../../shared/icons/line-icons.tsx'
import { Button } from '../../ui/kit/controls/button.tsx'
import { ReceiptView } from '../answer/receipt/receipt-view.tsx'
import text from '../controls/text.module.css'
import styles from './chips.module.css'

/** Says what the last ask did, and lists its steps when pressed. It goes with the next ask. */
export function TaskReceiptChip({ askId, text: line, ok }: TaskReceipt) {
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
