import { createContext, use } from 'react'
import styles from './shortcut.module.css'
import { formatShortcut } from './shortcuts.ts'

/** The shortcut of the popup trigger around an element. */
export const TriggerShortcut = createContext<string | undefined>(undefined)

/** Shows a shortcut such as "mod+k" as people know it. Screen readers get it from the control that it belongs to. */
export function Shortcut({ keys }: { keys?: string }) {
  const inherited = use(TriggerShortcut)
  const shortcut = keys ?? inherited
  return (
    shortcut && (
      <span className={styles.shortcut} aria-hidden="true" translate="no">
        {formatShortcut(shortcut)}
      </span>
    )
  )
}
