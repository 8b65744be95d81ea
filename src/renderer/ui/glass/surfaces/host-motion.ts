import { on, type Release, releaseAll } from '../../kit/kernel/events.ts'
import { type SpringState, stepSpring } from '../../motion/spring.ts'
import { createPull } from './host-pull.ts'

/** How much the host grows, as a share of its width and in pixels at most. Only a pressed one reaches its neighbours. */
const PRESSED = { share: 0.08, most: 8 }
const HOVERED = { share: 0.04, most: 3 }
const SWELL = { omega: 24, zeta: 0.62 }
/** A greeting is a press of this length. */
const GREETING_S = 0.16

/** Makes a host swell under the pointer. With `canPull` it also follows a pointer that holds it. */
export function createHostMotion(host: HTMLElement, wake: () => void, canPull: boolean) {
  const pull = canPull ? createPull(host, wake) : undefined
  const scale: SpringState = { x: 1, v: 0 }
  let isPressed = false
  let isHovered = false
  let greeting = 0

  const grownBy = ({ share, most }: typeof PRESSED) =>
    1 + Math.min(share, most / Math.max(host.offsetWidth, 1))
  const target = () => {
    if (isPressed || greeting > 0 || pull?.isHeld()) return grownBy(PRESSED)
    return isHovered ? grownBy(HOVERED) : 1
  }
  const set = (next: { pressed?: boolean; hovered?: boolean }) => {
    isPressed = next.pressed ?? isPressed
    isHovered = next.hovered ?? isHovered
    wake()
  }

  const listening = releaseAll([
    on(host, 'pointerdown', ({ button }) => {
      if (button === 0 && !host.matches(':disabled, [aria-disabled="true"]')) set({ pressed: true })
    }),
    on(host, 'pointerup', () => set({ pressed: false })),
    on(host, 'pointercancel', () => set({ pressed: false })),
    on(host, 'pointerenter', ({ pointerType }) => {
      if (pointerType === 'mouse' && !host.matches(':disabled, [aria-disabled="true"]'))
        set({ hovered: true })
    }),
    on(host, 'pointerleave', () => set({ pressed: false, hovered: false })),
  ])

  const stop: Release = () => {
    listening()
    pull?.stop()
    host.style.removeProperty('scale')
  }
  return {
    step(dt: number, still: boolean): boolean {
      if (still) Object.assign(scale, { x: 1, v: 0 })
      const isSwelling = !still && (stepSpring(scale, target(), SWELL, dt) || greeting > 0)
      greeting = still ? 0 : Math.max(0, greeting - dt)
      const pulled = pull?.step(dt, still)
      const [x, y] = [scale.x * (pulled?.stretch.x ?? 1), scale.x * (pulled?.stretch.y ?? 1)]
      if (x === 1 && y === 1) host.style.removeProperty('scale')
      else host.style.scale = `${x.toFixed(4)} ${y.toFixed(4)}`
      return isSwelling || (pulled?.isMoving ?? false)
    },
    /** Swells the host briefly. */
    greet() {
      greeting = GREETING_S
      wake()
    },
    stop,
  }
}
