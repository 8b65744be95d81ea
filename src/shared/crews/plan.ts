import type { CrewRole } from '../tasks/task.ts'

/** One worker, as the lead planned it. */
export interface CrewWorkerSpec {
  id: string
  label: string
  role: CrewRole
  surfaces: string[]
  goal: string
  doneWhen: string
  /** The files that it leaves in its artifact folder. A name may be a pattern. */
  produces: string[]
  /** Those of them that go into the project, under the same paths, once every worker has ended. */
  places?: string[]
  /** The files of other workers that it waits for, each as "WORKER:NAME". */
  needs: string[]
  /** Set for the one worker that edits the project's files. */
  writer?: true
}

export interface CrewPlan {
  /** The goal does not split, so one background task does it. */
  single: boolean
  workers: CrewWorkerSpec[]
}

/** Splits an entry of `needs` at its first colon. */
export function needOf(entry: string): { producer: string; name: string } {
  const colon = entry.indexOf(':')
  return colon < 0
    ? { producer: '', name: entry.trim() }
    : { producer: entry.slice(0, colon).trim(), name: entry.slice(colon + 1).trim() }
}
