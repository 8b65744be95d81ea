import type { ReactNode } from 'react'

export interface ControlSample {
  content: ReactNode
  /** The height of the frame, for samples with popups. By default that of the content. */
  height?: number
  /** Brings the controls into the state to show. */
  play?(): void | Promise<void>
}
