import { type ReactNode, useId } from 'react'
import { BareButton } from '../../../ui/kit/controls/button.tsx'
import { ChevronRightIcon } from '../rows/icons.tsx'
import styles from './entries.module.css'

interface EntryRowProps {
  title: string
  /** Stands after the title, on the same line. */
  facts?: ReactNode
  /** Stands below the title. */
  below?: ReactNode
  /** Buttons beside the part that opens the row. */
  control?: ReactNode
  /** Stands out from the other rows. */
  isMarked?: boolean
  isOpen: boolean
  onToggle(): void
  /** The pointer or the focus came to the row, or left it. */
  onPoint?(isPointed: boolean): void
  /** Shown while the row is open. */
  children: ReactNode
}

/** One entry of a list. It opens where it stands. */
export function EntryRow({ title, facts, below, control, isMarked, isOpen, ...props }: EntryRowProps) {
  const { onToggle, onPoint, children } = props
  const id = useId()
  return (
    <li
      className={styles.entry}
      data-open={isOpen}
      data-marked={isMarked}
      onPointerEnter={() => onPoint?.(true)}
      onPointerLeave={() => onPoint?.(false)}
      onFocus={() => onPoint?.(true)}
      onBlur={() => onPoint?.(false)}
    >
      <div className={styles.head}>
        <BareButton
          className={styles.toggle}
          aria-expanded={isOpen}
          aria-controls={isOpen ? id : undefined}
          onClick={onToggle}
        >
          <ChevronRightIcon />
          <span className={styles.title} title={title}>
            {title}
          </span>
          {facts}
          {below && <span className={styles.belowTitle}>{below}</span>}
        </BareButton>
        {control}
      </div>
      {isOpen && (
        <div id={id} className={styles.body}>
          {children}
        </div>
      )}
    </li>
  )
}
