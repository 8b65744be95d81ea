import styles from './shortcut.module.css'
import { formatShortcut } from './shortcuts.ts'

/** Shows a shortcut such as "mod+k" as people know it. Screen readers get it from the control that it belongs to. */
export const Shortcut = ({ keys }: { keys: string }) => (
  <span className={styles.shortcut} aria-hidden="true" translate="no">
    {formatShortcut(keys)}
  </span>
)
