import type { WindowHandoffMiss } from '../speech/tasks/hand-off.ts'
import type { BackgroundTask, TaskCrewLink, TaskDeliverTarget, TaskProvider, TaskSource } from './task.ts'

export interface BackgroundTaskStartInput {
  kind: string
  /** Empty for work without a project of the user's. */
  projectPath: string
  goal: string
  said?: BackgroundTask['said']
  title?: string
  /** The goal changes or extends the work that runs for the project, however it is worded. */
  continues?: true
  trigger?: string
  provider?: TaskProvider
  surface?: BackgroundTask['surface']
  askId?: string
  job?: BackgroundTask['job']
  crew?: TaskCrewLink
  budget?: { maxCostUsd: number }
  skillSelection?: { skills: { id: string; version: string }[] }
  handoff?: BackgroundTask['handoff']
  window?: BackgroundTask['window']
  sources?: TaskSource[]
  deliver?: TaskDeliverTarget
}

/** What `start` returns. */
export type StartedTask = BackgroundTask & {
  /** The request was added to a task that already runs. */
  joinedFollowUp?: true
}

/** Whether a background task can go on with the running ask, in the window where that works. */
export type HandoffOffer = {
  app: string
  /** A step of the ask works there right now, wherever the user is. */
  isAtWork?: true
} & ({ ok: true; observationId?: string } | { ok: false; reason: WindowHandoffMiss })

/** What a page may ask for. */
export interface PageStartInput extends Omit<BackgroundTaskStartInput, 'crew' | 'job' | 'budget' | 'window'> {
  /** `observationId` names what Jarn saw of the window when the user asked. */
  window?: { app: string; front?: string; observationId?: string }
}
