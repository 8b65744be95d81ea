import type { CanvasRect } from './anchors.ts'
import styles from './marks.module.css'

interface HighlightProps {
  rect: CanvasRect | null
  radius?: number
  /** The gap between the rectangle and the frame. */
  pad?: number
}

/** Frames a part of the canvas. */
export function Highlight({ rect, radius = 14, pad = 8 }: HighlightProps) {
  if (!rect) return null
  return (
    <div
      className={styles.highlight}
      style={{
        left: rect.x - pad,
        top: rect.y - pad,
        width: rect.w + 2 * pad,
        height: rect.h + 2 * pad,
        borderRadius: radius,
      }}
    />
  )
}
