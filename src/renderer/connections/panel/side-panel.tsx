import { ChevronLeft } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { Dialog, DialogClose, DialogContent, DialogTitle } from '../../ui/kit/popups/dialog.tsx'
import styles from './panel.module.css'

interface SidePanelProps {
  open: boolean
  close(): void
  children: ReactNode
}

/** Slides in from the right, over the list, or from below on a narrow touch screen. */
export function SidePanel({ open, close, children }: SidePanelProps) {
  // A service that was removed has no page any more, but its panel still slides out.
  const [last, setLast] = useState(children)
  if (open && children !== last) setLast(children)
  return (
    <Dialog presentation="auto" open={open} onOpenChange={(isOpen) => !isOpen && close()}>
      <DialogContent className={styles.panel}>{open ? children : last}</DialogContent>
    </Dialog>
  )
}

interface PanelPageProps {
  title: string
  mark?: ReactNode
  subtitle?: ReactNode
  children: ReactNode
}

/** What the panel shows. A page that replaces another takes the focus. */
export function PanelPage({ title, mark, subtitle, children }: PanelPageProps) {
  const page = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (document.activeElement === document.body) page.current?.focus()
  }, [])
  return (
    <div ref={page} tabIndex={-1} className={styles.page}>
      <DialogClose tone="plain" small className={styles.back}>
        <ChevronLeft size={14} aria-hidden="true" />
        All connections
      </DialogClose>
      <header className={styles.header}>
        {mark}
        <div>
          <DialogTitle>{title}</DialogTitle>
          {subtitle}
        </div>
      </header>
      {children}
    </div>
  )
}

/** A sentence about a failure. Screen readers say it at once. */
const scrollIntoView = (el: HTMLElement | null) => el?.scrollIntoView({ block: 'nearest' })

export const Fault = ({ children }: { children: ReactNode }) =>
  children ? (
    <p ref={scrollIntoView} role="alert" className={styles.fault}>
      {children}
    </p>
  ) : null
