import { isDragPress, swallowNextClick } from '../../controls/drag.ts'
import { on, type Release, releaseAll, targetOf } from '../../kernel/events.ts'
import { setStyle } from '../../kernel/inline-style.ts'
import type { ClientPoint } from './side.ts'

type PointerKind = 'mouse' | 'pen' | 'touch'

/** What a driver does with the press that it follows. */
export interface PressHandler {
  accepts(target: Element): boolean
  canMouseDrag(target: Element): boolean
  onDown(event: Event, point: ClientPoint, target: Element, pointer: PointerKind): void
  /** Measures the speed of the pointer. */
  onSample(time: number, point: ClientPoint): void
  onMove(event: Event, point: ClientPoint): void
  /** A canceled press has no speed. */
  onUp(event: Event, canceled: boolean): void
  /** A control inside the sheet follows the pointer now. */
  onTaken(event: Event): void
  isDragging(): boolean
  /** Whether the sheet will follow a press that has not moved far enough yet. */
  willDrag(point: ClientPoint): boolean
  /** Keeps the browser from bouncing or chaining a scroll that it can no longer cancel. */
  holdScroll(): Release | undefined
}

/** A native control that follows the pointer itself. */
const isIgnored = (target: Element) => target.closest('input[type="range"]') !== null

/** Follows one finger on the sheet. Returns a function that stops. */
export function followTouches(sheet: HTMLElement, handler: PressHandler): Release {
  const doc = sheet.ownerDocument
  let pointerId: number | undefined
  let letGo: Release | undefined

  function start(event: TouchEvent) {
    const target = targetOf(event)
    const touch = event.changedTouches[0]
    if (letGo || !touch || event.touches.length > 1 || !(target instanceof Element)) return
    const pressId = pointerId
    const isTaken = () => pressId !== undefined && isDragPress(doc, pressId)
    if (isTaken() || isIgnored(target) || !handler.accepts(target)) return

    let releaseScroll: Release | undefined
    const ofTouch = (handle: (event: TouchEvent, touch: Touch) => void) => (event: TouchEvent) => {
      const own = [...event.changedTouches].find(({ identifier }) => identifier === touch.identifier)
      if (!own) return
      if (!isTaken()) return handle(event, own)
      letGo?.()
      handler.onTaken(event)
    }
    const end = (canceled: boolean) =>
      ofTouch((event) => {
        letGo?.()
        handler.onUp(event, canceled)
      })
    const move = ofTouch((event, at) => {
      handler.onSample(event.timeStamp, at)
      handler.onMove(event, at)
      const isDragging = handler.isDragging()
      if (event.cancelable && (isDragging || handler.willDrag(at))) event.preventDefault()
      else if (isDragging) releaseScroll ??= handler.holdScroll()
    })
    // An element that is removed during the touch still gets its events, but the sheet doesn't.
    const el = target as HTMLElement
    letGo = releaseAll([
      on(el, 'touchmove', move, { passive: false }),
      on(el, 'touchend', end(false)),
      on(el, 'touchcancel', end(true)),
      () => releaseScroll?.(),
      () => {
        letGo = undefined
      },
    ])
    handler.onDown(event, touch, target, 'touch')
  }

  const stop = releaseAll([
    on(
      sheet,
      'pointerdown',
      (event) => {
        if (event.isPrimary) pointerId = event.pointerId
      },
      true,
    ),
    on(sheet, 'touchstart', start, { passive: false }),
  ])
  return () => {
    stop()
    letGo?.()
  }
}

/** Follows the mouse or a pen on the sheet. Returns a function that stops. */
export function followPointer(sheet: HTMLElement, handler: PressHandler): Release {
  const doc = sheet.ownerDocument
  let letGo: Release | undefined

  function start(down: PointerEvent) {
    const target = targetOf(down)
    if (letGo || down.pointerType === 'touch' || down.button !== 0 || !(target instanceof Element)) return
    if (isIgnored(target) || !handler.accepts(target) || !handler.canMouseDrag(target)) return

    let endDrag: Release | undefined
    const ofPress = (handle: (event: PointerEvent) => void) => (event: PointerEvent) => {
      if (event.pointerId !== down.pointerId) return
      if (!isDragPress(doc, down.pointerId)) return handle(event)
      letGo?.()
      handler.onTaken(event)
    }
    const end = (event: PointerEvent, canceled: boolean) => {
      if (endDrag) swallowNextClick(doc)
      letGo?.()
      handler.onUp(event, canceled)
    }
    function beginDrag(): Release {
      doc.getSelection()?.removeAllRanges()
      try {
        sheet.setPointerCapture(down.pointerId)
      } catch {
        // The document's listeners follow the pointer without it.
      }
      return setStyle(sheet, 'user-select', 'none')
    }
    const move = ofPress((event) => {
      // The button was released outside the window.
      if (event.buttons === 0) return end(event, false)
      const samples = event.getCoalescedEvents()
      for (const sample of samples.length > 0 ? samples : [event]) handler.onSample(sample.timeStamp, sample)
      handler.onMove(event, event)
      if (handler.isDragging()) endDrag ??= beginDrag()
    })
    letGo = releaseAll([
      on(doc, 'pointermove', move, true),
      on(
        doc,
        'pointerup',
        ofPress((event) => end(event, false)),
        true,
      ),
      on(
        doc,
        'pointercancel',
        ofPress((event) => end(event, true)),
        true,
      ),
      () => endDrag?.(),
      () => {
        letGo = undefined
      },
    ])
    handler.onDown(down, down, target, down.pointerType === 'pen' ? 'pen' : 'mouse')
  }

  const stop = on(sheet, 'pointerdown', start)
  return () => {
    stop()
    letGo?.()
  }
}
