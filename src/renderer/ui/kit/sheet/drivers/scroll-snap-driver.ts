import { on, type Release, releaseAll, targetOf } from '../../kernel/events.ts'
import { setStyle } from '../../kernel/inline-style.ts'
import { initialState, next } from '../gesture/machine.ts'
import { nearestIndex } from '../gesture/snap-target.ts'
import type { DriverOptions, SheetDriver } from './driver.ts'
import { planReduced, planSpring } from './settle-motion.ts'

/** An opening sheet waits this long for its first frame, which may be slow to draw. */
const OPEN_HOLD_MS = 100
/** A scroll that ended under the finger is judged this long after the release, unless the sheet scrolls on. */
const REST_DELAY_MS = 100
const NUDGE_DISTANCE = 20
/** How far a sheet is pulled beyond its end before it counts as an attempt to dismiss it. */
const LEAST_OVERSCROLL = 2

// TypeScript doesn't know it yet.
declare const ScrollTimeline: new (options: { source: Element; axis: 'block' }) => AnimationTimeline

/** A move that the driver makes itself. */
interface Flip {
  animation: Animation
  to: number
  startTime: number
  extentAt(elapsed: number): number
}

/** An invisible element at which the host's scrolling stops. */
function marker(offset: number, align: 'start' | 'none'): HTMLElement {
  const el = document.createElement('div')
  el.style.cssText = `position: absolute; top: ${offset}px; width: 1px; height: 1px; scroll-snap-align: ${align}`
  return el
}

const scrollAreasIn = (sheet: HTMLElement) =>
  [sheet, ...sheet.querySelectorAll<HTMLElement>('*')].filter((el) =>
    /auto|scroll/.test(getComputedStyle(el).overflowY),
  )

/**
 * Lets the browser's own scrolling move a sheet that comes from the bottom. The sheet lies below the visible part of the
 * host, which scrolls it into view.
 */
export function createScrollSnapDriver(
  sheet: HTMLElement,
  host: HTMLElement,
  options: DriverOptions,
): SheetDriver {
  let state = initialState(0, -1)
  /** What the host shows of the sheet when it is scrolled to its top. */
  let extentAtTop = 0
  /** The snap point that the sheet rests at or heads for. */
  let targetId: string | null = null
  let closing: 'swipe' | 'call' | undefined
  let isTouched = false
  let isDragging = false
  let restMissed = false
  let missedRelayout: string | undefined
  let restTimer: ReturnType<typeof setTimeout> | undefined
  let flip: Flip | undefined
  let markers: HTMLElement[] = []
  /** Holds a sheet that a touch has caught on its way. */
  let caught: { el: HTMLElement; position: number } | undefined
  let unlockContent: Release | undefined

  const points = () => options.config().snapPoints
  const pointOf = (id: string | null) => points().find((point) => point.id === id)
  const scrollExtent = () => host.scrollTop + extentAtTop
  const currentExtent = () =>
    flip ? flip.extentAt(Math.max(0, performance.now() - flip.startTime)) : scrollExtent()
  const nearestPoint = () =>
    points()[
      nearestIndex(
        points().map(({ extent }) => extent),
        currentExtent(),
      )
    ]!

  const scrollTo = (extent: number) => host.scrollTo({ top: extent - extentAtTop, behavior: 'instant' })

  function layout() {
    const { dimension, dismissible, snapPoints } = options.config()
    extentAtTop = dismissible ? options.closedExtent() : snapPoints[0]!.extent
    sheet.style.top = `${dimension - extentAtTop}px`
    for (const el of markers) el.remove()
    const positions = snapPoints.map(({ extent }) => extent - extentAtTop)
    if (dismissible) positions.unshift(0)
    const end = positions.at(-1)! + host.clientHeight - 1
    markers = [...positions.map((position) => marker(position, 'start')), marker(end, 'none')]
    host.append(...markers)
  }

  function trackScroll() {
    const length = host.scrollHeight - host.clientHeight
    const largest = points().at(-1)!.extent
    const timeline = new ScrollTimeline({ source: host, axis: 'block' })
    const extentAt = (progress: number) => Math.min(largest, progress * length + extentAtTop)
    options.onMotion({ type: 'timeline', timeline, extentAt })
  }

  function stopFlip() {
    flip?.animation.cancel()
    flip = undefined
  }

  function releaseCaught() {
    caught?.el.remove()
    caught = undefined
  }

  function setDragging(dragging: boolean) {
    if (isDragging === dragging) return
    isDragging = dragging
    options.onDragChange(dragging)
  }

  function settle(id: string) {
    const index = points().findIndex((point) => point.id === id)
    if (index < 0) return
    state = initialState(points()[index]!.extent, index)
    targetId = id
    unlockContent?.()
    // A swipe on the content moves the sheet until it is fully open.
    const isLargest = index === points().length - 1
    unlockContent = isLargest
      ? undefined
      : releaseAll(scrollAreasIn(sheet).map((area) => setStyle(area, 'overflow-y', 'hidden')))
    // The host covers the page.
    host.style.pointerEvents = options.isInteractive(id) ? 'none' : 'auto'
    options.onRest(id)
    trackScroll()
  }

  /** Scrolls to the end at once, and lets the sheet come there from where it was. */
  function animateTo(to: number, from: number, startTime: number, onFinish: () => void) {
    stopFlip()
    const { response, dampingRatio } = options.config().physics
    const effect = { type: 'settle', from, to, velocity: 0, response, dampingRatio } as const
    const isReduced = matchMedia('(prefers-reduced-motion: reduce)').matches
    const plan = isReduced ? planReduced(effect, from <= 0, to <= 0) : planSpring(effect)
    const scrolled = Math.max(extentAtTop, plan.placed)
    scrollTo(scrolled)
    if (plan.duration === 0) return onFinish()

    const animation = plan.start(sheet, { side: 'bottom', size: scrolled })
    // A closed sheet that cannot be scrolled out of view is held there.
    if (closing) animation.effect!.updateTiming({ fill: 'both' })
    animation.startTime = startTime
    animation.onfinish = () => {
      if (flip?.animation !== animation) return
      if (closing) return onFinish()
      stopFlip()
      onFinish()
      // The user may have scrolled, such as by a wheel, while the sheet moved.
      rest()
    }
    flip = { animation, to, startTime, extentAt: plan.extentAt }
    options.onMotion({ type: 'settle', extentAt: plan.extentAt, startTime, duration: plan.duration })
  }

  function snapTo(id: string, reason: Parameters<DriverOptions['onSnap']>[1]) {
    const point = pointOf(id)
    if (!point || closing === 'call') return
    // The owner has refused a swipe that would have closed the sheet.
    closing = undefined
    if (id !== targetId) {
      targetId = id
      options.onSnap(id, reason)
    }
    animateTo(point.extent, currentExtent(), performance.now(), () => settle(id))
  }

  function relayout(fallbackId: string) {
    if (isTouched) missedRelayout = fallbackId
    if (closing || isTouched) return
    const { id, extent } = pointOf(targetId) ?? pointOf(fallbackId) ?? nearestPoint()
    const from = currentExtent()
    const topBefore = extentAtTop
    layout()
    if (id !== targetId) {
      targetId = id
      options.onSnap(id, 'content-resize')
    }
    const running = flip
    if (!running) {
      scrollTo(extent)
      return settle(id)
    }
    if (running.to === extent && topBefore === extentAtTop) return
    animateTo(extent, from, Math.max(performance.now(), running.startTime), () => settle(id))
    // The first frame of an opening still finds its record.
    if (flip) flip = Object.assign(running, flip)
  }

  /** Catches up with a layout that changed under the finger. */
  function afterTouch() {
    const fallbackId = missedRelayout
    missedRelayout = undefined
    if (fallbackId !== undefined) relayout(fallbackId)
  }

  function rest(event?: Event) {
    if (isTouched) restMissed = true
    if (isTouched || flip || closing) return
    const before = state
    const { state: after, effects } = next(state, { type: 'rest', extent: scrollExtent() }, options.config())
    state = initialState(after.extent, after.restingIndex)
    for (const effect of effects) {
      if (effect.type === 'snap') options.onSnap(effect.id, effect.reason, event)
      if (effect.type !== 'dismiss') continue
      closing = 'swipe'
      targetId = null
      options.onDismiss(event)
    }
    const point = points()[state.restingIndex]
    // The driver's own scrolling ends with the same event.
    const hasMoved = after.restingIndex !== before.restingIndex || Math.abs(after.extent - before.extent) >= 1
    if (point && hasMoved) settle(point.id)
    afterTouch()
  }

  function touchStart(event: TouchEvent) {
    const target = targetOf(event) as Element
    if (closing || (target !== host && !options.owns(target))) return
    isTouched = true
    if (!flip) return
    const extent = currentExtent()
    const position = Math.max(0, extent - extentAtTop)
    stopFlip()
    releaseCaught()
    caught = { el: marker(position, 'start'), position }
    host.append(caught.el)
    scrollTo(extent)
    options.onFrame(extent)
    trackScroll()
  }

  function touchEnd(event: TouchEvent) {
    if (!isTouched || event.touches.length > 0) return
    isTouched = false
    const wasDragging = isDragging
    setDragging(false)
    const wasMissed = restMissed
    restMissed = false
    if (caught) {
      const { id } = nearestPoint()
      releaseCaught()
      return snapTo(id, 'swipe')
    }
    if (!options.config().dismissible && host.scrollTop < -LEAST_OVERSCROLL) options.onDismissAttempt(event)
    if (wasMissed) restTimer = setTimeout(rest, REST_DELAY_MS)
    else if (!wasDragging) afterTouch()
  }

  const release = releaseAll([
    on(host, 'scroll', () => {
      clearTimeout(restTimer)
      if (flip || closing) return
      if (caught && isTouched && Math.abs(host.scrollTop - caught.position) > 1) releaseCaught()
      if (isTouched) setDragging(true)
    }),
    on(host, 'scrollend', rest),
    on(host, 'touchstart', touchStart, { passive: true }),
    on(host, 'touchend', touchEnd),
    on(host, 'touchcancel', touchEnd),
  ])

  return {
    open(id, animate) {
      closing = undefined
      targetId = id
      layout()
      const point = pointOf(id)
      if (!point) return
      if (!animate) {
        scrollTo(point.extent)
        return settle(id)
      }
      const time = performance.now() + OPEN_HOLD_MS
      animateTo(point.extent, options.closedExtent(), time, () => settle(id))
      const opening = flip
      if (!opening) return
      requestAnimationFrame((startTime) => {
        if (flip !== opening) return
        opening.startTime = startTime
        opening.animation.startTime = startTime
        options.onMotionStart(startTime)
      })
    },
    close() {
      if (closing === 'call') return
      const from = currentExtent()
      closing = 'call'
      targetId = null
      animateTo(options.closedExtent(), from, performance.now(), () => options.onRest(null))
    },
    snapTo,
    nudge() {
      const point = pointOf(targetId)
      if (closing || !point || matchMedia('(prefers-reduced-motion: reduce)').matches) return
      animateTo(point.extent, point.extent - NUDGE_DISTANCE, performance.now(), () => settle(point.id))
    },
    relayout: (_immediate, fallbackId) => relayout(fallbackId),
    isMoving: () => flip !== undefined || isDragging,
    destroy() {
      release()
      clearTimeout(restTimer)
      stopFlip()
      releaseCaught()
      for (const el of markers) el.remove()
      unlockContent?.()
      setDragging(false)
      sheet.style.removeProperty('top')
      host.style.removeProperty('pointer-events')
    },
  }
}
