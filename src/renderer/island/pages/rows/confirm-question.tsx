import { useId } from 'react'
import { Button } from '../../../ui/kit/controls/button.tsx'
import styles from './rows.module.css'

interface ConfirmQuestionProps {
  /** Asks whether to go on, and says what cannot be brought back. */
  question: string
  /** The label of the button that goes on. */
  action: string
  /** While its promise is pending the question stays. If it rejects, the button says so. */
  onConfirm(): unknown
  /** Runs after the answer, whichever it was. */
  onClose(): void
}

/** Asks in place before something is deleted. Escape cancels. */
export function ConfirmQuestion({ question, action, onConfirm, onClose }: ConfirmQuestionProps) {
  const questionId = useId()
  return (
    <div
      className={styles.question}
      role="alertdialog"
      aria-labelledby={questionId}
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return
        event.preventDefault()
        onClose()
      }}
    >
      <p id={questionId}>{question}</p>
      <Button small autoFocus onClick={onClose}>
        Cancel
      </Button>
      <Button
        tone="danger"
        small
        onClick={async () => {
          await onConfirm()
          onClose()
        }}
      >
        {({ error }) => (error ? 'Not done. Try again' : action)}
      </Button>
    </div>
  )
}
