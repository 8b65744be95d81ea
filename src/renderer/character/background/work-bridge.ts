/*
 * Merges crews into the list of background tasks and sends what is done to a task to the right
 * place. Following keeps the newest crews in a shared variable, which the other methods read to
 * decide whether an id belongs to a crew; an id that matches none goes to the ordinary task calls.
 * A crew's id is therefore not recognised until its crew has arrived through following.
 */
import type { CrewAction, CrewControlReply } from '../../../shared/crews/controls.ts'
import type { CrewRun, CrewWorker, CrewWorkerState } from '../../../shared/crews/crew.ts'
import {
  asksForBudget,
  BUDGET_QUESTION,
  crewChoicesOf,
  crewIdOf,
  crewTasksOf,
} from '../../../shared/crews/crew-task.ts'
import { yesOrNo } from '../../../shared/replies/plain-reply.ts'
import type { TaskAction } from '../../../shared/tasks/controls.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { asObject, textOr } from '../../../shared/util/json.ts'
import { releaseAll } from '../../../shared/util/release-all.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'

type Jarn = Pick<
  Window['jarn'],
  | 'getBackgroundTasks'
  | 'onBackgroundTasksUpdate'
  | 'controlBackgroundTask'
  | 'cancelBackgroundTask'
  | 'mailboxAnswer'
  | 'crewList'
  | 'crewControl'
  | 'onCrewUpdate'
>

/** Lets the page treat each crew as one more background task. */
export function createWorkBridge(jarn: Jarn) {
  let crews: readonly CrewRun[] = []
  const crewOf = (taskId: string) => crews.find(({ id }) => id === crewIdOf(taskId))
  const workersIn = (crew: CrewRun, ...states: CrewWorkerState[]): CrewWorker[] =>
    crew.workers.filter(({ state }) => states.includes(state))

  async function act(crew: CrewRun, action: CrewAction, input?: { workerId: string; text?: string }) {
    const reply: CrewControlReply = await jarn.crewControl(crew.id, action, input)
    // Turns a refusal into an error, so that a caller's later steps do not run. For an answer, the
    // message of this error becomes the detail that the user gets.
    if (!reply.ok) throw new Error(reply.line || 'I could not reach the Jarns. Use the crew row in Live.')
  }

  async function control(crew: CrewRun, action: TaskAction, input: unknown): Promise<void> {
    // A crew that waits at its budget question needs that question settled, so a plain resume
    // would be the wrong action there.
    if (action === 'resume') return act(crew, asksForBudget(crew) ? 'continue-budget' : 'resume')
    const text = textOr(asObject(input)?.text, '')
    const running = workersIn(crew, 'running', 'queued')
    // With empty text this stays an empty string, and the spread below then adds no text field. A
    // pause without input sends just the worker's id.
    const message = text && { text }
    // Workers are told one after the other, so a refusal leaves the workers after it untold.
    for (const { id } of running)
      await act(crew, action === 'pause' ? 'pause-worker' : 'tell', { workerId: id, ...(message || {}) })
  }

  async function answer(crew: CrewRun, text: string): Promise<string> {
    if (asksForBudget(crew)) {
      const reply = yesOrNo(text, { choices: crewChoicesOf({ question: BUDGET_QUESTION }) })
      if (!reply) throw new Error(BUDGET_QUESTION)
      await act(crew, reply === 'yes' ? 'continue-budget' : 'stop')
      return reply === 'yes' ? 'Okay, the Jarns keep going.' : 'Okay, I stopped the Jarns.'
    }
    const [worker, ...others] = workersIn(crew, 'waiting_for_input')
    // The text does not say whom it is for, so it is passed on when exactly one worker waits. With
    // none or several, the user is sent to the crew row.
    if (!worker || others.length > 0)
      throw new Error('Answer on the crew row, so that each Jarn gets its own.')
    await act(crew, 'answer', { workerId: worker.id, text })
    return `I passed that on to ${worker.label}.`
  }

  return {
    /** The listener gets the tasks and crews now, and again after every change. */
    follow(listener: (tasks: readonly BackgroundTask[]) => void): () => void {
      // Undefined means that no list has come yet, while an empty list is a real answer. The crews
      // start out as an empty array, so they need a flag of their own for this.
      let tasks: readonly BackgroundTask[] | undefined
      let hasCrews = false
      const tell = () => {
        if (tasks && hasCrews) listener([...tasks, ...crewTasksOf(crews)])
      }
      const takeTasks = (list: readonly BackgroundTask[]) => {
        tasks = list
        tell()
      }
      const takeCrews = (list: readonly CrewRun[]) => {
        crews = list
        hasCrews = true
        tell()
      }
      // A change that comes before the reply is newer.
      withoutWaiting(async () => {
        const list = await jarn.getBackgroundTasks()
        if (!tasks) takeTasks(list)
      })
      withoutWaiting(async () => {
        // A failed crew request counts as no crews. Otherwise the listener would get no background
        // tasks either until a crew update came.
        const list = await jarn.crewList().catch(() => [])
        if (!hasCrews) takeCrews(list)
      })
      return releaseAll(jarn.onBackgroundTasksUpdate(takeTasks), jarn.onCrewUpdate(takeCrews))
    },

    async control(
      id: string,
      action: 'pause' | 'resume' | 'message',
      input: { text?: string } = {},
    ): Promise<void> {
      const crew = crewOf(id)
      // Within these methods the bare name means the function above, not the method itself, so
      // this does not recurse.
      if (crew) await control(crew, action, input)
      else await jarn.controlBackgroundTask(id, action, input as { text: string })
    },

    async cancel(id: string): Promise<boolean> {
      const crew = crewOf(id)
      if (!crew) return jarn.cancelBackgroundTask(id)
      // Unlike the other crew actions, a refused stop gives false instead of an error.
      return (await jarn.crewControl(crew.id, 'stop')).ok
    },

    /** Gives a task or crew the answer to its question. `detail` is what Jarn says then. */
    async answer(
      mailboxId: string,
      id: string,
      text: string,
    ): Promise<{ delivered: boolean; detail: string }> {
      const crew = crewOf(id)
      if (!crew) return jarn.mailboxAnswer(mailboxId, text)
      try {
        return { delivered: true, detail: await answer(crew, text) }
      } catch (error) {
        return { delivered: false, detail: (error as Error).message }
      }
    },
  }
}
