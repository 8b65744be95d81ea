import { clamp } from '../../../../shared/util/clamp.ts'
import { on, type Release, releaseAll } from '../../kit/kernel/events.ts'
import { rubberBand } from '../../motion/rubber-band.ts'
import { bouncing, type SpringState, stepSpring } from '../../motion/spring.ts'
import { DISABLED } from '../engine/light-presses.ts'

/** Lengths in pixels, periods in seconds. */
const PULL = {
  /** A host up to this size follows every move of the pointer. A larger one moves once the pointer has left it. */
  smallUntil: 180,
  reach: 7,
  reachPerPx: 0.05,
  reachMax: 18,
  resistance: 0.5,
  follow: bouncing(0.2),
  release: bouncing(0.42, 0.45),
  /** How much longer the host gets, for each share of its size that it is pulled. */
  stretch: 0.35,
  /** The same for each pixel per second that the pull changes, and that the page moves the held host. */
  stretchPerSpeed: 0.00012,
  stretchPerDrift: 0.00008,
  stretchMax: 0.07,
  /** How fast the host's own speed is taken up while it is held, and forgotten afterwards, per second. */
  driftIn: 14,
  driftOut: 9,
}

interface Hold {
  id: number
  from: Point
  now: Point
  /** The middle of the host when it was taken hold of, and in the last frame. */
  middle: Point
  last: Point
}

interface Point {
  x: number
  y: number
}

const SIDES = ['x', 'y'] as const

/** Lets a host follow the pointer that holds it, as on a rubber band, and spring back. */
export function createPull(host: HTMLElement, wake: () => void) {
  const offset: Record<'x' | 'y', SpringState> = { x: { x: 0, v: 0 }, y: { x: 0, v: 0 } }
  /** How fast the page moves the host, in pixels per second. */
  const drift: Point = { x: 0, y: 0 }
  let hold: Hold | undefined
  /** The host's own `translate`. */
  let own = ['0px', '0px']

  /** The middle of the host where it stands without the pull. */
  function restingMiddle(): Point {
    const { left, top, width, height } = host.getBoundingClientRect()
    return { x: left + width / 2 - offset.x.x, y: top + height / 2 - offset.y.x }
  }

  function goal(side: 'x' | 'y', size: number, largest: number, middle: Point): number {
    if (!hold) return 0
    const { from, now, middle: before } = hold
    const travel = now[side] - from[side] - (middle[side] - before[side])
    const beyond = now[side] - clamp(now[side], middle[side] - size / 2, middle[side] + size / 2)
    const reach = Math.min(PULL.reach + PULL.reachPerPx * largest, PULL.reachMax)
    return rubberBand(largest <= PULL.smallUntil ? travel : beyond, reach, PULL.resistance)
  }

  function stepDrift(side: 'x' | 'y', middle: Point, dt: number) {
    if (!hold) {
      drift[side] *= Math.exp(-dt * PULL.driftOut)
      if (Math.abs(drift[side]) < 1) drift[side] = 0
      return
    }
    const speed = (middle[side] - hold.last[side]) / Math.max(dt, 0.001)
    drift[side] += (speed - drift[side]) * Math.min(1, dt * PULL.driftIn)
  }

  const end = (event: PointerEvent) => {
    if (event.pointerId !== hold?.id) return
    hold = undefined
    wake()
  }
  const listening = releaseAll([
    on(host, 'pointerdown', ({ button, pointerId, clientX: x, clientY: y }) => {
      if (hold || button !== 0 || host.matches(DISABLED)) return
      if (!host.style.translate) {
        const { translate } = getComputedStyle(host)
        const [across = '0px', down = '0px'] = translate === 'none' ? [] : translate.split(' ')
        own = [across, down]
      }
      const middle = restingMiddle()
      hold = { id: pointerId, from: { x, y }, now: { x, y }, middle, last: middle }
      wake()
    }),
    on(document, 'pointermove', ({ pointerId, clientX: x, clientY: y }) => {
      if (pointerId !== hold?.id) return
      hold.now = { x, y }
      wake()
    }),
    on(document, 'pointerup', end, true),
    on(document, 'pointercancel', end, true),
  ])

  return {
    isHeld: () => hold !== undefined,

    /** Moves the host. Returns whether it still moves, and how much longer and higher it is for the pull. */
    step(dt: number, still: boolean): { isMoving: boolean; stretch: Point } {
      const isAtRest = !hold && SIDES.every((side) => offset[side].x === 0 && drift[side] === 0)
      if (isAtRest || still) {
        for (const side of SIDES) {
          Object.assign(offset[side], { x: 0, v: 0 })
          drift[side] = 0
        }
        host.style.removeProperty('translate')
        return { isMoving: false, stretch: { x: 1, y: 1 } }
      }
      const size = { x: host.offsetWidth, y: host.offsetHeight }
      const largest = Math.max(size.x, size.y, 1)
      const middle = restingMiddle()
      const longer = { x: 0, y: 0 }
      // The page may move a held host without an event.
      let isMoving = hold !== undefined
      for (const side of SIDES) {
        const tune = hold ? PULL.follow : PULL.release
        const to = goal(side, size[side], largest, middle)
        if (stepSpring(offset[side], to, tune, dt, { x: 0.05, v: 1 })) isMoving = true
        stepDrift(side, middle, dt)
        if (drift[side] !== 0) isMoving = true
        const share = Math.abs(offset[side].x) / Math.max(size[side], 1)
        const byPull = PULL.stretch * share + PULL.stretchPerSpeed * Math.abs(offset[side].v)
        longer[side] = Math.min(byPull + PULL.stretchPerDrift * Math.abs(drift[side]), PULL.stretchMax)
      }
      if (hold) hold.last = middle
      const [x, y] = SIDES.map((side, i) => `calc(${own[i]} + ${offset[side].x.toFixed(2)}px)`)
      host.style.translate = `${x} ${y}`
      return {
        isMoving,
        // Longer along the pull, and narrower across it.
        stretch: {
          x: (1 + longer.x) / Math.sqrt(1 + longer.y),
          y: (1 + longer.y) / Math.sqrt(1 + longer.x),
        },
      }
    },

    stop: (() => {
      listening()
      host.style.removeProperty('translate')
    }) satisfies Release,
  }
}
