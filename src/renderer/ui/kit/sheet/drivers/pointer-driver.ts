/*
 * Turns presses and calls into events for a gesture state machine, and carries out the effects
 * that it returns. `dispatch` is the centre: it stores the new state, runs the effects, then
 * reports whether the sheet is being dragged. A drag writes the translate, at most once a frame
 * unless it interrupts an animation, while a settling sheet is moved by an animation whose end
 * leads back into `dispatch`. Presses, calls and relayouts share the state, the target and the
 * kind of closing, so the order in which these are set matters.
 */
import { createVelocityTracker } from '../../../motion/velocity-tracker.ts'
import { setStyle } from '../../kernel/inline-style.ts'
import { handoff } from '../gesture/content-scroll.ts'
import type { GestureEffect, GestureEvent, GestureState } from '../gesture/gesture.ts'
import { initialState, next } from '../gesture/machine.ts'
import { nearestIndex, SAME_EXTENT } from '../gesture/snap-target.ts'
import { type ContentScroller, createContentScroller } from './content-scroller.ts'
import type { DriverOptions, SheetDriver } from './driver.ts'
import { followPointer, followTouches, type PressHandler } from './presses.ts'
import { scrollAreaAt, scrollContextOf } from './scroll-area.ts'
import { planReduced, planSpring } from './settle-motion.ts'
import { axisPoint, translateValue } from './side.ts'

/** An opening sheet waits this long for its first frame, which may be slow to draw. */
const OPEN_HOLD_MS = 100

type SettleEffect = Extract<GestureEffect, { type: 'settle' }>

/** Moves a sheet by its CSS translate, and lets the user drag it. */
export function createPointerDriver(sheet: HTMLElement, options: DriverOptions): SheetDriver {
  const tracker = createVelocityTracker()
  let state: GestureState = initialState(0, -1)
  /** The extent that the sheet's translate shows. */
  let shown = 0
  // An extent that waits for the next frame. Undefined when there is nothing to write.
  let pendingExtent: number | undefined
  let frame = 0
  let animation: Animation | undefined
  // Set when a motion has no duration. `dispatch` then finishes it after all effects have run, not
  // in their midst.
  let restsAtOnce = false
  /** The snap point that the sheet rests at or heads for. */
  let targetId: string | null = null
  // A swipe can still be taken back by `snapTo`. After a call only `open` starts anew.
  let closing: 'swipe' | 'call' | undefined
  let isDragging = false
  let destroyed = false

  /** The press that is followed, or was last. */
  let origin = { x: 0, y: 0 }
  let area: HTMLElement | undefined
  let content: ContentScroller | undefined
  // Where the sheet was heading when the press caught it, or null if it stood still.
  let caughtId: string | null = null
  /** The fallback of a relayout that came during a press. */
  let missedRelayout: string | undefined

  const points = () => options.config().snapPoints
  const indexOf = (id: string | null) => points().findIndex((point) => point.id === id)
  // A closed sheet may stand beyond its edge: with a closed extent of -20 and a size of 600, it is
  // moved by 620.
  const placeOf = (extent: number) => (extent <= 0 ? options.closedExtent() : extent)

  function write(extent: number) {
    // A frame that is still to come must not put an older extent back.
    pendingExtent = undefined
    shown = placeOf(extent)
    sheet.style.translate = translateValue(options.side(), options.size() - shown)
  }

  function requestFrame() {
    frame ||= requestAnimationFrame((now) => {
      // Cleared first, as `requestFrame` does nothing while a frame is noted here.
      frame = 0
      if (content?.step(now)) requestFrame()
      if (pendingExtent === undefined) return
      write(pendingExtent)
      options.onFrame(shown)
    })
  }

  function stopAnimation() {
    // Cancelling takes the effect of the animation away, so the translate in the style shows
    // again. It doesn't call `onfinish`.
    animation?.cancel()
    animation = undefined
  }

  function follow(extent: number) {
    if (!animation) {
      pendingExtent = extent
      return requestFrame()
    }
    // The style must hold the new place before the animation goes, or the sheet would jump to
    // where the style last put it.
    write(extent)
    stopAnimation()
    options.onFrame(shown)
  }

  function startSettle(effect: SettleEffect, startTime: number) {
    stopAnimation()
    const placed = { ...effect, from: placeOf(effect.from), to: placeOf(effect.to) }
    const isReduced = matchMedia('(prefers-reduced-motion: reduce)').matches
    const plan = isReduced ? planReduced(placed, effect.from <= 0, effect.to <= 0) : planSpring(placed)
    write(plan.placed)
    // A press catches a fading sheet where it stands.
    if (isReduced && state.phase === 'settling') state = { ...state, from: plan.placed, velocity: 0 }
    restsAtOnce = plan.duration === 0
    if (restsAtOnce) return

    const own = plan.start(sheet, { side: options.side(), size: options.size() })
    animation = own
    // Counts from the time of the event that caused the motion, not from when the browser gets to
    // draw it.
    own.startTime = startTime
    own.onfinish = () => {
      // An animation that was replaced must not finish its successor.
      if (animation === own) finishSettle()
    }
    options.onMotion({ type: 'settle', extentAt: plan.extentAt, startTime, duration: plan.duration })
  }

  function finishSettle() {
    dispatch({ type: 'settled' })
    if (state.phase !== 'idle') return
    write(state.extent)
    stopAnimation()
    // A closed sheet has the resting index -1, which finds no point and gives null.
    targetId = points()[state.restingIndex]?.id ?? null
    if (targetId === null) closing = undefined
    options.onRest(targetId)
  }

  function run(effect: GestureEffect, time: number, source: Event | undefined) {
    switch (effect.type) {
      case 'move':
        return follow(effect.extent)
      case 'settle':
        return startSettle(effect, time)
      case 'scroll':
        content?.scroll(effect.delta)
        return requestFrame()
      case 'fling-scroll':
        content?.coast(effect.velocity, time)
        return requestFrame()
      case 'snap':
        // Set before the owner hears of it, so that a call it makes in return already finds the
        // new target.
        targetId = effect.id
        return options.onSnap(effect.id, effect.reason, source)
      case 'dismiss':
        // The owner knows of the closing that it asked for.
        if (effect.reason === 'imperative') return
        closing = 'swipe'
        return options.onDismiss(source)
      case 'attempt-dismiss':
        return options.onDismissAttempt(source)
    }
  }

  function dispatch(event: GestureEvent, source?: Event) {
    // Late events of an animation or a press end here.
    if (destroyed) return
    const { state: after, effects } = next(state, event, options.config())
    state = after
    const time = 'time' in event ? event.time : performance.now()
    for (const effect of effects) run(effect, time, source)
    if (isDragging !== (state.phase === 'dragging')) {
      isDragging = !isDragging
      options.onDragChange(isDragging)
    }
    if (!restsAtOnce) return
    // Cleared first, because `finishSettle` dispatches an event of its own and would come back to
    // this point.
    restsAtOnce = false
    finishSettle()
  }

  function relayout(immediate: boolean, fallbackId: string) {
    // The size may have changed, so the same extent can need another translate.
    if (closing || targetId === null) return write(pendingExtent ?? shown)
    // The indexes of the state are those of the former snap points.
    const reported = indexOf(targetId)
    // The sheet stays under the finger. Only the index is brought up to date, and `afterPress`
    // does the rest.
    if (state.phase !== 'idle' && state.phase !== 'settling') {
      state = { ...state, restingIndex: reported }
      missedRelayout = fallbackId
      return write(pendingExtent ?? shown)
    }
    const extents = points().map(({ extent }) => extent)
    // Prefers the point it had, then the fallback, then the one nearest to where it stands. There
    // must be at least one snap point.
    const index = [reported, indexOf(fallbackId), nearestIndex(extents, shown)].find((each) => each >= 0)!
    const { id, extent } = points()[index]!
    // A sheet at rest takes a tiny change, such as 500 to 500.3, without animation and without
    // reporting a rest.
    if (state.phase === 'idle' && (immediate || Math.abs(extent - shown) <= SAME_EXTENT)) {
      state = initialState(extent, index)
      write(extent)
      if (index !== reported) {
        targetId = id
        options.onSnap(id, 'content-resize')
      }
      if (immediate) options.onRest(id)
      return
    }
    state =
      state.phase === 'settling'
        ? { ...state, restingIndex: reported, targetIndex: reported }
        : initialState(shown, reported)
    dispatch({ type: 'snap-to', time: performance.now(), id, reason: 'content-resize' })
  }

  function afterPress() {
    const fallbackId = missedRelayout
    missedRelayout = undefined
    // A sheet that settles after the release needs no second placing, since its target was chosen
    // from the present snap points.
    if (fallbackId !== undefined && state.phase === 'idle') relayout(false, fallbackId)
  }

  const presses: PressHandler = {
    accepts: (target) => !destroyed && !closing && options.owns(target),
    canMouseDrag: options.canMouseDrag,
    onDown(event, point, target, pointer) {
      const side = options.side()
      // Must be read before the event below changes the phase.
      caughtId = state.phase === 'settling' ? targetId : null
      content?.stop()
      area = scrollAreaAt(target, sheet, side)
      content = area && createContentScroller(area, side)
      tracker.reset()
      origin = axisPoint(side, point)
      tracker.add(event.timeStamp, origin.y)
      dispatch({ type: 'down', time: event.timeStamp, ...origin, pointer }, event)
    },
    onSample(time, point) {
      tracker.add(time, axisPoint(options.side(), point).y)
    },
    onMove(event, point) {
      const side = options.side()
      const scroll = area && scrollContextOf(area, side)
      dispatch({ type: 'move', time: event.timeStamp, ...axisPoint(side, point), scroll }, event)
    },
    onUp(event, canceled) {
      // A cancelled press has no speed, so the position alone decides.
      const velocity = canceled ? 0 : tracker.velocity(event.timeStamp)
      dispatch({ type: 'up', time: event.timeStamp, velocity }, event)
      afterPress()
    },
    // A control inside has taken over the press. A sheet that was caught goes on to its former
    // target, any other settles without speed.
    onTaken(event) {
      if (closing) return
      const index = indexOf(caughtId)
      if (index < 0) dispatch({ type: 'up', time: event.timeStamp, velocity: 0 }, event)
      else {
        // Starts from where the sheet was caught, with an index that fits the present snap points.
        state = initialState(state.extent, index)
        const { id } = points()[index]!
        dispatch({ type: 'snap-to', time: event.timeStamp, id, reason: 'imperative' }, event)
      }
      afterPress()
    },
    isDragging: () => state.phase === 'dragging',
    willDrag(point) {
      if (state.phase !== 'pending') return false
      const side = options.side()
      const { x, y } = axisPoint(side, point)
      // Three pixels along the axis and five across are no drag of the sheet. Equal distances
      // count as along it.
      if (Math.abs(x - origin.x) > Math.abs(y - origin.y)) return false
      return !area || handoff(y < origin.y, scrollContextOf(area, side), shown, options.config()) === 'sheet'
    },
    holdScroll: () => area && setStyle(area, 'overscroll-behavior', 'none'),
  }
  const stopPresses = [followTouches(sheet, presses), followPointer(sheet, presses)]

  return {
    open(id, animate) {
      closing = undefined
      targetId = id
      stopAnimation()
      const index = indexOf(id)
      // An unknown id doesn't take this short way, as there is no extent to go to.
      if (!animate && index >= 0) {
        const { extent } = points()[index]!
        state = initialState(extent, index)
        write(extent)
        return options.onRest(id)
      }
      state = initialState(0, -1)
      write(0)
      // The start lies ahead, so the sheet waits at its edge. The first frame then replaces it
      // with its own time, unless a press or another motion came first.
      const time = performance.now() + OPEN_HOLD_MS
      dispatch({ type: 'snap-to', time, id, reason: 'imperative' })
      const opening = animation
      if (!opening) return
      requestAnimationFrame((startTime) => {
        if (animation !== opening || state.phase !== 'settling') return
        opening.startTime = startTime
        // The state must have the same start as the animation, or the two would disagree on how
        // far the sheet has come.
        state = { ...state, startTime }
        options.onMotionStart(startTime)
      })
    },
    close() {
      // Only a second call is ignored. A closing that began with a swipe still goes through here.
      if (closing === 'call') return
      closing = 'call'
      dispatch({ type: 'close', time: performance.now() })
    },
    snapTo(id, reason) {
      if (closing === 'call' || indexOf(id) < 0) return
      // The owner has refused a swipe that would have closed the sheet.
      closing = undefined
      dispatch({ type: 'snap-to', time: performance.now(), id, reason })
    },
    nudge() {
      dispatch({ type: 'nudge', time: performance.now() })
    },
    relayout,
    isMoving: () => state.phase === 'dragging' || state.phase === 'settling',
    destroy() {
      destroyed = true
      for (const stop of stopPresses) stop()
      stopAnimation()
      cancelAnimationFrame(frame)
      // The owner would otherwise go on believing that the sheet is being dragged.
      if (isDragging) options.onDragChange(false)
      sheet.style.removeProperty('translate')
    },
  }
}
