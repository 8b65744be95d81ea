import { on, type Release, releaseAll } from '../../kit/kernel/events.ts'
import { type SpringState, stepSpring } from '../../motion/spring.ts'

const PRESSED = 1.08
const HOVERED = 1.04
/** A wide host grows by no more than this. */
const MOST_GROWTH_PX = 6
const SWELL = { omega: 24, zeta: 0.62 }

/** Makes a host swell under the pointer. */
export function createHostMotion(host: HTMLElement, wake: () => void) {
  const scale: SpringState = { x: 1, v: 0 }
  let isPressed = false
  let isHovered = false

  const target = () => {
    const cap = 1 + MOST_GROWTH_PX / Math.max(host.offsetWidth, 1)
    if (isPressed) return Math.min(PRESSED, cap)
    return isHovered ? Math.min(HOVERED, cap) : 1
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
    host.style.removeProperty('scale')
  }
  return {
    step(dt: number, still: boolean): boolean {
      if (still) Object.assign(scale, { x: 1, v: 0 })
      const isMoving = !still && stepSpring(scale, target(), SWELL, dt)
      if (scale.x === 1) host.style.removeProperty('scale')
      else host.style.scale = scale.x.toFixed(4)
      return isMoving
    },
    stop,
  }
}
