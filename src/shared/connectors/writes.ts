import type { WriteFieldRow } from '../island/records.ts'

/** How a write to a service ended. Nothing was written unless it was approved. */
export type WriteDecision =
  | 'approved'
  | 'declined'
  | 'timeout'
  /** Changes are off for the connection. */
  | 'writes_off'
  /** The question could not be shown. */
  | 'no_surface'
  /** Jarn is quitting. */
  | 'closed'

export interface WriteFieldEdit {
  path: WriteFieldRow['path']
  value: string
}
