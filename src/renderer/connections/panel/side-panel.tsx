import { ChevronLeft } from 'lucide-react'
import { type ReactNode, useEffect, useRef } from 'react'
import { Dialog, DialogClose, DialogContent, DialogTitle } from '../../ui/kit/popups/dialog.tsx'
import styles from './panel.module.css'

/** Slides in from the right, over the list. */
export const SidePanel = ({
  open,
  close,
  children,
}: {
  open: boolean
  close(): void
  children: ReactNode
}) => (
  <Dialog open={open} onOpenChange={(isOpen) => !isOpen && close()}>
    <DialogContent className={styles.panel}>{children}</DialogContent>
  </Dialog>
)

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
export const Fault = ({ children }: { children: ReactNode }) =>
  children ? (
    <p role="alert" className={styles.fault}>
      {children}
    </p>
  ) : null
