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
  /** The pointer is locked to the element, so only the movement tells where it went. */
  locked: boolean
  event: PointerEvent
}

export interface DragOptions {
  /** How far the pointer moves along an axis before the drag starts. Without it, the drag starts with the press. */
  threshold?: number
  /** Returns false to refuse the drag. */
  onStart?(event: PointerEvent): unknown
  /** Called at most once for each frame. */
  onMove?(sample: DragSample): void
  onEnd?(event: PointerEvent, canceled: boolean): void
  /** Escape cancels the drag. */
  cancelOnEscape?: boolean
  /** Hides a mouse while it drags, and lets it move on where the screen ends. */
  lock?: boolean
  /** The pointer has already moved too far for a click. */
  isDragged?: boolean
}

const distance = (a: PointerEvent, b: PointerEvent) =>
  Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY)

/** The pointers that a control follows at the moment. */
const draggingPointers = perDocument(() => new Set<number>())

/** Whether a control follows this pointer, so that nothing around it may take the press too. */
export const isDragPress = (doc: Document, pointerId: number) => draggingPointers(doc).has(pointerId)

/**
 * Drops the click that the browser sends after a drag. With `untilRelease` the button is still down, and the click comes
 * after its release. A pointer id limits it to that pointer.
 */
export function swallowNextClick(doc: Document, untilRelease = false, pointerId?: number) {
  const counted = (handle: (event: MouseEvent) => void) => (event: MouseEvent) => {
    const { pointerId: id } = event as PointerEvent
    if (pointerId === undefined || id === undefined || id === pointerId) handle(event)
  }
  const stopSoon = () => void setTimeout(stop)
  const stop = releaseAll([
    on(
      doc,
      'click',
      counted((event) => {
        event.preventDefault()
        event.stopPropagation()
        stop()
      }),
      true,
    ),
    on(
      doc,
      'pointerdown',
      counted(() => stop()),
      true,
    ),
    untilRelease ? on(doc, 'pointerup', counted(stopSoon), true) : undefined,
    untilRelease ? on(doc, 'pointercancel', counted(stopSoon), true) : undefined,
  ])
  if (!untilRelease) stopSoon()
}

/** Follows the pointer of a press until it is released. Returns a function that stops without calling `onEnd`. */
export function bindDrag(el: HTMLElement, down: PointerEvent, options: DragOptions): Release {
  const { threshold, onStart, onMove, onEnd, cancelOnEscape, lock } = options
  const doc = el.ownerDocument
  let isDragged = options.isDragged ?? false
  let isStarted = false
  let isStopped = false
  let latest = down
  let movement = { x: 0, y: 0 }
  let frame = 0
  let stopKeys: Release | undefined
  const isLocked = () => doc.pointerLockElement === el

  function deliver() {
    frame = 0
    if (movement.x === 0 && movement.y === 0) return
    const { clientX: x, clientY: y } = latest
    const sample = { x, y, movementX: movement.x, movementY: movement.y, locked: isLocked(), event: latest }
    movement = { x: 0, y: 0 }
    onMove?.(sample)
  }

  function end(event: PointerEvent, canceled: boolean) {
    if (isDragged && !canceled) swallowNextClick(doc)
    deliver()
    stop()
    onEnd?.(event, canceled)
  }

  /** Returns false when the drag was refused. */
  function start(event: PointerEvent): boolean {
    if (onStart?.(event) === false) {
      stop()
      return false
    }
    isStarted = true
    if (threshold !== undefined) el.setPointerCapture(down.pointerId)
    if (cancelOnEscape) stopKeys = on(doc, 'keydown', cancelByKey, true)
    return true
  }

  function cancelByKey(event: KeyboardEvent) {
    if (event.key !== 'Escape') return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (isDragged) swallowNextClick(doc, true, down.pointerId)
    end(latest, true)
  }

  async function lockPointer() {
    try {
      await el.requestPointerLock()
    } catch {
      // The drag goes on without the lock.
    }
    if (isStopped && isLocked()) doc.exitPointerLock()
  }

  function move(event: PointerEvent) {
    // The button was released outside the window.
    if (event.pointerType === 'mouse' && event.buttons === 0) return end(event, false)
    const moved = [event.clientX - down.clientX, event.clientY - down.clientY].map(Math.abs)
    if (!isStarted && (Math.max(...moved) < (threshold ?? 0) || !start(event))) return
    if (!isDragged && distance(event, down) >= SLOP) {
      isDragged = true
      // Without the lock the drag ends at the edge of the screen.
      if (lock && down.pointerType === 'mouse') void lockPointer()
    }
    movement.x += isLocked() ? event.movementX : event.clientX - latest.clientX
    movement.y += isLocked() ? event.movementY : event.clientY - latest.clientY
    latest = event
    frame ||= requestAnimationFrame(deliver)
  }

  const ofPress = (handle: (event: PointerEvent) => void) => (event: PointerEvent) => {
    if (event.pointerId === down.pointerId) handle(event)
  }
  draggingPointers(doc).add(down.pointerId)
  const stop = releaseAll([
    () => draggingPointers(doc).delete(down.pointerId),
    on(doc, 'pointermove', ofPress(move)),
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
    () => stopKeys?.(),
    () => cancelAnimationFrame(frame),
    () => {
      isStopped = true
      if (el.hasPointerCapture(down.pointerId)) el.releasePointerCapture(down.pointerId)
      if (isLocked()) doc.exitPointerLock()
    },
  ])
  if (threshold === undefined) {
    el.setPointerCapture(down.pointerId)
    if (!onStart) start(down)
  }
  return stop
}

interface DeferredDrag extends DragOptions {
  /** Decides with each move: true starts the drag, false leaves the press to others, and nothing waits on. */
  pick(move: PointerEvent): boolean | undefined
  /** The press was released before the decision. */
  onTap?(up: PointerEvent): void
}

export interface DragSession {
  /** Whether a press may begin a drag. Ends a drag whose release was missed. */
  accepts(event: PointerEvent): boolean
  start(el: HTMLElement, down: PointerEvent, options: DragOptions): void
  /** Waits for the moves of a press to decide whether it is a drag. Until then it may still be a click or a scroll. */
  startOnMove(el: HTMLElement, down: PointerEvent, options: DeferredDrag): void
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

  function start(el: HTMLElement, down: PointerEvent, { onStart, onEnd, ...options }: DragOptions) {
    const stop = bindDrag(el, down, {
      ...options,
      ...(onStart && {
        onStart(event: PointerEvent) {
          const isAccepted = onStart(event) !== false
          if (!isAccepted) letGo()
          return isAccepted
        },
      }),
      onEnd(event, canceled) {
        letGo()
        onEnd?.(event, canceled)
      },
    })
    const letGo = hold(down, () => {
      stop()
      onEnd?.(down, true)
    })
  }

  return {
    accepts(event) {
      const isSecondary = event.button !== 0 || (event.ctrlKey && /^Mac/.test(navigator.platform))
      if (isSecondary || event.defaultPrevented) return false
      if (running?.down.pointerType === event.pointerType) cancel()
      return !running
    },
    start,
    startOnMove(el, down, { pick, onTap, ...options }) {
      const doc = el.ownerDocument
      const ofPress = (handle: (event: PointerEvent) => void) => (event: PointerEvent) => {
        if (event.pointerId !== down.pointerId) return
        handle(event)
      }
      const letGo = () => {
        stopWaiting()
        release()
      }
      const stopWaiting = releaseAll([
        on(
          doc,
          'pointermove',
          ofPress((event) => {
            const isDrag = pick(event)
            if (isDrag === undefined) return
            letGo()
            if (isDrag) start(el, event, { ...options, isDragged: true })
          }),
        ),
        on(
          doc,
          'pointerup',
          ofPress((event) => {
            letGo()
            onTap?.(event)
          }),
        ),
        on(doc, 'pointercancel', ofPress(letGo)),
      ])
      const release = hold(down, stopWaiting)
    },
    cancel,
  }
}
