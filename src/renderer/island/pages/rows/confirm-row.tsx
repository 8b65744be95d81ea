import { useId, useRef, useState } from 'react'
import { Button } from '../../../ui/kit/controls/button.tsx'
import { type RowText, SettingsRow } from './row.tsx'
import styles from './rows.module.css'

interface ConfirmRowProps extends RowText {
  /** The label of the button, here and beside the question. */
  action: string
  /** Asks whether to go on, and says what cannot be brought back. */
  question: string
  disabled?: boolean
  /** While its promise is pending the question stays. If it rejects, the button says so. */
  onConfirm(): unknown
}

/** A row whose button asks before it deletes something. */
export function ConfirmRow({ action, question, disabled, onConfirm, ...row }: ConfirmRowProps) {
  const [isAsking, setIsAsking] = useState(false)
  const trigger = useRef<HTMLButtonElement>(null)
  const questionId = useId()

  function close(): void {
    setIsAsking(false)
    trigger.current?.focus({ preventScroll: true })
  }

  return (
    <SettingsRow
      {...row}
      control={
        <Button
          ref={trigger}
          tone="danger"
          small
          disabled={disabled}
          aria-expanded={isAsking}
          onClick={() => setIsAsking(!isAsking)}
        >
          {action}
        </Button>
      }
    >
      {isAsking && (
        <div
          className={styles.question}
          role="alertdialog"
          aria-labelledby={questionId}
          onKeyDown={(event) => {
            if (event.key !== 'Escape') return
            event.preventDefault()
            close()
          }}
        >
          <p id={questionId}>{question}</p>
          <Button small autoFocus onClick={close}>
            Cancel
          </Button>
          <Button
            tone="danger"
            small
            onClick={async () => {
              await onConfirm()
              close()
            }}
          >
            {({ error }) => (error ? 'Not done. Try again' : action)}
          </Button>
        </div>
      )}
    </SettingsRow>
  )
}
