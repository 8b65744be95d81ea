import { type FormEvent, useEffect, useRef, useState } from 'react'

/** The one-line field that a swirl of the pointer opens. It closes on Escape and when the user clicks elsewhere. */
export function SwirlField({ onClose }: { onClose(): void }) {
  const field = useRef<HTMLInputElement>(null)
  const [failed, setFailed] = useState(false)

  useEffect(() => {
    field.current?.focus()
    addEventListener('blur', onClose)
    return () => removeEventListener('blur', onClose)
  }, [onClose])

  async function submit(event: FormEvent): Promise<void> {
    event.preventDefault()
    const text = field.current?.value.trim()
    if (!text) return
    const { ok } = await window.jarnIsland.submitAsk(text).catch(() => ({ ok: false }))
    if (ok) onClose()
    else setFailed(true)
  }

  return (
    <form className="swirl-field" onSubmit={(event) => void submit(event)}>
      <input
        ref={field}
        aria-label="Ask Jarn"
        placeholder="Ask Jarn…"
        autoComplete="off"
        onKeyDown={({ key, nativeEvent }) => {
          if (key === 'Escape' && !nativeEvent.isComposing) onClose()
        }}
      />
      {failed && <p role="alert">That didn’t go through. Try again.</p>}
    </form>
  )
}
