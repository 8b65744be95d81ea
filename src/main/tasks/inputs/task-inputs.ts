/*
 * Gives the task manager its plan functions, and turns sources and delivery into a note ready to
 * be appended to a goal.
 */
import { delegateNote } from '../delegation/worker-note.ts'
import type { TaskInputs } from '../manager/deps.ts'
import { type CopySourcesDeps, copyTaskSources } from './copy-sources.ts'
import { parsePlan } from './parse-plan.ts'
import { trackPlan } from './track-plan.ts'

export const createTaskInputs = (deps: CopySourcesDeps): TaskInputs => ({
  parsePlan,
  trackPlan,
  async give({ sources = [], deliver, job }, folder) {
    const given =
      sources.length > 0 ? await copyTaskSources(deps, sources, folder, job !== undefined) : { copies: [] }
    // Stays empty without anything to tell, so no blank lines are added.
    const note = delegateNote({ ...given, deliver })
    return note && `\n\n${note}`
  },
})
