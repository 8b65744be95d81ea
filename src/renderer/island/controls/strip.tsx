import { type ReactNode, useRef } from 'react'
import { NotchJarnSlot } from '../character/slot.tsx'
import { useMeasuredSize } from '../shell/use-measured-size.ts'
import { NoticeLine } from './notice.tsx'
import styles from './strip.module.css'

interface StripRowProps {
  /** The character's face, where it differs from that of the mode. */
  expression?: number
  /** Stands beside the character. */
  mark?: ReactNode
  /** The controls right of the camera. */
  trail: ReactNode
  children: ReactNode
}

/** One row without a camera cutout. With one, the ends flank the camera and the content goes below it. */
export function StripRow({ expression, mark, trail, children }: StripRowProps) {
  return (
    <div className={styles.row}>
      <div className={styles.lead}>
        <NotchJarnSlot expression={expression} />
        {mark}
      </div>
      <div className={styles.content}>{children}</div>
      <div className={styles.trail}>{trail}</div>
    </div>
  )
}

interface StripProps extends StripRowProps {
  label: string
  /** Takes the full width below the row. */
  below?: ReactNode
  /** Receives the strip's whole height. */
  onSize(height: number): void
}

export function Strip({ label, below, onSize, ...row }: StripProps) {
  const strip = useRef<HTMLElement>(null)
  useMeasuredSize(strip, onSize)
  return (
    <section ref={strip} className={styles.strip} aria-label={label}>
      <div>
        <StripRow {...row} />
        <div className={styles.below}>
          <NoticeLine />
          {below}
        </div>
      </div>
    </section>
  )
}
