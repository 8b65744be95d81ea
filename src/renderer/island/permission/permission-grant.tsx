/*
 * Lays out one request for access: what is asked for, by whom, and the lines that say what it
 * allows, followed by the caller's own children and an optional button. It keeps no state, so a
 * change of label or feedback has to come in through the props.
 */
import type { ComponentProps } from 'react'
import { classNames } from '../../shared/class-names.ts'
import { KeyRoundIcon } from '../../shared/icons/line-icons.tsx'
import { Button } from '../../ui/kit/controls/button.tsx'
import text from '../controls/text.module.css'
import styles from './permission.module.css'

interface PermissionGrantProps extends ComponentProps<'div'> {
  capability: string
  requester: string
  /**
   * Each line also serves as its React key, so the lines of one grant must differ.
   */
  reach: string[]
  tag?: string
  actionLabel: string
  /** Without it there is no button. */
  onAction?(): void
  /**
   * Gives the button the quiet tone in place of the ink one, for a grant that should not compete
   * with a more pressing one.
   */
  quiet?: boolean
}

export function PermissionGrant(props: PermissionGrantProps) {
  // What is left in root goes to the outer div after its own attributes, so a data-slot from the
  // caller replaces the default. The class name is taken out first, because it is to be merged and
  // not to replace the grant's own.
  const { capability, requester, reach, tag, actionLabel, onAction, quiet, className, children, ...root } =
    props
  return (
    <div className={classNames(styles.grant, className)} data-slot="permission-grant" {...root}>
      <div className={styles.head}>
        <span className={styles.key}>
          <KeyRoundIcon />
        </span>
        <div>
          <h2>
            {capability} {tag && <span className={text.tag}>{tag}</span>}
          </h2>
          <p className={styles.caption}>requested by {requester}</p>
        </div>
      </div>
      <div>
        <p className={styles.caption}>this grants</p>
        <ul className={styles.reach}>
          {reach.map((line) => (
            <li key={line}>{line}</li>
          ))}
        </ul>
      </div>
      {children}
      {onAction && (
        <Button tone={quiet ? 'quiet' : 'ink'} onClick={onAction}>
          {actionLabel}
        </Button>
      )}
    </div>
  )
}
