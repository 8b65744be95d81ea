import { type ReactNode, useId } from 'react'
import styles from './rows.module.css'

interface ProfileSectionProps {
  title: string
  /** Rows, or anything else that fits into a card. */
  children: ReactNode
}

/** A heading above a card of rows. */
export function ProfileSection({ title, children }: ProfileSectionProps) {
  const id = useId()
  return (
    <section className={styles.section} aria-labelledby={id}>
      <h2 id={id}>{title}</h2>
      <div className={styles.card}>{children}</div>
    </section>
  )
}
