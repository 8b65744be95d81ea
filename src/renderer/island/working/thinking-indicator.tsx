/*
 * Draws a label with optional bars before it and an optional elapsed time after it.
 */
import type { ComponentProps } from 'react'
import { classNames } from '../../shared/class-names.ts'
import { Shimmer } from '../controls/shimmer.tsx'
import styles from './working.module.css'

interface ThinkingIndicatorProps extends ComponentProps<'span'> {
  label: string
  elapsed?: string
  /** Animates the mark and makes the label shimmer. */
  active?: boolean
  /**
   * Puts the bars of `ThinkingMark` before the label.
   */
  dot?: boolean
}

/** Three bars that rise and fall while `active`. */
export const ThinkingMark = ({ active = true }: { active?: boolean }) => (
  <span className={styles.mark} data-active={active} aria-hidden="true">
    <i />
    <i />
    <i />
  </span>
)

/**
 * Other span attributes go to the root after its own, so a caller can override `data-slot`, while
 * `className` is taken out first and merged. The label is keyed by its text, so a new text gets a
 * new element instead of changing the old one.
 */
export function ThinkingIndicator(props: ThinkingIndicatorProps) {
  const { label, elapsed, active = true, dot = true, className, ...root } = props
  return (
    <span className={classNames(styles.indicator, className)} data-slot="thinking-indicator" {...root}>
      {dot && <ThinkingMark active={active} />}
      <span key={label} className={styles.label}>
        {active ? <Shimmer text={label} /> : label}
      </span>
      {elapsed && <span className={styles.elapsed}>{elapsed}</span>}
    </span>
  )
}
