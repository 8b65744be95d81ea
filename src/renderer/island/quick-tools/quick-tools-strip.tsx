/*
 * Draws a row of tool buttons and, below it, the drawer of the one that is open. A single id in
 * state decides this, so opening one tool closes the other. The drawers are mounted only while
 * open and lose their local state when closed.
 */
import { Clipboard, ListChecks, type LucideIcon, Timer } from 'lucide-react'
import { type ReactNode, useId, useState } from 'react'
import { Button } from '../../ui/kit/controls/button.tsx'
import rows from '../pages/rows/rows.module.css'
import { ClipboardDrawer } from './clipboard-drawer.tsx'
import { PrioritiesDrawer } from './priorities-drawer.tsx'
import styles from './quick-tools.module.css'
import { TimerDrawer } from './timer-drawer.tsx'

interface Tool {
  id: string
  label: string
  Icon: LucideIcon
  /**
   * Gets a function that closes the drawer. Only the timer uses it, to close once something has
   * started.
   */
  drawer(close: () => void): ReactNode
}

const TOOLS: Tool[] = [
  { id: 'next', label: 'Next up', Icon: ListChecks, drawer: () => <PrioritiesDrawer /> },
  { id: 'timer', label: 'Timer', Icon: Timer, drawer: (close) => <TimerDrawer onStarted={close} /> },
  { id: 'clipboard', label: 'Clipboard', Icon: Clipboard, drawer: () => <ClipboardDrawer /> },
]

/** The tools of the day. Each opens its drawer below the row, one at a time. */
export function QuickToolsStrip() {
  // Starts with the 'next' drawer open. The empty string stands for none, so no tool may have it
  // as its id.
  const [openId, setOpenId] = useState('next')
  const drawerId = useId()
  // Undefined when nothing is open, which leaves out the card below.
  const open = TOOLS.find(({ id }) => id === openId)
  return (
    <section className={styles.strip} aria-label="Quick tools">
      <div className={styles.tools}>
        {TOOLS.map(({ id, label, Icon }) => (
          <Button
            key={id}
            aria-expanded={id === openId}
            aria-controls={id === openId ? drawerId : undefined}
            onClick={() => setOpenId(id === openId ? '' : id)}
          >
            <Icon size={14} aria-hidden="true" />
            {label}
          </Button>
        ))}
      </div>
      {open && (
        <div id={drawerId} className={rows.card}>
          {open.drawer(() => setOpenId(''))}
        </div>
      )}
    </section>
  )
}
