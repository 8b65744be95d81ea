import { useEffect, useRef } from 'react'
import { prepareForTyped } from '../../shared/bridge/prepare-input.ts'
import { classNames } from '../../shared/class-names.ts'
import { PlusIcon } from '../../shared/icons/glyphs.tsx'
import { IconButton } from '../../ui/kit/controls/button.tsx'
import { BareInput } from '../../ui/kit/forms/input.tsx'
import { isSendKey, takeKeyboard } from '../controls/keyboard.ts'
import { pttTeachLine, usePttHealth, useWinTriggerLabel } from '../permission/ptt-health.tsx'
import { PillTalkButton } from '../voice/talk-button.tsx'
import styles from './panel.module.css'

export interface AskFieldProps {
  draft: string
  /** The highlighted stop of the product tour. */
  tour?: string | null
  autoFocus?: boolean
  setDraft(draft: string): void
  submit(): void
  onAttach(): void
}

export function AskField({
  draft,
  setDraft,
  submit,
  onAttach,
  tour = null,
  autoFocus = false,
}: AskFieldProps) {
  const input = useRef<HTMLInputElement>(null)
  const health = usePttHealth()
  const keys = useWinTriggerLabel(health)
  useEffect(() => {
    if (autoFocus) input.current?.focus({ preventScroll: true })
  }, [autoFocus])

  return (
    <div className={classNames(styles.ask, tour === 'input' && 'notch-tour-hot')} data-tour="input">
      <BareInput
        ref={input}
        value={draft}
        placeholder="Ask Jarn…"
        aria-label="Ask Jarn"
        autoComplete="off"
        spellCheck={false}
        onPointerDown={takeKeyboard}
        onValueChange={(typed) => {
          setDraft(typed)
          prepareForTyped(typed)
        }}
        onKeyDown={(event) => {
          if (!isSendKey(event)) return
          event.preventDefault()
          submit()
        }}
      />
      <PillTalkButton listening={false} title={pttTeachLine(health, keys)} />
      <IconButton
        small
        label="Attach files"
        className={classNames(tour === 'attach' && 'notch-tour-hot')}
        data-tour="attach"
        onClick={onAttach}
      >
        <PlusIcon />
      </IconButton>
    </div>
  )
}
