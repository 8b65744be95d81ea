import { useEffect, useState } from 'react'

function copyBySelection(text: string): boolean {
  const focused = document.activeElement
  const area = document.createElement('textarea')
  area.value = text
  Object.assign(area.style, { position: 'fixed', opacity: '0' })
  document.body.append(area)
  try {
    area.select()
    return document.execCommand('copy')
  } catch {
    return false
  } finally {
    area.remove()
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true })
  }
}

/** Copies a text to the clipboard and resolves to whether that worked. Never rejects. */
export async function copyAgentText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch {
    return copyBySelection(text)
  }
}

/** `copied` holds the text of the last successful copy for `holdMs`. Copying again restarts that time. */
export function useCopy(holdMs: number) {
  const [last, setLast] = useState<{ text: string }>()
  useEffect(() => {
    if (!last) return
    const timer = setTimeout(() => setLast(undefined), holdMs)
    return () => clearTimeout(timer)
  }, [last, holdMs])

  function copy(text: string): void {
    void copyAgentText(text).then((worked) => setLast(worked ? { text } : undefined))
  }
  return { copied: last?.text, copy }
}
