import { useEffect, useState } from 'react'

function copyBySelection(text: string, html?: string): boolean {
  const focused = document.activeElement
  const area = document.createElement('textarea')
  area.value = text
  Object.assign(area.style, { position: 'fixed', opacity: '0' })
  document.body.append(area)
  area.addEventListener('copy', (event) => {
    if (!html || !event.clipboardData) return
    event.clipboardData.setData('text/plain', text)
    event.clipboardData.setData('text/html', html)
    event.preventDefault()
  })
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

/** Copies a text to the clipboard, with its formatted form if it has one. Resolves to whether that worked; never rejects. */
export async function copyAgentText(text: string, html?: string): Promise<boolean> {
  const clip = (type: string, data: string) => ({ [type]: new Blob([data], { type }) })
  try {
    if (html)
      await navigator.clipboard.write([
        new ClipboardItem({ ...clip('text/plain', text), ...clip('text/html', html) }),
      ])
    else await navigator.clipboard.writeText(text)
    return true
  } catch {
    return copyBySelection(text, html)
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

  function copy(text: string, html?: string): void {
    void copyAgentText(text, html).then((worked) => setLast(worked ? { text } : undefined))
  }
  return { copied: last?.text, copy }
}
