import { ramp } from '../../motion/ramp.ts'
import { type SpringState, stepSpring } from '../../motion/spring.ts'
import type { Shape } from '../engine/lens.ts'

const OUT = { omega: 13, zeta: 0.62 }
const BACK = { omega: 19, zeta: 1 }
/** The room between the host and its droplet, and the size of the droplet inside the host, as shares of the host's height. */
const GAP = 0.25
const SMALLEST = 0.6
/** Over which distance the droplet hangs together with the host while it leaves, as a share of the host's height. */
const MELT = 0.55
/** From here on a droplet that goes back counts as part of the host again. */
const NEARLY_HOME = 0.15

/** A drop of glass that comes out of the end of a host, and goes back into it. What lies on it has `data-glass-drop`. */
export function createDroplet(host: HTMLElement) {
  const spring: SpringState = { x: 0, v: 0 }
  let written = ''

  /** How far the middle of the droplet is from the end of the host, and its radius. */
  function place() {
    const height = host.offsetHeight
    const share = Math.max(spring.x, 0)
    const radius = (height / 2) * Math.min(SMALLEST + (1 - SMALLEST) * share, 1)
    return { height, share, radius, x: -height / 2 + height * (1 + GAP) * share }
  }

  /** Moves what lies on the droplet. */
  function carry() {
    const { share, x, radius, height } = place()
    const values = [
      `${(x + height / 2).toFixed(1)}px`,
      ((2 * radius) / Math.max(height, 1)).toFixed(3),
      ramp(0.4, 0.9, share).toFixed(3),
    ]
    if (values.join() === written) return
    written = values.join()
    for (const el of host.querySelectorAll<HTMLElement>('[data-glass-drop]'))
      for (const [i, name] of ['x', 'size', 'out'].entries())
        el.style.setProperty(`--glass-drop-${name}`, values[i]!)
  }

  return {
    /** Returns whether it still moves. */
    step(isApart: boolean, dt: number, still: boolean): boolean {
      const target = isApart ? 1 : 0
      if (still) Object.assign(spring, { x: target, v: 0 })
      const isMoving = !still && stepSpring(spring, target, isApart ? OUT : BACK, dt)
      carry()
      return isMoving
    },
    isNearlyHome: () => spring.x < NEARLY_HOME,
    /** How far the glass reaches beyond the end of the host. */
    room: () => (spring.x > 0 ? Math.ceil(place().x + place().radius) : 0),
    /** The droplet beside a body of glass that shows the host. */
    beside(body: Shape, isRtl: boolean): { blob: Shape; melt: number } | undefined {
      if (spring.x <= 0) return
      const { height, share, radius, x } = place()
      const blob = { x: body.x + (isRtl ? -1 : 1) * (body.hx + x), y: body.y, hx: radius, hy: radius, radius }
      // Inside the host it must not show as a bulge.
      const hangs = ramp(0.1, 0.45, share) * (1 - ramp(0.6, 1, share))
      return { blob, melt: Math.max(height * MELT * hangs, 0.01) }
    },
    clear() {
      written = ''
      for (const el of host.querySelectorAll<HTMLElement>('[data-glass-drop]'))
        for (const name of ['x', 'size', 'out']) el.style.removeProperty(`--glass-drop-${name}`)
    },
  }
}
