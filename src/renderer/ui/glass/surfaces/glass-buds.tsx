import { Children, type ReactNode, useLayoutEffect, useRef } from 'react'
import { ramp } from '../../motion/ramp.ts'
import { type SpringState, stepSpring } from '../../motion/spring.ts'
import { getGlassEngine } from '../engine/engine.ts'
import styles from './glass-buds.module.css'
import { useFollow } from './use-follow.ts'

const OUT = { omega: 13, zeta: 0.68 }
const BACK = { omega: 20, zeta: 1 }
/** How much later each of them leaves than the one before it. All go back at once. */
const STAGGER_S = 0.06
/** Their size inside the first piece, where they must not show at its edge. */
const SMALLEST = 0.5

const middleOf = ({ offsetLeft, offsetTop, offsetWidth, offsetHeight }: HTMLElement) => ({
  x: offsetLeft + offsetWidth / 2,
  y: offsetTop + offsetHeight / 2,
})

/** Puts a bud on its way from the middle of the first piece (0) to its own place (1). */
function place(bud: HTMLElement, first: HTMLElement, share: number) {
  const [from, to] = [middleOf(first), middleOf(bud)]
  const [x, y] = [(from.x - to.x) * (1 - share), (from.y - to.y) * (1 - share)]
  const size = SMALLEST + (1 - SMALLEST) * share
  bud.style.transform =
    share === 1 ? '' : `translate(${x.toFixed(1)}px, ${y.toFixed(1)}px) scale(${size.toFixed(3)})`
  bud.style.visibility = share === 0 ? 'hidden' : ''
  bud.style.setProperty('--glass-drop-out', ramp(0.55, 0.95, share).toFixed(3))
}

/** Pieces of glass in a row. All but the first come out of it like drops while `areOut`, and go back into it. */
export function GlassBuds({ areOut, children }: { areOut: boolean; children: ReactNode }) {
  const root = useRef<HTMLSpanElement>(null)
  const springs = useRef(new WeakMap<Element, SpringState>())
  const follow = useFollow()
  const count = Children.count(children)

  // biome-ignore lint/correctness/useExhaustiveDependencies: a bud that joins has to be put into its place
  useLayoutEffect(() => {
    const [first, ...buds] = [...root.current!.children] as HTMLElement[]
    const target = areOut ? 1 : 0
    const moving = buds.map((el) => {
      // The first render shows where they belong.
      const spring = springs.current.get(el) ?? { x: target, v: 0 }
      springs.current.set(el, spring)
      place(el, first!, spring.x)
      return { el, spring }
    })
    const engine = getGlassEngine()
    if (!engine || matchMedia('(prefers-reduced-motion: reduce)').matches) {
      for (const { el, spring } of moving) {
        Object.assign(spring, { x: target, v: 0 })
        place(el, first!, target)
      }
      return
    }
    for (const { el } of moving) follow(el.querySelector<HTMLElement>('[data-glass-host]') ?? undefined)
    let age = 0
    return engine.drive((dt) => {
      age += dt
      const stillMoving = moving.map(({ el, spring }, i) => {
        if (areOut && age < i * STAGGER_S) return true
        const isMoving = stepSpring(spring, target, areOut ? OUT : BACK, dt)
        place(el, first!, spring.x)
        return isMoving
      })
      return stillMoving.some(Boolean)
    })
  }, [areOut, count, follow])

  const [first, ...buds] = Children.toArray(children)
  return (
    <span ref={root} className={styles.buds}>
      {first}
      {buds.map((bud, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a bud is its place in the row
        <span key={i} className={styles.bud} inert={!areOut}>
          {bud}
        </span>
      ))}
    </span>
  )
}
