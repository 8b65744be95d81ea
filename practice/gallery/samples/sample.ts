import type { playMainProcess } from '../../../src/renderer/island/main-process.testing.ts'
import type { PanelPages } from '../../../src/renderer/island/panel/dashboard-pages.tsx'
import type { AgentSession } from '../../../src/shared/coding/live-work.ts'
import type { CrewRun } from '../../../src/shared/crews/crew.ts'
import type { IslandState } from '../../../src/shared/island/state.ts'
import type { BackgroundTask } from '../../../src/shared/tasks/task.ts'

export interface Sample {
  state?: IslandState
  signedIn?: boolean
  pages?: PanelPages
  tasks?: BackgroundTask[]
  crews?: CrewRun[]
  /** Of the coding agents. */
  sessions?: AgentSession[]
  /** What the review of a task returns. */
  diff?: string
  /** Sends further events once the island is shown. */
  events?(main: ReturnType<typeof playMainProcess>): void
  /** The selectors of the elements to click, in order. */
  clicks?: string[]
  /**
   * The card is as tall as its content, and narrow in the variants with a cutout. `waitFor` selects an element whose
   * code is loaded on demand.
   */
  rich?: { waitFor: string }
}
