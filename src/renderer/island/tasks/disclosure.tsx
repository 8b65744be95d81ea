import { ChevronRight } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import styles from './disclosure.module.css'

interface DisclosureProps {
  summary: string
  /** Stands at the end of the line. */
  aside?: string
  children: ReactNode
}

/** Folded text. Its content is drawn only while it is open. */
export function Disclosure({ summary, aside, children }: DisclosureProps) {
  const [isOpen, setOpen] = useState(false)
  return (
    <details
      className={styles.disclosure}
      onToggle={({ currentTarget, target }) => {
        // The event of a disclosure inside this one arrives here as well.
        if (target === currentTarget) setOpen(currentTarget.open)
      }}
    >
      <summary>
        <ChevronRight size={12} aria-hidden="true" />
        <span>{summary}</span>
        {aside && <small>{aside}</small>}
      </summary>
      {isOpen && children}
    </details>
  )
}
