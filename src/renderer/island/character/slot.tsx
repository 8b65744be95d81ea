import { classNames } from '../../shared/class-names.ts'
import styles from './slot.module.css'

interface NotchJarnSlotProps {
  className?: string
  /** The number of the face to show here. A slot with a face has priority. */
  expression?: number
  reaction?: string
}

/** Marks a place where the notch character may sit. */
export function NotchJarnSlot({ className, expression, reaction }: NotchJarnSlotProps) {
  return (
    <span
      className={classNames('notch-jarn-slot', styles.slot, className)}
      aria-hidden="true"
      data-notch-jarn-slot=""
      data-jarn-expression={expression}
      data-jarn-priority={expression === undefined ? undefined : ''}
      data-jarn-reaction={reaction}
    />
  )
}

/** The character in a card's title row. */
export const JarnGlyph = (props: Omit<NotchJarnSlotProps, 'className'>) => (
  <NotchJarnSlot className="notch-jarn-slot--glyph" {...props} />
)
