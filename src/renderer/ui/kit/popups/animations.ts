import { once, type Release, releaseAll } from '../kernel/events.ts'

/** Added to the computed length of an animation before the kit stops waiting for it. */
const GRACE_MS = 50

const TIMES = [
  ['transitionDuration', 'transitionDelay', undefined],
  ['animationDuration', 'animationDelay', 'animationIterationCount'],
] as const

type TimingStyle = Partial<Record<Exclude<(typeof TIMES)[number][number], undefined>, string>>

const numbersIn = (list = '') => list.split(',').map((time) => Number.parseFloat(time) || 0)

/** The longest transition or animation of a computed style in milliseconds. An endless one counts once. */
export function durationOf(style: TimingStyle): number {
  const ends = TIMES.flatMap(([duration, delay, count]) => {
    const delays = numbersIn(style[delay])
    const counts = numbersIn(count && style[count])
    return numbersIn(style[duration]).map(
      (seconds, i) => (seconds * (counts[i % counts.length] || 1) + delays[i % delays.length]!) * 1000,
    )
  })
  return Math.max(0, ...ends)
}

const timeLeft = (animation: Animation) => {
  const { endTime, localTime } = animation.effect?.getComputedTiming() ?? {}
  return typeof endTime === 'number' && Number.isFinite(endTime) ? endTime - Number(localTime ?? 0) : 0
}

/** Calls `done` once everything that is animated inside the element now has ended. */
function whenFinished(el: HTMLElement, done: () => void): Release {
  // A paused animation never ends.
  const animations = el.getAnimations({ subtree: true }).filter(({ playState }) => playState !== 'paused')
  let timer: ReturnType<typeof setTimeout> | undefined
  let stopped = false
  const finish = once(() => {
    clearTimeout(timer)
    if (!stopped) done()
  })
  if (animations.length > 0) {
    const longest = Math.max(durationOf(getComputedStyle(el)), ...animations.map(timeLeft))
    timer = setTimeout(finish, longest + GRACE_MS)
  }
  // A cancelled animation rejects.
  void Promise.allSettled(animations.map(({ finished }) => finished)).then(finish)
  return () => {
    stopped = true
    clearTimeout(timer)
  }
}

/** What is still to be put back after the last exit of an element. */
const endings = new WeakMap<Element, Release>()

/** The transitions of an element, its pseudo-elements and its content. */
const transitionsIn = (el: HTMLElement) =>
  el.getAnimations({ subtree: true }).flatMap((animation) => {
    if (!(animation instanceof CSSTransition)) return []
    const { target, pseudoElement } = animation.effect as KeyframeEffect
    return { animation, target, pseudoElement, property: animation.transitionProperty }
  })

type Moving = ReturnType<typeof transitionsIn>[number]

const isContinued = (a: Moving, b: Moving) =>
  a.target === b.target && a.pseudoElement === b.pseudoElement && a.property === b.property

/**
 * Marks an element with `data-starting-style` for its first frame, so that its style sheet can transition from there.
 * Returns a cancel.
 */
export function animateIn(el: HTMLElement, done?: () => void): Release {
  endings.get(el)?.()
  const before = transitionsIn(el)
  el.dataset.startingStyle = ''
  // The element and its content jump to their starting style. They don't move there.
  if (!before.some(({ target, pseudoElement }) => target === el && !pseudoElement))
    for (const moving of transitionsIn(el))
      if (!before.some((each) => isContinued(each, moving))) moving.animation.finish()

  let timer: ReturnType<typeof setTimeout> | undefined
  let stopWaiting: Release | undefined
  const frame = requestAnimationFrame(() => {
    timer = setTimeout(() => {
      delete el.dataset.startingStyle
      if (done) stopWaiting = whenFinished(el, done)
    })
  })
  return () => {
    cancelAnimationFrame(frame)
    clearTimeout(timer)
    stopWaiting?.()
    delete el.dataset.startingStyle
  }
}

/** Marks an element with `data-ending-style` and makes it inert. Returns the clean-up. */
function markEnding(el: HTMLElement): Release {
  endings.get(el)?.()
  const wasInert = el.inert
  delete el.dataset.startingStyle
  el.dataset.endingStyle = ''
  el.inert = true
  let isOthers = false
  const othersWrites = new MutationObserver(() => {
    isOthers = true
  })
  othersWrites.observe(el, { attributeFilter: ['inert'] })
  return once(() => {
    endings.delete(el)
    delete el.dataset.endingStyle
    isOthers ||= othersWrites.takeRecords().length > 0
    othersWrites.disconnect()
    if (!isOthers) el.inert = wasInert
  })
}

/**
 * Marks elements with `data-ending-style` and makes them inert until the animations of all have ended, then calls `done`.
 * Returns a cancel, which also takes the marks away.
 */
export function animateOut(els: readonly HTMLElement[], done: () => void): Release {
  const cleanUps = els.map(markEnding)
  const cleanUp = releaseAll(cleanUps)
  let running = els.length
  const stopWaiting = els.map((el) =>
    whenFinished(el, () => {
      running -= 1
      if (running > 0) return
      for (const [i, each] of els.entries()) endings.set(each, cleanUps[i]!)
      done()
      // The ending style stays until the caller has hidden the elements.
      requestAnimationFrame(() => requestAnimationFrame(cleanUp))
    }),
  )
  return () => {
    for (const stop of stopWaiting) stop()
    cleanUp()
  }
}
