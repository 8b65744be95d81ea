import { type ComponentProps, useEffect, useState } from 'react'
import { classNames } from '../../../shared/class-names.ts'
import styles from './entrance-card.module.css'

/** A card of Jarn's over a demo. It rises into place when `visible` turns on, and is hidden at once otherwise. */
export function EntranceCard({
  visible = true,
  className,
  ...props
}: ComponentProps<'section'> & { visible?: boolean }) {
  const [isShown, setIsShown] = useState(false)
  useEffect(() => {
    setIsShown(false)
    if (!visible) return
    // One frame in the hidden look, so that there is a transition.
    const frame = requestAnimationFrame(() => setIsShown(true))
    return () => cancelAnimationFrame(frame)
  }, [visible])
  return (
    <section
      className={classNames(styles.card, className)}
      data-shown={(visible && isShown) || undefined}
      inert={!visible}
      {...props}
    />
  )
}
