import { useRef, useState } from 'react'
import { Button } from '../../../ui/kit/controls/button.tsx'
import { ConfirmQuestion } from './confirm-question.tsx'
import { type RowText, SettingsRow } from './row.tsx'

interface ConfirmRowProps extends RowText {
  /** The label of the button, here and beside the question. */
  action: string
  question: string
  disabled?: boolean
  /** If its promise rejects, the button says so. */
  onConfirm(): unknown
}

/** A row whose button asks before it deletes something. */
export function ConfirmRow({ action, question, disabled, onConfirm, ...row }: ConfirmRowProps) {
  const [isAsking, setIsAsking] = useState(false)
  const trigger = useRef<HTMLButtonElement>(null)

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
        <ConfirmQuestion question={question} action={action} onConfirm={onConfirm} onClose={close} />
      )}
    </SettingsRow>
  )
}
