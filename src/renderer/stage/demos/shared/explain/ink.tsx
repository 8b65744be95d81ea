/*
 * Draws a polyline from canvas points and keeps the previous points in state, so the stroke stays
 * on screen while it fades after its input empties.
 */
import { useEffect, useState } from 'react'
import type { Point } from '../../../../../shared/desktop/frame.ts'
import { CANVAS } from '../../../../../shared/setup/canvas.ts'
import styles from './ink.module.css'

/**
 * Exported because the circled ask sleeps this long before it clears the loop, which lets the
 * drawing finish.
 */
export const LOOP_DRAW_MS = 1150
const INK_FADE_MS = 600

interface InkProps {
  points: readonly Point[]
  /** Draws the line from its start to its end, as Jarn does. */
  isDrawn?: boolean
}

/** A stroke on the canvas. It fades when its points go. */
export function Ink({ points, isDrawn = false }: InkProps) {
  const [last, setLast] = useState(points)
  useEffect(() => {
    if (points.length > 0) {
      setLast(points)
      return
    }
    // The empty array is the argument passed to setLast. New points within the 600 ms cancel the
    // timer, so it can't wipe their stroke.
    const timer = setTimeout(setLast, INK_FADE_MS, [])
    return () => clearTimeout(timer)
  }, [points])

  const shown = points.length > 0 ? points : last
  if (shown.length < 2) return null
  return (
    <svg
      className={styles.ink}
      viewBox={`0 0 ${CANVAS.width} ${CANVAS.height}`}
      data-fading={points.length === 0 || undefined}
      style={{ transitionDuration: `${INK_FADE_MS}ms` }}
      aria-hidden="true"
    >
      <polyline
        points={shown.map(({ x, y }) => `${x},${y}`).join(' ')}
        pathLength={1}
        className={isDrawn ? styles.drawn : undefined}
        style={isDrawn ? { animationDuration: `${LOOP_DRAW_MS}ms` } : undefined}
      />
    </svg>
  )
}
