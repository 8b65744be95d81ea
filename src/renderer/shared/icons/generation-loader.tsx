/*
 * Shows a labelled status with a three-by-three set of cells, some of them lit in a moving
 * pattern. The count behind the pattern comes from the caller's `tick` or from a timer of its own,
 * and both pass through the same division into steps.
 */
import './generation-loader.css'
import { type ComponentProps, useEffect, useState } from 'react'
import { classNames } from '../class-names.ts'
import { prefersReducedMotion } from '../reduced-motion.ts'

const STEP_MS = 180
const TICKS_PER_STEP = 3
const CELLS = [0, 1, 2, 3, 4, 5, 6, 7, 8]

interface GenerationLoaderProps extends ComponentProps<'div'> {
  label: string
  /** Drives the animation from outside. Without it the loader counts by itself. */
  tick?: number
  variant?: string
}

export function GenerationLoader({
  label,
  tick,
  variant = 'dots',
  className,
  ...root
}: GenerationLoaderProps) {
  const [ownTick, setOwnTick] = useState(0)
  const driven = tick !== undefined
  // With reduced motion the loader's own count stays at 0 and the pattern stands still, but a
  // `tick` from outside still moves it.
  useEffect(() => {
    if (driven || prefersReducedMotion()) return
    const timer = setInterval(() => setOwnTick((count) => count + TICKS_PER_STEP), STEP_MS)
    return () => clearInterval(timer)
  }, [driven])

  // Three ticks move the pattern one step. Offset 0 lights cells 0, 1 and 5, and offset 1 lights
  // 0, 4 and 5.
  const offset = Math.floor((tick ?? ownTick) / TICKS_PER_STEP)
  return (
    <div
      role="status"
      className={classNames('jarn-generation-loader', className)}
      data-slot="generation-loader"
      data-variant={variant}
      {...root}
    >
      <span className="jarn-generation-loader__grid" aria-hidden="true">
        {CELLS.map((cell) => (
          <i
            key={cell}
            className={classNames(
              'jarn-generation-loader__cell',
              (2 * cell + offset) % 9 < 3 && 'jarn-generation-loader__cell--on',
            )}
          />
        ))}
      </span>
      <span className="jarn-generation-loader__label">{label}</span>
    </div>
  )
}
