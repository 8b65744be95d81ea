/*
 * Walks the page and its open shadow roots for enabled controls that have a click box, and returns
 * them with the page's geometry and revision counters. Each returned control is also recorded
 * under an id in the stored page records, where `act` finds the element, label and box to compare
 * with the page as it is by then. Records and nonce are kept in the page's state, so ids and
 * counters carry on from one digest to the next.
 */
import type { Frame } from '../../../../../shared/desktop/frame.ts'
import type { MissingFrame, PageControl, PageDigest } from '../../contract.ts'
import { clickBox, visibleBox } from '../dom/boxes.ts'
import { withinLimit } from '../dom/control-limit.ts'
import {
  checkedOf,
  isControl,
  isDisabled,
  isDrawnButton,
  isSecure,
  labelOf,
  roleOf,
  shownValue,
} from '../dom/facts.ts'
import { descendants } from '../dom/tree.ts'
import { type PageRecords, storeOnce } from '../page-state.ts'

const URL_MAX = 2000
/** Smaller frames are trackers and hold no control. */
const FRAME_MIN_PX = 16

function watchPage(): PageRecords {
  const counters = { lastId: 0, nav: 0, rev: 0, changedAt: 0, since: Date.now() }
  const records: PageRecords = { ...counters, document: '', ids: new WeakMap(), controls: new Map() }
  const noteChange = () => {
    records.rev++
    records.changedAt = Date.now()
  }
  // Attributes are not observed, so `rev` counts added or removed nodes and edited text, but not a
  // changed class.
  new MutationObserver(noteChange).observe(document, { subtree: true, childList: true, characterData: true })
  // Scroll events of inner elements do not bubble; capturing on the window catches them too.
  addEventListener('scroll', noteChange, { capture: true, passive: true })
  return records
}

/** A control keeps its id while it keeps its label, so an id always names what the model was shown. */
function record(records: PageRecords, nonce: string, element: Element, label: string, box: Frame): string {
  // An element without an id yields '', which is no key of `controls`, so it falls through to a
  // new id: nonce "abcdef1234" with `lastId` 6 gives "abcdef12:7".
  const known = records.ids.get(element) ?? ''
  const id = records.controls.get(known)?.label === label ? known : `${nonce.slice(0, 8)}:${++records.lastId}`
  // After a change of label the old id must stop resolving, so that `act` answers "gone" for it.
  if (id !== known) records.controls.delete(known)
  records.ids.set(element, id)
  // Also runs for a kept id, because `act` measures movement from the box of the latest digest.
  records.controls.set(id, { element: new WeakRef(element), label, box })
  return id
}

function stateOf(element: Element): Partial<PageControl> {
  return {
    value: shownValue(element),
    checked: checkedOf(element),
    selected: element.matches('[aria-selected=true]') || undefined,
    expanded: element.matches('[aria-expanded=true], details[open] > summary') || undefined,
    url: element instanceof HTMLAnchorElement ? element.href : undefined,
  }
}

function missingFrame(frame: HTMLIFrameElement, box: Frame): MissingFrame {
  // The browser gives null here for a frame of another origin.
  if (frame.contentDocument) return { origin: location.origin, reason: 'same-origin', box }
  // `new URL` would throw for a malformed address, and older browsers have no `URL.parse`.
  const { origin } = Object.assign(document.createElement('a'), { href: frame.src })
  return { origin: /^https?:/.test(origin) ? origin : '', reason: 'cross-origin', box }
}

/** Lists the controls that a person could click right now. Frames are reported, not entered. */
export default function digest(request: { nonce: string; maxControls: number }): PageDigest {
  const nonce = storeOnce('jarn.tab.nonce', () => request.nonce)
  const records = storeOnce('jarn.tab.records', watchPage)
  const key = `${location.href.slice(0, URL_MAX)}#${nonce}`
  // The first digest finds an empty `document` and counts no navigation.
  if (records.document && records.document !== key) records.nav++
  records.document = key
  // The map holds its elements weakly, but its entries stay until they are deleted here.
  for (const [id, { element }] of records.controls) if (!element.deref()) records.controls.delete(id)

  const found: { element: Element; box: Frame; isDrawn: boolean }[] = []
  // Each kind has its own room, so early drawn buttons cannot use up the places of real controls.
  // With a maximum of 100, 80 controls and 100 drawn buttons may be found; `withinLimit` then
  // keeps 20 of the drawn ones.
  const room = { control: request.maxControls, drawn: request.maxControls }
  const frames: PageDigest['frames'] = { total: 0, missing: [] }
  for (const [element] of descendants(document)) {
    if (element instanceof HTMLIFrameElement) {
      const box = visibleBox(element)
      frames.total++
      if (box && Math.min(box.w, box.h) >= FRAME_MIN_PX) frames.missing.push(missingFrame(element, box))
      continue
    }
    const kind = isControl(element) ? 'control' : 'drawn'
    // The walk goes on when one kind is full, since the other kind and the frames still count.
    if (room[kind] === 0) continue
    // The style of an element that is out of view is not read, because a page may have many thousands.
    if (kind === 'drawn' && !(visibleBox(element) && isDrawnButton(element))) continue
    const box = isDisabled(element) ? undefined : clickBox(element)
    if (!box) continue
    room[kind]--
    found.push({ element, box, isDrawn: kind === 'drawn' })
  }

  // Ids are given only after the limit is applied, so a dropped button leaves no record.
  const controls = withinLimit(found, request.maxControls).map(({ element, box }): PageControl => {
    const label = labelOf(element)
    const secure = isSecure(element, label)
    const id = record(records, nonce, element, label, box)
    const role = element instanceof HTMLTextAreaElement ? 'textarea' : roleOf(element)
    // The value of a secure field is not even read.
    return { id, role, label, box, secure, ...(!secure && stateOf(element)) }
  })

  const { nav, rev, since, changedAt } = records
  const times = { startedAt: Math.round(performance.timeOrigin), since, changedAt, readAt: Date.now() }
  return {
    url: location.href,
    title: document.title,
    nonce,
    geometry: { screenX, screenY, outerWidth, outerHeight, innerWidth, innerHeight, dpr: devicePixelRatio },
    revision: { document: key, nav, rev, ...times, readyState: document.readyState },
    controls,
    frames,
  }
}
