import type { ProjectChangeCounts } from '../../shared/coding/live-work.ts'

type Outcome = Promise<{ ok: boolean; error?: string }>

/** Bridge members for the views of results. Background tasks add the first two, and coding agents the third. */
interface ResultBridge {
  jarn: {
    openResultArtifact?(path: string): Outcome
    revealFile?(path: string): Outcome
  }
  jarnIsland: { getProjectChanges?(sessionId: string): Promise<ProjectChangeCounts> }
}

export const resultBridge = () => window as unknown as ResultBridge
