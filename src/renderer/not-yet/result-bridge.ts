import type { ProjectChangeCounts } from '../../shared/coding/live-work.ts'

/** The bridge member for the view of a project's changes, which coding agents add. */
interface ResultBridge {
  jarnIsland: { getProjectChanges?(sessionId: string): Promise<ProjectChangeCounts> }
}

export const resultBridge = () => window as unknown as ResultBridge
