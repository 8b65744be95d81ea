import { on, type Release, releaseAll } from '../kernel/events.ts'
import { composedTabbables } from './tab-order.ts'

const HIDDEN_STYLE = 'position:fixed;width:1px;height:1px;overflow:hidden;clip-path:inset(50%);outline:none'

/** Brings the focus back into a popup when Tab leaves a frame in it. The keys in a frame don't reach the page. */
export function guardFrames(popup: HTMLElement, isTrapping: () => boolean): Release {
  const doc = popup.ownerDocument
  let guarded: { frame: HTMLIFrameElement; before: HTMLElement; after: HTMLElement } | undefined
  let timer: ReturnType<typeof setTimeout> | undefined

  function createGuard() {
    const guard = doc.createElement('span')
    guard.tabIndex = 0
    guard.ariaHidden = 'true'
    guard.style.cssText = HIDDEN_STYLE
    return guard
  }

  function guard() {
    const frame = doc.activeElement
    if (guarded || !isTrapping() || !(frame instanceof HTMLIFrameElement) || !popup.contains(frame)) return
    guarded = { frame, before: createGuard(), after: createGuard() }
    frame.before(guarded.before)
    frame.after(guarded.after)
  }

  function removeGuards() {
    guarded?.before.remove()
    guarded?.after.remove()
    guarded = undefined
  }

  function guardSoon() {
    guard()
    // A frame takes the focus only after the event.
    clearTimeout(timer)
    timer = setTimeout(guard)
  }

  return releaseAll([
    on(doc.defaultView!, 'blur', guardSoon),
    on(doc, 'focusout', guardSoon),
    on(doc, 'focusin', ({ target }) => {
      const passed = guarded
      removeGuards()
      if (!passed || (target !== passed.before && target !== passed.after)) return
      const stops = composedTabbables(popup)
      const next = stops.indexOf(passed.frame) + (target === passed.before ? -1 : 1)
      const stop = stops.at(next % stops.length) ?? popup
      stop.focus({ preventScroll: true })
    }),
    () => clearTimeout(timer),
    removeGuards,
  ])
}
