import type { ReactNode } from 'react'
import { classNames } from '../../shared/class-names.ts'
import { Interactive } from '../controls/interactive.tsx'
import styles from './scene-card.module.css'

/** The card of a scene in which the user chooses something. */
export const SceneCard = ({
  title,
  dark = false,
  children,
}: {
  title: string
  /** Dark in both themes. */
  dark?: boolean
  children: ReactNode
}) => (
  <div className={styles.place}>
    <Interactive className={classNames(styles.card, dark && styles.dark)}>
      <h1>{title}</h1>
      {children}
    </Interactive>
  </div>
)
