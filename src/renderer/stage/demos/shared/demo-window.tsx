import type { ReactNode } from 'react'
import { classNames } from '../../../shared/class-names.ts'
import styles from './demo-window.module.css'

interface DemoWindowProps {
  /** In units of the canvas. The window is centred on it. */
  width: number
  height: number
  /** Moves it sideways from the centre. */
  offset?: number
  /** Jarn is working in the window. */
  active?: boolean
  className?: string
  children: ReactNode
}

/** The frame of a demo's app, which zooms in. It keeps the app's own colours in both themes. */
export const DemoWindow = ({
  width,
  height,
  offset = 0,
  active = false,
  className,
  children,
}: DemoWindowProps) => (
  <div className={styles.place}>
    <div
      className={classNames(styles.window, className)}
      data-active={active || undefined}
      style={{ width, height, translate: `${offset}px` }}
    >
      {children}
    </div>
  </div>
)
