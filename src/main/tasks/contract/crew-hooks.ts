import type { CrewTurn } from '../../../shared/backend/protocol/worker-turn.ts'
import type { HandoffBrowserChoice } from '../../../shared/tasks/browser-choice.ts'
import type { TaskAction } from '../../../shared/tasks/controls.ts'
import type { BackgroundTask, TaskCrewLink, TaskResource } from '../../../shared/tasks/task.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import type { WorkerSurface } from '../../browsers/workers/contract.ts'
import type { TaskWorkspace } from './project-copies.ts'
import type { WorkerTools } from './worker-tool.ts'

/** The processes and devices that a worker's task has started. */
export interface WorkerSurfaces {
  list(): TaskResource[]
  /** The start and the end of a process's output. */
  outputOf(processId: string): string
}

/** What a crew gives the task of one of its workers. */
export interface CrewHooks {
  link: TaskCrewLink
  /** The copy that all workers of the crew share. */
  workspace: TaskWorkspace
  /** Holds the artifact folders of all workers. */
  artifactsRoot: string
  /** The part of the goal that comes from the user's ask. The rest may quote what other workers have read. */
  ownWords: string
  /** The record that each model turn carries. */
  turn(): CrewTurn
  /** Throws for a tool call that the worker's role does not allow. */
  gate(name: string, input: JsonObject): void
  /** Returns the absolute path behind an "@crew" path. Throws a sentence for the worker. */
  artifactPath(path: string, mode: 'read' | 'write'): string
  /** Returns the worker's terminal, browser and simulator in the form in which several workers can use them at once. */
  ownTools(tools: WorkerTools, surfaces: WorkerSurfaces): WorkerTools
  /** Where the worker browses. `isUser` is false when it must stay out of the user's own browser. */
  browser: { surface: WorkerSurface; isUser: boolean; onChoice(choice: HandoffBrowserChoice): void }
  /** Joins the worker's result in the mailbox. */
  resultData(): JsonObject
  /** One of its processes or devices has started or ended. */
  surfacesChanged(): void
  hideViews(): void
  showViews(): void
  /** Gives back its leases and closes its views. */
  end(): void
}

export interface Crews {
  worker(task: Pick<BackgroundTask, 'id' | 'crew'>): CrewHooks | null
  /** Asked before the user resumes a worker or writes to it. */
  controlVerdict(
    task: BackgroundTask,
    action: TaskAction,
    input: unknown,
  ): Promise<{ refusal?: string; budget?: { maxCostUsd: number } }>
}
