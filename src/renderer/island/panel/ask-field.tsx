/*
 * Renders the field for an ask, with one button for dictation and one for files. The draft and the
 * dictation come in as props from the caller's hook, so the words outlive this component when it
 * unmounts. Typing, the send key and the buttons call back into that hook, and the dictation's
 * state decides in turn what the talk button shows and does.
 */
import { type ClipboardEventHandler, useEffect, useEffectEvent, useRef } from 'react'
import { prepareForTyped } from '../../shared/bridge/prepare-input.ts'
import { classNames } from '../../shared/class-names.ts'
import { PlusIcon } from '../../shared/icons/glyphs.tsx'
import { ArrowUpIcon, MicIcon } from '../../shared/icons/line-icons.tsx'
import { IconButton } from '../../ui/kit/controls/button.tsx'
import { isFurtherClick } from '../../ui/kit/controls/rest-of-press.ts'
import { BareInput } from '../../ui/kit/forms/input.tsx'
import { giveKeyboardTo, isSendKey, takeKeyboard } from '../controls/keyboard.ts'
import { pttTeachLine, usePttHealth, useWinTriggerLabel } from '../permission/ptt-health.tsx'
import styles from './panel.module.css'
import type { useDictation } from './use-dictation.ts'

const SEND = 'Send what you said'

export interface AskFieldProps {
  draft: string
  dictation: ReturnType<typeof useDictation>
  /** The highlighted stop of the product tour. */
  tour?: string | null
  autoFocus?: boolean
  /** The user has closed the island. The next ask replaces words that were left in the field, and does not continue them. */
  closed?: boolean
  setDraft(draft: string): void
  submit(): void
  onPaste: ClipboardEventHandler
  /** While it is pending, the button opens no second dialog. */
  onAttach(): Promise<void>
}

export function AskField({
  draft,
  dictation,
  setDraft,
  submit,
  onPaste,
  onAttach,
  tour = null,
  autoFocus = false,
  closed = false,
}: AskFieldProps) {
  const input = useRef<HTMLInputElement>(null)
  const health = usePttHealth()
  const keys = useWinTriggerLabel(health)
  useEffect(() => {
    if (autoFocus) input.current?.focus({ preventScroll: true })
  }, [autoFocus])
  // Selecting the whole text leaves the words in sight, yet lets the next key typed replace them.
  useEffect(() => {
    if (closed) input.current?.setSelectionRange(0, input.current.value.length)
  }, [closed])
  // The cleanup below is set up once, at mount. Through the effect event it reaches the dictation
  // of the latest render; a plain closure would keep the first one, which had nothing to end.
  const stopListening = useEffectEvent(() => dictation.leave())
  useEffect(() => () => stopListening(), [])

  function onTalk(): void {
    if (input.current) giveKeyboardTo(input.current)
    // After finish, dictating stays true until the last words arrive. A press in that time calls
    // finish again, which does nothing, so it neither sends twice nor begins anew.
    if (dictation.dictating) dictation.finish()
    else dictation.begin()
  }

  return (
    <div className={classNames(styles.ask, tour === 'input' && 'notch-tour-hot')} data-tour="input">
      <BareInput
        ref={input}
        value={draft}
        placeholder={dictation.listening ? 'Listening…' : 'Ask Jarn…'}
        aria-label="Ask Jarn"
        autoComplete="off"
        spellCheck={false}
        onPointerDown={takeKeyboard}
        onPaste={onPaste}
        onValueChange={(typed) => {
          // The hook's setDraft drops a running dictation first, so words that arrive late cannot
          // overwrite what is typed here.
          setDraft(typed)
          prepareForTyped(typed)
        }}
        onKeyDown={(event) => {
          // While dictating, submit ends the dictation, and the ask goes out with its last words.
          // Otherwise the draft is sent at once.
          if (!isSendKey(event)) return
          event.preventDefault()
          submit()
        }}
      />
      <IconButton
        small
        label={dictation.dictating ? SEND : 'Click to talk'}
        title={dictation.dictating ? SEND : pttTeachLine(health, keys)}
        aria-pressed={dictation.dictating}
        // A double click would end again what its first click has begun.
        onClick={(event) => !isFurtherClick(event) && onTalk()}
      >
        {dictation.dictating ? <ArrowUpIcon /> : <MicIcon />}
      </IconButton>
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
