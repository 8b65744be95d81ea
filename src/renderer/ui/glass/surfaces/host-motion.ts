import { on, type Release, releaseAll } from '../../kit/kernel/events.ts'
import { type SpringState, stepSpring } from '../../motion/spring.ts'
import { DISABLED } from '../engine/light-presses.ts'
import { createPull } from './host-pull.ts'

/** How much the host grows, as a share of its width and in pixels at most. Only a pressed one reaches its neighbours. */
const PRESSED = { share: 0.08, most: 8 }
const HOVERED = { share: 0.04, most: 3 }
const SWELL = { omega: 24, zeta: 0.62 }
/** A greeting is a press of this length, and a nod the pointer's visit. */
const GREETING_S = 0.16
const NOD_S = 0.14
/** The speed that a greeting gives to the two sides of the host's content. */
const KICK = { x: 24, y: 20 }
const SWAY = { x: { omega: 19, zeta: 0.5 }, y: { omega: 23, zeta: 0.5 } }
/** How much a greeting squashes the content, and how fast that comes and goes, per second. */
const BEND = { most: 0.08, in: 30, out: 5 }
/** How fast the content follows the host, per second, when the host grows and when it shrinks. */
const FOLLOW = { even: 4, back: 12 }

/** Squashes and stretches the content of a host while it greets. */
function createBend(host: HTMLElement) {
  const growth: Record<'x' | 'y', SpringState> = { x: { x: 0, v: 0 }, y: { x: 0, v: 0 } }
  let bend = 0
  let follower = 0

  function rest() {
    for (const spring of [growth.x, growth.y]) Object.assign(spring, { x: 0, v: 0 })
    bend = 0
    follower = 0
    host.style.removeProperty('--glass-bend')
  }
  return {
    kick() {
      growth.x.v += KICK.x
      growth.y.v += KICK.y
    },
    /** Returns whether it still moves. */
    step(isGreeting: boolean, level: number, dt: number): boolean {
      const isGrowing = [
        stepSpring(growth.x, level, SWAY.x, dt),
        stepSpring(growth.y, level, SWAY.y, dt),
      ].some(Boolean)
      const near = (from: number, to: number, rate: number) => from + (to - from) * Math.min(1, dt * rate)
      bend = near(bend, isGreeting ? 1 : 0, isGreeting ? BEND.in : BEND.out)
      if (!isGreeting && bend < 0.004) bend = 0
      follower = near(follower, level, level > follower ? FOLLOW.even : FOLLOW.back)
      if (bend === 0) {
        host.style.removeProperty('--glass-bend')
        return isGrowing
      }
      const depth = bend * BEND.most
      // A wide host is squashed by as many pixels as a narrow one.
      const ratio = host.offsetHeight / Math.max(host.offsetWidth, 1)
      const x = 1 + depth * (growth.x.x - follower) * ratio
      const y = 1 + depth * (growth.y.x - follower)
      host.style.setProperty('--glass-bend', `${x.toFixed(4)} ${y.toFixed(4)}`)
      return true
    },
    rest,
  }
}

/** Makes a host swell under the pointer. With `canPull` it also follows a pointer that holds it. */
export function createHostMotion(host: HTMLElement, wake: () => void, canPull: boolean) {
  const pull = canPull ? createPull(host, wake) : undefined
  const scale: SpringState = { x: 1, v: 0 }
  let isPressed = false
  let isHovered = false
  let greeting = 0
  let nodding = 0
  const bend = createBend(host)

  const grownBy = ({ share, most }: typeof PRESSED) =>
    1 + Math.min(share, most / Math.max(host.offsetWidth, 1))
  const target = () => {
    if (isPressed || greeting > 0 || pull?.isHeld()) return grownBy(PRESSED)
    return isHovered || nodding > 0 ? grownBy(HOVERED) : 1
  }
  const set = (next: { pressed?: boolean; hovered?: boolean }) => {
    isPressed = next.pressed ?? isPressed
    isHovered = next.hovered ?? isHovered
    wake()
  }

  const listening = releaseAll([
    on(host, 'pointerdown', ({ button }) => {
      if (button === 0 && !host.matches(DISABLED)) set({ pressed: true })
    }),
    on(host, 'pointerup', () => set({ pressed: false })),
    on(host, 'pointercancel', () => set({ pressed: false })),
    on(host, 'pointerenter', ({ pointerType }) => {
      if (pointerType === 'mouse' && !host.matches(DISABLED)) set({ hovered: true })
    }),
    on(host, 'pointerleave', () => set({ pressed: false, hovered: false })),
  ])

  const stop: Release = () => {
    listening()
    pull?.stop()
    bend.rest()
    host.style.removeProperty('scale')
  }
  return {
    step(dt: number, still: boolean): boolean {
      if (still) {
        Object.assign(scale, { x: 1, v: 0 })
        greeting = 0
        nodding = 0
        bend.rest()
      }
      const level = isHovered || greeting > 0 || nodding > 0 ? 1 : 0
      const isBending = !still && bend.step(greeting > 0, level, dt)
      const isSwelling = !still && stepSpring(scale, target(), SWELL, dt)
      const isBusy = greeting > 0 || nodding > 0
      greeting = Math.max(0, greeting - dt)
      nodding = Math.max(0, nodding - dt)
      const pulled = pull?.step(dt, still)
      const [x, y] = [scale.x * (pulled?.stretch.x ?? 1), scale.x * (pulled?.stretch.y ?? 1)]
      if (x === 1 && y === 1) host.style.removeProperty('scale')
      else host.style.scale = `${x.toFixed(4)} ${y.toFixed(4)}`
      return isSwelling || isBending || isBusy || (pulled?.isMoving ?? false)
    },
    isPressed: () => isPressed,
    /** Swells the host briefly, and shakes its content. */
    greet() {
      greeting = GREETING_S
      bend.kick()
      wake()
    },
    /** Swells the host briefly, as if the pointer had passed over it. */
    nod() {
      nodding = NOD_S
      wake()
    },
    stop,
  }
}
