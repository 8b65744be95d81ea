import type { CrewFocusReport, WorkerAction } from '../../../shared/crews/focus-report.ts'

/** Records whether a crew takes the user's focus or moves the pointer. */
export interface FocusWatch {
  noteAction(action: Omit<WorkerAction, 'at'>): void
  report(): CrewFocusReport
  /** Later calls return the same. */
  stop(): Promise<CrewFocusReport>
}

/** `folder` is the crew's, in which the watch writes its file. */
export type StartFocusStealWatch = (crewId: string, folder: string) => FocusWatch
