import type { KeyboardEvent, MouseEvent } from 'react'
import { on } from '../kernel/events.ts'
import { perDocument } from '../kernel/per-document.ts'

/** macOS lets users set up to 5 seconds for a double click. Those who need that long press again on purpose sooner. */
const DOUBLE_CLICK_MAX_MS = 1000

interface Click {
  at: number
  /** When the page had dealt with it, which may take a busy one long. */
  answeredAt: number
}

/** The last two clicks in a document, the newest first. */
const lastClicks = perDocument((doc) => {
  const clicks: Click[] = []
  on(
    doc.defaultView!,
    'click',
    ({ timeStamp }) => {
      const click = { at: timeStamp, answeredAt: timeStamp }
      clicks.splice(0, 2, click, ...clicks.slice(0, 1))
      setTimeout(() => {
        click.answeredAt = performance.now()
      })
    },
    true,
  )
  return clicks
})

/** Begins to note the times of a document's clicks, so that the first double click is known. */
export const trackClicks = (doc: Document) => void lastClicks(doc)

/** Whether this click, or the press that begins it, belongs to a double click whose first click has been answered. */
export function isFurtherClick({ detail, timeStamp }: Pick<MouseEvent, 'detail' | 'timeStamp'>): boolean {
  const previous = lastClicks().find(({ at }) => at !== timeStamp)
  return detail > 1 && (!previous || timeStamp - previous.answeredAt <= DOUBLE_CLICK_MAX_MS)
}

/** Keeps a held Enter from pressing the button below it again and again. */
export function ignoreHeldEnter(event: KeyboardEvent): void {
  if (event.repeat && event.key === 'Enter') event.preventDefault()
}
