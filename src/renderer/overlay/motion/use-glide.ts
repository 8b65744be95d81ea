import { useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { distance, type Point } from '../../../shared/desktop/frame.ts'
import { prefersReducedMotion } from '../../shared/reduced-motion.ts'
import { type MoveRequest, planMove, sampleAt } from './plan.ts'

/**
 * Returns a point that flies to `goal` from wherever it is drawn. It jumps to the first goal, and while `move` is
 * null. Frames are requested only during a flight.
 */
export function useGlide({ x, y }: Point, move: Pick<MoveRequest, 'seed' | 'target'> | null): Point {
  const [drawn, setDrawn] = useState({ x, y })
  const latest = useRef(drawn)
  const plan = useEffectEvent((to: Point) => {
    const from = latest.current
    return move && distance(from, to) >= 1
      ? planMove({ ...move, from, to, reducedMotion: prefersReducedMotion() })
      : null
  })

  useLayoutEffect(() => {
    function draw(point: Point): void {
      latest.current = point
      setDrawn(point)
    }
    const trajectory = plan({ x, y })
    if (!trajectory) return draw({ x, y })
    const startedAt = performance.now()
    let frame = requestAnimationFrame(function step() {
      const t = (performance.now() - startedAt) / 1000
      draw(sampleAt(trajectory, t))
      if (t < trajectory.samples.at(-1)!.t) frame = requestAnimationFrame(step)
    })
    return () => cancelAnimationFrame(frame)
  }, [x, y])

  return drawn
}
