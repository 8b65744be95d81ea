import type { ComponentProps } from 'react'
import { classNames } from '../../shared/class-names.ts'
import styles from './button.module.css'

interface ButtonProps extends ComponentProps<'button'> {
  /** "ink" marks the main action, "plain" has no background until it is hovered. */
  tone?: 'ink' | 'quiet' | 'plain'
  small?: boolean
}

export function Button({ tone = 'quiet', small, className, ...props }: ButtonProps) {
  const classes = classNames(styles.button, styles[tone], small && styles.small, className)
  return <button type="button" className={classes} {...props} />
}

/** A round button that holds one glyph. `label` is its accessible name and its default tooltip. */
export function IconButton({ label, tone = 'plain', className, ...props }: ButtonProps & { label: string }) {
  return (
    <Button
      tone={tone}
      className={classNames(styles.round, className)}
      aria-label={label}
      title={label}
      {...props}
    />
  )
}
