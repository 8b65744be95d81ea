import type { Point } from '../../../shared/desktop/frame.ts'
import styles from './marks.module.css'

/** A drawing of a mouse pointer, with its tip at `p`. The user's own pointer never moves. */
export function DrawnPointer({ p, label = '' }: { p: Point | null; label?: string }) {
  if (!p) return null
  return (
    <div className={styles.pointer} style={{ translate: `${p.x}px ${p.y}px` }}>
      <svg width="28" height="34" viewBox="0 0 28 34" aria-hidden="true">
        <path
          d="M3 2.5v23l5.8-5.3 3.7 9.3 4.9-2-3.7-9.1 8-.8Z"
          fill="#000"
          stroke="#fff"
          strokeWidth="2"
          strokeLinejoin="round"
        />
      </svg>
      {label && <span>{label}</span>}
    </div>
  )
}
