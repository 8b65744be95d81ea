import type { ReactNode } from 'react'
import { classNames } from '../../../shared/class-names.ts'
import styles from './demo-window.module.css'

interface DemoWindowProps {
  /** In units of the canvas. The window is centred on it. */
  width: number
  height: number
  /** Jarn is working in the window. */
  active?: boolean
  className?: string
  children: ReactNode
}

/** The frame of a demo's app, which zooms in. It keeps the app's own colours in both themes. */
export const DemoWindow = ({ width, height, active = false, className, children }: DemoWindowProps) => (
  <div className={styles.place}>
    <div
      className={classNames(styles.window, className)}
      data-active={active || undefined}
      style={{ width, height }}
    >
      {children}
    </div>
  </div>
)
