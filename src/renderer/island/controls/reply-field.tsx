/*
 * Provides a text area that fits its height to its text, and a composer that adds a send button to
 * it. The composer holds no text of its own: typing goes out through `onChange` and comes back as
 * `value`, which makes the field measure itself again before paint. Enter and the button send the
 * same `value` under the same condition, and emptying the field afterwards is up to the caller.
 */
import { useLayoutEffect, useRef } from 'react'
import { prepareForTyped } from '../../shared/bridge/prepare-input.ts'
import { ArrowUpIcon } from '../../shared/icons/line-icons.tsx'
import { IconButton } from '../../ui/kit/controls/button.tsx'
import { BareInput, type InputProps } from '../../ui/kit/forms/input.tsx'
import { isSendKey, takeKeyboard } from './keyboard.ts'
import styles from './reply-field.module.css'

const REPLY_FIELD_MAX_ROWS = 4

type FieldStyle = Pick<CSSStyleDeclaration, 'lineHeight' | 'paddingTop' | 'paddingBottom'>

function replyFieldFit(scrollHeight: number, style: FieldStyle, maxRows = REPLY_FIELD_MAX_ROWS) {
  const pixels = (value: string, fallback: number) => Number.parseFloat(value) || fallback
  const padding = pixels(style.paddingTop, 0) + pixels(style.paddingBottom, 0)
  // With a line height of 20px and 6px of padding at each end the limit is 20 * 4 + 12 = 92, so a
  // text 200px high gets a 92px field that scrolls. A line height of "normal" does not parse and
  // counts as 18.
  const greatest = Math.round(pixels(style.lineHeight, 18) * maxRows + padding)
  return { height: Math.min(scrollHeight, greatest), scrolls: scrollHeight > greatest + 1 }
}

interface ReplyFieldProps extends Omit<InputProps, 'ref' | 'render' | 'onResize'> {
  /** Keeps the end of the text in view. */
  pinEnd?: boolean
  onResize?(): void
}

/** A text area that grows with its text up to four rows, then scrolls. */
export function ReplyField({ pinEnd = false, onResize, autoFocus, ...props }: ReplyFieldProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const lastHeight = useRef<number>(undefined)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the text and the placeholder decide the height
  useLayoutEffect(() => {
    const element = field.current!
    // `scrollHeight` is never less than the visible height, so without this reset the field would
    // not shrink when text is deleted.
    element.style.height = 'auto'
    const { height, scrolls } = replyFieldFit(element.scrollHeight, getComputedStyle(element))
    element.style.height = `${height}px`
    element.style.overflowY = scrolls ? 'auto' : 'hidden'
    element.dataset.more = String(scrolls)
    if (pinEnd) element.scrollTop = element.scrollHeight
    // The first fit is not reported, only a height that differs from the one before.
    if (lastHeight.current !== undefined && lastHeight.current !== height) onResize?.()
    lastHeight.current = height
  }, [props.value, props.placeholder, pinEnd])

  useLayoutEffect(() => {
    // Puts the cursor behind a text that is already there on mount. Later changes leave it alone.
    const { length } = field.current!.value
    field.current!.setSelectionRange(length, length)
  }, [])

  useLayoutEffect(() => {
    // Without the keyboard this waits for the window's focus event. The pill may still be growing, so no scroll.
    if (autoFocus && document.hasFocus()) field.current!.focus({ preventScroll: true })
  }, [autoFocus])

  return (
    <BareInput
      className={styles.field}
      onPointerDown={takeKeyboard}
      render={<textarea ref={field} rows={1} />}
      {...props}
    />
  )
}

interface ComposerProps extends Omit<ReplyFieldProps, 'onChange'> {
  value: string
  label: string
  busy?: boolean
  onChange(text: string): void
  onSend(text: string): void
}

/** A reply field with its send button. Enter sends, Shift-Enter breaks the line. */
export function Composer({ value, label, busy, onChange, onSend, ...field }: ComposerProps) {
  // Spaces alone cannot be sent, but the text that is sent keeps its outer spaces.
  const ready = value.trim() !== '' && !busy
  return (
    <div className={styles.composer}>
      <ReplyField
        value={value}
        aria-label={label}
        readOnly={busy}
        onValueChange={(typed) => {
          onChange(typed)
          prepareForTyped(typed)
        }}
        onKeyDown={(event) => {
          if (!isSendKey(event)) return
          // Also runs when nothing can be sent, so Enter never adds a line to an empty or busy
          // field.
          event.preventDefault()
          if (ready) onSend(value)
        }}
        {...field}
      />
      <IconButton
        small
        label="Send"
        tone={ready ? 'ink' : 'plain'}
        disabled={!ready}
        onClick={() => onSend(value)}
      >
        <ArrowUpIcon strokeWidth={2.5} />
      </IconButton>
    </div>
  )
}
