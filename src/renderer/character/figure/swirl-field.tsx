import { type FormEvent, useEffect, useRef, useState } from 'react'
import { createPastedTexts } from '../../shared/bridge/pasted-texts.ts'
import { prepareForTyped } from '../../shared/bridge/prepare-input.ts'
import { BareInput } from '../../ui/kit/forms/input.tsx'

/** The window takes the focus just after the field appears, which can cause one blur. */
const BLUR_GRACE_MS = 200

/** The one-line field that a swirl of the pointer opens. It closes on Escape and when the user clicks elsewhere. */
export function SwirlField({ onClose }: { onClose(): void }) {
  const field = useRef<HTMLInputElement>(null)
  const [failed, setFailed] = useState(false)
  const [pasted] = useState(createPastedTexts)

  useEffect(() => {
    field.current?.focus()
    const timer = setTimeout(() => addEventListener('blur', onClose), BLUR_GRACE_MS)
    return () => {
      clearTimeout(timer)
      removeEventListener('blur', onClose)
    }
  }, [onClose])

  async function submit(event: FormEvent): Promise<void> {
    event.preventDefault()
    const text = field.current?.value.trim()
    if (!text) return
    const { ok } = await window.jarnIsland
      .submitAsk(text, pasted.takeTyped(text))
      .catch(() => ({ ok: false }))
    if (ok) onClose()
    else setFailed(true)
  }

  return (
    <form className="swirl-field" onSubmit={(event) => void submit(event)}>
      <BareInput
        ref={field}
        aria-label="Ask Jarn"
        placeholder="Type a command…"
        autoComplete="off"
        onPaste={pasted.onPaste}
        onValueChange={prepareForTyped}
        onKeyDown={({ key, nativeEvent }) => {
          if (key === 'Escape' && !nativeEvent.isComposing) onClose()
        }}
      />
      {failed && <p role="alert">That didn’t go through. Try again.</p>}
    </form>
  )
}
