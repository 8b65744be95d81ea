import type { CrewControlReply } from '../../../../shared/crews/controls.ts'
import type { CrewRun } from '../../../../shared/crews/crew.ts'
import { wrapUntrusted } from '../../../../shared/safety/untrusted.ts'
import { lastSeenFirst } from '../../../../shared/tasks/last-seen.ts'
import { type TaskStanding, taskStanding } from '../../../../shared/tasks/standing.ts'
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { asObject, textOr } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { listWords } from '../../../../shared/util/words.ts'
import { changedPaths, readPatch } from '../../../tasks/project-copy/patch/read-patch.ts'
import type { ToolReceipt } from '../../loop/tool-contract.ts'

const DIFF_MAX = 20_000
const FILES_NAMED = 3
export type WorkAction = 'apply' | 'undo' | 'changes'
export type ChangeAction = 'apply' | 'undo' | 'review'

export interface WorkChangesDeps {
  tasks(): readonly BackgroundTask[]
  /** The control of the task's card. Throws a sentence for the user, also for a conflict. */
  changeTask(id: string, action: ChangeAction): Promise<object>
  /** The same for the joint result of a crew. */
  changeCrew(id: string, action: ChangeAction): Promise<CrewControlReply>
  /** The record of a worker's task does not tell how the joint result stands. */
  crewOf(id: string): Pick<CrewRun, 'changes' | 'dismissedAt'> | undefined
}

const WANTED: Readonly<Record<WorkAction, readonly TaskStanding[]>> = {
  apply: ['unapplied'],
  undo: ['applied'],
  changes: ['unapplied', 'applied'],
}
const NOTHING: Readonly<Record<WorkAction, string>> = {
  apply: 'no finished work waits to be applied',
  undo: 'no work of a worker is applied, so there is nothing of it to undo',
  changes: 'no finished work has changed any files',
}

const failure = (error: string, out: string): ToolReceipt => ({
  ok: false,
  error,
  out,
  data: { task_state: 'none' },
})

const namesOf = (files: readonly string[]): string =>
  listWords([
    ...files.slice(0, FILES_NAMED),
    ...(files.length > FILES_NAMED ? [`${files.length - FILES_NAMED} more`] : []),
  ])

/** Shows the changes of finished work, puts them into the user's project, and takes them out again. */
export function createWorkChanges({ tasks, changeTask, changeCrew, crewOf }: WorkChangesDeps) {
  function standingOf({ crew, ...task }: BackgroundTask): TaskStanding {
    return taskStanding(crew ? { ...task, applied: crewOf(crew.crewId)?.changes?.state === 'applied' } : task)
  }

  const isCleared = ({ crew, dismissedAt }: BackgroundTask): boolean =>
    Boolean(dismissedAt || (crew && crewOf(crew.crewId)?.dismissedAt))

  /** Returns what the control does, or throws a sentence for the user. */
  async function control({ id, crew }: BackgroundTask, action: ChangeAction): Promise<object> {
    if (!crew) return changeTask(id, action)
    const reply = await changeCrew(crew.crewId, action)
    if (!reply.ok) throw new Error(reply.line ?? 'the changes could not be changed')
    return { ...reply, text: reply.diff }
  }

  return {
    /** The work in one of the folders that ended last, or whose changes the user has looked at since. */
    find: (action: WorkAction, isMeant: (task: BackgroundTask) => boolean): BackgroundTask | undefined =>
      lastSeenFirst(
        tasks()
          .filter((task) => task.status === 'completed' && WANTED[action].includes(standingOf(task)))
          // Changes that are applied can still be undone after the card was cleared.
          .filter((task) => !isCleared(task) || standingOf(task) === 'applied')
          .filter(isMeant),
      )[0],

    nothing: (action: WorkAction): ToolReceipt => failure(`nothing_to_${action}`, NOTHING[action]),

    async run(task: BackgroundTask, action: WorkAction): Promise<ToolReceipt> {
      const place = task.projectName || task.projectPath
      try {
        const diff = textOr(asObject(await control(task, 'review'))?.text, '')
        const files = changedPaths(readPatch(Buffer.from(diff)))
        if (action === 'changes')
          return {
            ok: true,
            out: `The changes of "${task.title}", which are ${standingOf(task) === 'applied' ? '' : 'not '}in ${place}:\n${wrapUntrusted('changes', cutCharsSafe(diff, DIFF_MAX))}`,
          }
        const note = textOr(asObject(await control(task, action))?.note, '')
        const report =
          action === 'apply'
            ? `I put the changes into ${place}: ${namesOf(files)}. “Undo that” takes them out`
            : `I took the changes out of ${place} again: ${namesOf(files)}`
        return {
          ok: true,
          out: `${report}. ${note}`.trim(),
          data: { task_state: 'started', report: note ? `${report}. ${note}` : report },
        }
      } catch (error) {
        return failure('declined', messageOf(error))
      }
    },
  }
}
