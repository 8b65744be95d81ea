import { isFurtherClick, trackClicks } from '../controls/rest-of-press.ts'
import { isComposing, on, once, type Release, releaseAll, targetOf } from '../kernel/events.ts'
import { perDocument } from '../kernel/per-document.ts'

/** A touch that moves further than this before its click is a scroll. */
const TAP_DISTANCE = 10

/** One shown popup. */
export interface LayerEntry {
  /** Open and shown. */
  active(): boolean
  /** Closed, but still animating out. */
  exiting(): boolean
  /** What is shown of the popup. */
  element(): HTMLElement | undefined
  /** Whether a press at the node belongs to the popup. */
  contains(target: Node): boolean
  /** An outside press closes the popup without reaching the page. */
  modal: boolean
  /** Pauses the shortcuts of the page and of the layers below. */
  blocking: boolean
  /** A tooltip, which holds nothing to press. */
  hint: boolean
  onOutsidePress(event: Event): void
  onEscape(event: KeyboardEvent): void
  /** Closes the popup with the one that it was opened from. */
  close(event: Event | undefined): void
  /** The popup that this one was opened from. */
  parent?: LayerEntry | undefined
  /** Where the focus goes when the popup closes, the best place first. */
  focusOrigins(): readonly HTMLElement[]
  /** Keeps an element usable while the layer makes the page inert. */
  keep?: ((el: HTMLElement) => Release) | undefined
}

/** A shown popover element goes on top of the top layer, with the focus where it was. */
export function showAgain(el: HTMLElement) {
  if (!el.matches(':popover-open')) return
  const focused = document.activeElement as HTMLElement | null
  el.hidePopover()
  el.showPopover()
  if (focused && focused !== document.activeElement) focused.focus({ preventScroll: true })
}

interface Press {
  target: Node
  x: number
  y: number
}

const CONTROL = 'button, a, input, select, textarea, label, summary, [role], [tabindex]'

const controlOf = (target: Node): Node =>
  (target instanceof Element ? target : target.parentElement)?.closest(CONTROL) ?? target

const isFirstClick = (event: MouseEvent) => event.detail > 0 && !isFurtherClick(event)

const classOf = (node: Node) => (node instanceof Element ? node.getAttribute('class') : null)

function pressedScrollbar({ target, x, y }: Press): boolean {
  if (!(target instanceof Element)) return false
  if (target === document.documentElement) return x >= target.clientWidth || y >= target.clientHeight
  const { clientWidth, clientHeight, clientLeft, clientTop } = target
  if (clientWidth === 0 && clientHeight === 0) return false
  const box = target.getBoundingClientRect()
  const left = x - box.left - clientLeft
  const top = y - box.top - clientTop
  const { borderRightWidth, borderBottomWidth } = getComputedStyle(target)
  const right = box.width - clientLeft - (Number.parseFloat(borderRightWidth) || 0)
  const bottom = box.height - clientTop - (Number.parseFloat(borderBottomWidth) || 0)
  const isInsideBorder = left >= 0 && top >= 0 && left < right && top < bottom
  return isInsideBorder && (left >= clientWidth || top >= clientHeight)
}

/** The popups of a document from the lowest to the topmost, with what closes them from outside. */
export const layers = perDocument((doc) => {
  trackClicks(doc)
  const stack: LayerEntry[] = []
  const persistent = new Set<HTMLElement>()
  let touch: Press | undefined
  let swallowsClick = false
  /** The popups that were open before the current press. */
  let openAtPress: LayerEntry[] = []
  let firstClick: { control: Node | undefined; open: LayerEntry[] } = { control: undefined, open: [] }
  let clickBeforeBlur = firstClick

  const inPersistent = (node: Node) => [...persistent].some((el) => el.contains(node))

  /** The layers that a press closes, topmost first, and whether it is kept from the page. */
  function plan({ target }: Press): { closed: LayerEntry[]; consumed: boolean } {
    const closed: LayerEntry[] = []
    let consumed = false
    if (inPersistent(target)) return { closed, consumed }
    for (const layer of stack.toReversed()) {
      if (!layer.active() && !layer.exiting()) continue
      if (layer.contains(target)) break
      if (layer.active()) {
        consumed ||= layer.modal
        closed.push(layer)
      }
    }
    return { closed, consumed }
  }

  const pressable = () => stack.filter((layer) => layer.active() && !layer.hint)

  /**
   * A double click belongs to the control that got its first click. When that one has opened or closed a popup, another
   * control may lie below the pointer by now.
   */
  function isStray(target: Node): boolean {
    const { control, open } = firstClick
    if (openAtPress.length === open.length && openAtPress.every((layer) => open.includes(layer))) return false
    return (
      controlOf(target) !== control ||
      stack.some((layer) => layer.exiting() && layer.element()?.contains(target))
    )
  }

  /**
   * The first click of a double click has moved or removed its control, and another one has taken the place. When the "×" of a
   * row has removed it, that of the next row has the same look, and the user presses it on purpose.
   */
  function hasReplacement(target: Node): boolean {
    const { control } = firstClick
    const current = controlOf(target)
    if (!control || control.contains(current) || current.contains(control)) return false
    return control.isConnected || classOf(current) !== classOf(control)
  }

  /** Whether this further click of a double click reaches something else than the first one. */
  function isMisplaced(event: MouseEvent): boolean {
    const target = targetOf(event)
    return isFurtherClick(event) && (isStray(target) || hasReplacement(target))
  }

  /** Whether this further click of a double click would focus its button again, after the first one has moved the focus. */
  function takesFocusBack(event: MouseEvent): boolean {
    const target = targetOf(event)
    const button = isFurtherClick(event) && target instanceof Element && target.closest('button')
    return button instanceof Element && doc.activeElement !== doc.body && !button.contains(doc.activeElement)
  }

  const win = doc.defaultView!
  on(
    win,
    'pointerdown',
    (event) => {
      swallowsClick = false
      touch = undefined
      openAtPress = pressable()
      const press = { target: targetOf(event), x: event.clientX, y: event.clientY }
      if (event.pointerType === 'touch') {
        touch = press
        return
      }
      if (pressedScrollbar(press)) return
      const { closed, consumed } = plan(press)
      // Only the mousedown tells whether this press belongs to the double click that has opened the dialog.
      if (consumed && closed.some((layer) => !firstClick.open.includes(layer))) return
      if (consumed) {
        event.preventDefault()
        swallowsClick = true
      }
      for (const layer of closed) layer.onOutsidePress(event)
    },
    true,
  )
  on(
    win,
    'mousedown',
    (event) => {
      // The form that the first click has opened, for example, has put the focus into its first field.
      if (isMisplaced(event) || takesFocusBack(event)) event.preventDefault()
      const press = { target: targetOf(event), x: event.clientX, y: event.clientY }
      if (touch || pressedScrollbar(press)) return
      const { closed, consumed } = plan(press)
      if (!consumed) return
      event.preventDefault()
      swallowsClick = true
      if (isFirstClick(event)) for (const layer of closed) layer.onOutsidePress(event)
    },
    true,
  )
  on(
    win,
    'click',
    (event) => {
      const stop = () => {
        event.preventDefault()
        event.stopPropagation()
      }
      const swallows = swallowsClick && event.detail !== 0
      swallowsClick = false
      if (isFirstClick(event)) firstClick = { control: controlOf(targetOf(event)), open: openAtPress }
      const target = targetOf(event)
      if (swallows || isMisplaced(event)) return stop()
      // A double click would close again the details that its first click has opened.
      if (isFurtherClick(event) && target instanceof Element && target.closest('summary'))
        event.preventDefault()
      const press = touch
      touch = undefined
      if (!press || Math.hypot(event.clientX - press.x, event.clientY - press.y) > TAP_DISTANCE) return
      const { closed, consumed } = plan(press)
      for (const layer of closed) layer.onOutsidePress(event)
      if (consumed) stop()
    },
    true,
  )
  on(win, 'focus', () => {
    // macOS keeps the click that activates a window. The page gets only the second click of a double click then.
    if (firstClick === clickBeforeBlur) firstClick = { control: undefined, open: pressable() }
  })
  on(win, 'blur', (event) => {
    clickBeforeBlur = firstClick
    // A press in a frame reaches this window only by taking the focus from it.
    setTimeout(() => {
      const focused = doc.activeElement
      if (focused?.tagName !== 'IFRAME' || inPersistent(focused)) return
      for (const layer of stack.filter((each) => each.active()).reverse())
        if (!layer.contains(focused)) layer.onOutsidePress(event)
    })
  })
  on(doc, 'keydown', (event) => {
    if (event.key !== 'Escape' || event.defaultPrevented || isComposing(event)) return
    stack.findLast((layer) => layer.active())?.onEscape(event)
  })
  on(
    doc,
    'toggle',
    (event) => {
      const { newState, target } = event as ToggleEvent
      if (newState === 'open' && !inPersistent(target as Node)) for (const el of persistent) showAgain(el)
    },
    true,
  )

  return {
    /** The open layers, lowest first. */
    active: () => stack.filter((layer) => layer.active()),
    /** The topmost open layer that an element belongs to. */
    layerOf: (node: Node) => stack.findLast((layer) => layer.active() && layer.contains(node)),
    push(layer: LayerEntry): Release {
      stack.push(layer)
      return once(() => void stack.splice(stack.indexOf(layer), 1))
    },
    inPersistent,
    persistent: (): readonly HTMLElement[] => [...persistent],
    /** Keeps an element, such as the toasts, above every popup and usable beside it. */
    bindPersistentLayer(el: HTMLElement): Release {
      persistent.add(el)
      const keeps = stack.map((layer) => (layer.active() ? layer.keep?.(el) : undefined))
      return releaseAll([...keeps, () => void persistent.delete(el)])
    },
  }
})
