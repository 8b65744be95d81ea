import { isAfter } from '../kernel/document-order.ts'

const FOCUSABLE =
  'a[href], button, input, select, textarea, summary, iframe, audio[controls], video[controls], [contenteditable], [tabindex]'

/** The radios of an element's group, which Tab takes as one stop. */
function radioGroup(el: HTMLElement): HTMLInputElement[] {
  if (!(el instanceof HTMLInputElement) || el.type !== 'radio' || !el.name) return []
  const root = el.getRootNode() as Document | ShadowRoot
  const sameName = root.querySelectorAll<HTMLInputElement>(
    `input[type="radio"][name="${CSS.escape(el.name)}"]`,
  )
  return [...sameName].filter(({ form }) => form === el.form)
}

const isReachable = (el: HTMLElement) =>
  el.tabIndex >= 0 &&
  !el.matches(':disabled') &&
  !el.closest('[inert]') &&
  el.checkVisibility({ visibilityProperty: true })

/** Whether Tab stops at an element. */
export function isTabbable(el: HTMLElement): boolean {
  if (!isReachable(el)) return false
  const checked = radioGroup(el).find((radio) => radio.checked)
  return !checked || checked === el || !isReachable(checked)
}

/** Stops that share a place in the tab order: an element, or a shadow tree with its host. */
interface TabScope {
  index: number
  stops: HTMLElement[]
}

/** Positive tab indexes come first. The sort keeps equal ranks in document order. */
const rankOf = ({ index }: TabScope) => (index > 0 ? index : Number.POSITIVE_INFINITY)
const byRank = (a: TabScope, b: TabScope) => (rankOf(a) === rankOf(b) ? 0 : rankOf(a) - rankOf(b))

function scopesIn(elements: Iterable<Element>): TabScope[] {
  return [...elements].flatMap((el) => {
    if (!(el instanceof HTMLElement)) return scopesIn(el.children)
    const { shadowRoot } = el
    const index = el.hasAttribute('tabindex') ? el.tabIndex : 0
    if (el.inert || (shadowRoot && index < 0)) return []
    const isStop = el.matches(FOCUSABLE) && !shadowRoot?.delegatesFocus && isTabbable(el)
    const own = isStop ? [el] : []
    const slotted = el instanceof HTMLSlotElement ? el.assignedElements() : []
    if (!shadowRoot && slotted.length === 0) return [{ index, stops: own }, ...scopesIn(el.children)]
    const inner = scopesIn(shadowRoot?.children ?? slotted).toSorted(byRank)
    return [{ index, stops: [...own, ...inner.flatMap(({ stops }) => stops)] }]
  })
}

/** The elements at which Tab stops, also in shadow trees. At the top level they are in document order. */
export const composedTabbables = (root: Element): HTMLElement[] =>
  scopesIn(root.children).flatMap(({ stops }) => stops)

/** The stops that Tab visits before all others, by their tab index. */
export function positiveTabStops(stops: HTMLElement[], root: Element): HTMLElement[] {
  const isSlotted = (el: Element | null): boolean =>
    el !== null && el !== root && (el.assignedSlot !== null || isSlotted(el.parentElement))
  return stops.filter((el) => el.tabIndex > 0 && !isSlotted(el)).toSorted((a, b) => a.tabIndex - b.tabIndex)
}

/** The element with the focus, also in a shadow tree. */
export function focusedIn(doc: Document): Element | null {
  let focused = doc.activeElement
  while (focused?.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement
  return focused
}

/** The next stop where the browser would leave `root` or visit it in another order. */
function nextStop(stops: HTMLElement[], root: HTMLElement, isBack: boolean): HTMLElement | undefined {
  const focused = focusedIn(root.ownerDocument)
  const positive = positiveTabStops(stops, root)
  const order = [...positive, ...stops.filter((stop) => !positive.includes(stop))]
  const [first, last] = [order[0] ?? root, order.at(-1) ?? root]
  if (focused === root) return isBack || positive.length > 0 ? (isBack ? last : first) : undefined
  if (order.length === 0 || focused === (isBack ? first : last)) return isBack ? last : first
  const at = order.indexOf(focused as HTMLElement)
  const isBeyond = (stop: HTMLElement) => (isBack ? isAfter(stop, focused!) : isAfter(focused!, stop))
  if (at < 0) return focused && !stops.some(isBeyond) ? (isBack ? last : first) : undefined
  const next = order[at + (isBack ? -1 : 1)]!
  if (positive.includes(next) || positive.includes(order[at]!)) return next
  // The browser would skip a group of radios whose checked one is out of reach.
  const group = radioGroup(next)
  return group.some((radio) => radio.checked) && !group.some((radio) => radio === focused) ? next : undefined
}

/** Keeps Tab inside an element. Where the browser does so itself, it moves the focus. */
export function trapTab(event: KeyboardEvent, root: HTMLElement) {
  if (event.key !== 'Tab' || event.defaultPrevented) return
  const stops = composedTabbables(root)
  const next = stops.length === 0 ? root : nextStop(stops, root, event.shiftKey)
  if (!next) return
  event.preventDefault()
  next.focus({ preventScroll: true })
}

/** Makes Tab visit an element right after its trigger, wherever it stands in the page. */
export function flowTab(event: KeyboardEvent, root: HTMLElement, trigger: HTMLElement | undefined) {
  if (event.key !== 'Tab' || event.defaultPrevented || !trigger) return
  const stops = composedTabbables(root)
  const focused = focusedIn(root.ownerDocument)
  if (event.shiftKey) {
    if (stops.length > 0 && focused !== stops[0] && focused !== root) return
    event.preventDefault()
    trigger.focus({ preventScroll: true })
    return
  }
  if (stops.length > 0 && focused !== stops.at(-1)) return
  const next = composedTabbables(root.ownerDocument.body).find(
    (el) => isAfter(trigger, el) && !trigger.contains(el) && !root.contains(el),
  )
  if (!next) return
  event.preventDefault()
  next.focus()
}
