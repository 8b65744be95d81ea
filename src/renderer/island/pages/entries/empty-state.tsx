import type { ReactNode } from 'react'
import { withClass } from '../../../ui/kit/class-names.ts'
import { Button, type ButtonProps } from '../../../ui/kit/controls/button.tsx'
import styles from './entries.module.css'

interface EmptyStateProps {
  title: string
  /** What will stand here, in one or two sentences. */
  about: ReactNode
  /** Suggestions of what to do first. */
  children?: ReactNode
}

/** Stands in place of a list without entries. */
export const EmptyState = ({ title, about, children }: EmptyStateProps) => (
  <div className={styles.empty}>
    <h2>{title}</h2>
    <p>{about}</p>
    {children && <div className={styles.suggestions}>{children}</div>}
  </div>
)

interface EmptyStateSuggestionProps extends ButtonProps {
  /** Its place among the suggestions, from 0. They appear one after another. */
  index: number
}

export const EmptyStateSuggestion = ({ index, className, ...button }: EmptyStateSuggestionProps) => (
  <Button
    className={withClass(styles.suggestion, className)}
    style={{ animationDelay: `${120 + 70 * index}ms` }}
    {...button}
  />
)
