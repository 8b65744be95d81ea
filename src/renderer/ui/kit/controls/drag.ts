import { on, type Release, releaseAll } from '../kernel/events.ts'
import { perDocument } from '../kernel/per-document.ts'

/** A press that moves less is a click. */
export const SLOP = 6

interface DragSample {
  x: number
  y: number
  /** The movement since the last sample. */
  movementX: number
  movementY: number
  event: PointerEvent
}

interface DragCallbacks {
  /** Called at most once for each frame. */
  onMove?(sample: DragSample): void
  onEnd?(event: PointerEvent, canceled: boolean): void
  /** The pointer has already moved too far for a click. */
  isDragged?: boolean
}

const distance = (a: PointerEvent, b: PointerEvent) =>
  Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY)

/** The pointers that a control follows at the moment. */
const draggingPointers = perDocument(() => new Set<number>())

/** Whether a control follows this pointer, so that nothing around it may take the press too. */
export const isDragPress = (doc: Document, pointerId: number) => draggingPointers(doc).has(pointerId)

/** Drops the click that the browser sends after a drag. */
export function swallowNextClick(doc: Document) {
  const stop = releaseAll([
    on(
      doc,
      'click',
      (event) => {
        event.preventDefault()
        event.stopPropagation()
        stop()
      },
      true,
    ),
    on(doc, 'pointerdown', () => stop(), true),
  ])
  setTimeout(stop)
}

/** Follows the pointer of a press until it is released. Returns a function that stops without calling `onEnd`. */
export function bindDrag(
  el: HTMLElement,
  down: PointerEvent,
  { onMove, onEnd, isDragged = false }: DragCallbacks,
): Release {
  const doc = el.ownerDocument
  let delivered = down
  let latest = down
  let frame = 0

  function deliver() {
    frame = 0
    if (latest === delivered) return
    const { clientX: x, clientY: y } = latest
    const sample = { x, y, movementX: x - delivered.clientX, movementY: y - delivered.clientY, event: latest }
    delivered = latest
    onMove?.(sample)
  }

  function end(event: PointerEvent, canceled: boolean) {
    if (isDragged && !canceled) swallowNextClick(doc)
    deliver()
    stop()
    onEnd?.(event, canceled)
  }

  const ofPress = (handle: (event: PointerEvent) => void) => (event: PointerEvent) => {
    if (event.pointerId === down.pointerId) handle(event)
  }
  el.setPointerCapture(down.pointerId)
  draggingPointers(doc).add(down.pointerId)
  const stop = releaseAll([
    () => draggingPointers(doc).delete(down.pointerId),
    on(
      doc,
      'pointermove',
      ofPress((event) => {
        // The button was released outside the window.
        if (event.pointerType === 'mouse' && event.buttons === 0) return end(event, false)
        latest = event
        isDragged ||= distance(event, down) >= SLOP
        frame ||= requestAnimationFrame(deliver)
      }),
    ),
    on(
      doc,
      'pointerup',
      ofPress((event) => end(event, false)),
    ),
    on(
      doc,
      'pointercancel',
      ofPress((event) => end(event, true)),
    ),
    () => cancelAnimationFrame(frame),
    () => {
      if (el.hasPointerCapture(down.pointerId)) el.releasePointerCapture(down.pointerId)
    },
  ])
  return stop
}

export interface DragSession {
  /** Whether a press may begin a drag. Ends a drag whose release was missed. */
  accepts(event: PointerEvent): boolean
  start(el: HTMLElement, down: PointerEvent, callbacks: DragCallbacks): void
  /** Takes a press that may become a drag. Returns a function that lets go of it. */
  hold(down: PointerEvent, cancel: Release): Release
  cancel(): void
}

/** Holds the one drag that a control follows at a time. */
export function createDragSession(): DragSession {
  let running: { down: PointerEvent; cancel: Release } | undefined

  function hold(down: PointerEvent, cancel: Release): Release {
    const own = { down, cancel }
    running = own
    return () => {
      if (running === own) running = undefined
    }
  }

  function cancel() {
    const drag = running
    running = undefined
    drag?.cancel()
  }

  return {
    accepts(event) {
      const isSecondary = event.button !== 0 || (event.ctrlKey && /^Mac/.test(navigator.platform))
      if (isSecondary || event.defaultPrevented) return false
      if (running?.down.pointerType === event.pointerType) cancel()
      return !running
    },
    start(el, down, { onEnd, ...callbacks }) {
      const stop = bindDrag(el, down, {
        ...callbacks,
        onEnd(event, canceled) {
          letGo()
          onEnd?.(event, canceled)
        },
      })
      const letGo = hold(down, () => {
        stop()
        onEnd?.(down, true)
      })
    },
    hold,
    cancel,
  }
}
