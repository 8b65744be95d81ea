import type { ReactNode } from 'react'
import styles from './halves.module.css'

interface HalvesProps {
  children: ReactNode
  /** What stands in the sky. */
  sky: ReactNode
}

/** A step of the card: the controls on the left, and a panel of sky on the right. */
export const Halves = ({ children, sky }: HalvesProps) => (
  <div className={styles.halves}>
    <section className={styles.words}>{children}</section>
    <aside className={styles.sky}>{sky}</aside>
  </div>
)
