import { Sparkles } from 'lucide-react'
import styles from './eyebrow.module.css'

/** The small line above the title of Jarn's cards. */
export const Eyebrow = ({ children }: { children: string }) => (
  <p className={styles.eyebrow}>
    <Sparkles size={15} aria-hidden="true" />
    {children}
  </p>
)
