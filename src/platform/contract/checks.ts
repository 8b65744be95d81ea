import { applicationChecks } from './application.ts'
import type { Check } from './check.ts'
import { messageChecks } from './messages.ts'
import { pageChecks } from './pages.ts'
import { pictureChecks } from './pictures.ts'
import { systemChecks } from './system.ts'
import { windowChecks } from './windows.ts'

export const checks: Check[] = [
  ...applicationChecks,
  ...systemChecks,
  ...windowChecks,
  ...messageChecks,
  ...pageChecks,
  ...pictureChecks,
]

/** This check ends the process, so it runs last. */
export const quitCheck = 'quitting closes the windows between its events'

/** One line of the report. */
export interface Outcome {
  name: string
  failure?: string
  /** Why this machine can't run the check. */
  skipped?: string
}
