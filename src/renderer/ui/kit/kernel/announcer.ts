import { perDocument } from './per-document.ts'

type Priority = 'polite' | 'assertive'

const ANNOUNCE_DELAY_MS = 100

const HIDDEN_STYLE =
  'position: fixed; width: 1px; height: 1px; margin: -1px; padding: 0; border: 0; overflow: hidden; clip-path: inset(50%); white-space: nowrap'

const announcers = perDocument(() => ({
  regions: new Map<Priority, HTMLElement>(),
  timers: new Map<Priority, ReturnType<typeof setTimeout>>(),
}))

function regionOf(doc: Document, priority: Priority): HTMLElement {
  const { regions } = announcers(doc)
  const known = regions.get(priority)
  if (known?.isConnected) return known
  const region = doc.createElement('div')
  region.role = priority === 'assertive' ? 'alert' : 'status'
  region.ariaLive = priority
  region.ariaAtomic = 'true'
  region.dataset.uiSdkAnnouncer = priority === 'assertive' ? 'assertive' : ''
  region.style.cssText = HIDDEN_STYLE
  doc.body.append(region)
  regions.set(priority, region)
  return region
}

/** Makes both regions ahead of the first announcement: screen readers may miss the first text of a new region. */
export function prepareAnnouncements(doc = document) {
  if (!doc.body) return
  regionOf(doc, 'polite')
  regionOf(doc, 'assertive')
}

/** Lets screen readers speak a text. Of several within the delay only the last is spoken. */
export function announce(text: string, { priority = 'polite' as Priority, doc = document } = {}) {
  if (!text || !doc.body) return
  const region = regionOf(doc, priority)
  const { timers } = announcers(doc)
  // Emptied first, so that the same text is spoken again.
  region.textContent = ''
  clearTimeout(timers.get(priority))
  timers.set(
    priority,
    setTimeout(() => {
      region.textContent = text
    }, ANNOUNCE_DELAY_MS),
  )
}
