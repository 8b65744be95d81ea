import { on, type Release, releaseAll } from '../kernel/events.ts'

interface AttentionReport {
  hover(isHovered: boolean): void
  /** `from` is the element outside that had the focus. */
  focus(isFocused: boolean, from?: HTMLElement): void
  away(reason: 'window-blur' | 'page-hide', isAway: boolean): void
}

/** Reports whether the user points at an element or has the focus in it, and whether they left the window. */
export function watchAttention(el: HTMLElement, report: AttentionReport): Release {
  const doc = el.ownerDocument
  const win = doc.defaultView!
  let blurTimer: ReturnType<typeof setTimeout> | undefined
  const isInside = (node: EventTarget | null) => node instanceof Node && el.contains(node)

  const hover = (isHovered: boolean) => (event: PointerEvent) => {
    if (event.pointerType !== 'touch') report.hover(isHovered)
  }
  const reportHidden = () => report.away('page-hide', doc.hidden)
  if (doc.hidden) reportHidden()

  return releaseAll([
    on(el, 'pointerenter', hover(true)),
    on(el, 'pointerleave', hover(false)),
    on(el, 'focusin', ({ relatedTarget }) => {
      const isFromOutside = relatedTarget instanceof HTMLElement && !isInside(relatedTarget)
      report.focus(true, isFromOutside ? relatedTarget : undefined)
    }),
    on(el, 'focusout', ({ relatedTarget }) => {
      if (relatedTarget) {
        if (!isInside(relatedTarget)) report.focus(false)
        return
      }
      queueMicrotask(() => {
        if (!doc.hasFocus() || !isInside(doc.activeElement)) report.focus(false)
      })
    }),
    on(win, 'blur', () => {
      clearTimeout(blurTimer)
      // The focus may have gone into a frame of this page, which becomes the active element only after this event.
      blurTimer = setTimeout(() => {
        if (doc.activeElement?.tagName !== 'IFRAME') report.away('window-blur', true)
      })
    }),
    on(win, 'focus', () => {
      clearTimeout(blurTimer)
      report.away('window-blur', false)
    }),
    on(doc, 'visibilitychange', reportHidden),
    () => clearTimeout(blurTimer),
  ])
}
