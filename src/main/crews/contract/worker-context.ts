import type { BrowserFallback } from '../../../shared/crews/crew.ts'
import type { TaskCrewLink } from '../../../shared/tasks/task.ts'
import type { LeaseHolder } from '../../leases/surface-leases.ts'
import type { FocusWatch } from './focus-watch.ts'
import type { SplitScreen } from './screen.ts'

/** What a worker's task reports to its crew. */
export type CrewRuntimeEvent =
  | { kind: 'browser'; mode: 'headless'; fallbackReason?: BrowserFallback; detail?: string }
  /** A step that the worker could not take. */
  | { kind: 'skipped'; step: string }
  /** Why some of its windows are not shown. */
  | { kind: 'not-shown'; lines: readonly string[] }

/** The place of one worker's task in its crew. */
export interface CrewWorkerContext {
  link: TaskCrewLink
  taskId: string
  holder: LeaseHolder
  /** The worker's own artifact folder. */
  artifactDir: string
  workspacePath: string
  /** Both are absent while the crew is parked, and replaced when it works again. */
  layout?: SplitScreen
  watch?: FocusWatch
  /** Whether it edits the project's files. */
  writer: boolean
  initialBrowserMode: 'user' | 'headless'
  onEvent(event: CrewRuntimeEvent): void
}
