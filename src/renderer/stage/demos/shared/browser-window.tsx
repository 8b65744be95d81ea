/*
 * Puts a browser's toolbar and a `main` with the children into a DemoWindow. The toolbar is only
 * drawn: its icons have no handlers.
 */
import { ArrowLeft, ArrowRight, Lock, PanelLeft, RotateCw, Star } from 'lucide-react'
import type { ComponentProps } from 'react'
import styles from './browser-window.module.css'
import { DemoWindow } from './demo-window.tsx'
import { WindowControls } from './window-controls.tsx'

/**
 * Extending the frame's props lets `width`, `height`, `offset` and `active` go straight through,
 * with DemoWindow's defaults for those left out.
 */
interface BrowserWindowProps extends ComponentProps<typeof DemoWindow> {
  address: string
}

/** The drawn window of a browser with one page. `className` is for the page. */
export const BrowserWindow = ({ address, className, children, ...frame }: BrowserWindowProps) => (
  <DemoWindow {...frame} className={styles.browser}>
    <header className={styles.bar}>
      <WindowControls />
      <PanelLeft size={15} />
      <ArrowLeft size={15} />
      <ArrowRight size={15} />
      <p>
        <Lock size={11} />
        {address}
        <Star size={12} />
      </p>
      <RotateCw size={14} />
    </header>
    <main className={className}>{children}</main>
  </DemoWindow>
)
