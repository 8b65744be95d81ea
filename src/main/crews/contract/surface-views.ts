import type { CrewWorkerContext } from './worker-context.ts'

/** Shows a worker's terminal or simulator in its tile. */
export interface CrewSurfaceViews {
  /** Why something is not shown, one line each. */
  readonly notShown: readonly string[]
  /** Resolves when the terminal is shown, or is not going to be. */
  terminalStarted(terminal: { title: string }, read: () => string): Promise<void>
  simulatorStarted(deviceId: string, name?: string): Promise<void>
  close(): Promise<void>
}

export type CreateSurfaceViews = (context: CrewWorkerContext) => CrewSurfaceViews
