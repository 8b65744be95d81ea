/*
 * Carries out what the user asks of a running crew or of one of its workers, and decides whether a
 * resume or a message may reach a worker's task. `control` takes the crew's own requests: it
 * refuses once the crew has ended, then acts on the whole crew or hands the request to
 * `controlWorker`, and turns anything thrown into a refusal. `controlGate` only judges and changes
 * nothing. The two share the `own` set, where `resumeOwn` puts the inputs it makes so that the
 * gate lets them through.
 */
import {
  CREW_TELL_MAX,
  type CrewAction,
  type CrewControlInput,
  type CrewControlReply,
} from '../../../shared/crews/controls.ts'
import { type CrewWorker, isCrewActive, isSettled } from '../../../shared/crews/crew.ts'
import type { TaskAction } from '../../../shared/tasks/controls.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { asObject, textOr } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import type { Crews } from '../../tasks/contract/crew-hooks.ts'
import { type LiveCrew, workerOf } from '../record/live-crew.ts'
import { raiseCrewBudget, workerBudget } from '../schedule/crew-budget.ts'
import type { CrewManagerDeps } from './deps.ts'

const CREW_NET_LINE = 'The Jarns are paused at their spending safety net. Continue them first, or stop them.'
const CREW_TELL_LENGTH_LINE = `That is too long to tell a Jarn while it works. Keep it under ${CREW_TELL_MAX} characters.`
const ENDED_LINE = "This Jarn's crew has ended. Start a new one to go on."
const NOTHING_PAUSED = 'None of these Jarns is paused.'

interface WorkerControlsDeps extends Pick<CrewManagerDeps, 'tasks'> {
  workerOfTask(task: BackgroundTask): { live: LiveCrew; worker: CrewWorker } | undefined
  stopWorkers(live: LiveCrew, reason?: string): void
  changed(live: LiveCrew): void
}

/**
 * An empty verdict lets the action pass, `refusal` stops it with a sentence, and `budget` lets a
 * resume pass with that budget.
 */
type Verdict = Awaited<ReturnType<Crews['controlVerdict']>>

/** Pauses, resumes, stops and talks to the workers of a crew. A refusal is one sentence for the user. */
export function createWorkerControls({ tasks, workerOfTask, stopWorkers, changed }: WorkerControlsDeps) {
  /** The inputs of the crew's own controls, which pass without a verdict. */
  const own = new WeakSet<object>()

  /** What every way to a worker's task must keep to, also the task's own card. */
  function controlGate(task: BackgroundTask, action: TaskAction, input: unknown): Verdict {
    // The set knows an input by identity, and `Object` returns an object unchanged, so only the
    // very object that `resumeOwn` added matches. Null or text becomes a new wrapper that is never
    // in the set. Actions such as pause pass even when the crew has ended.
    if (own.has(Object(input)) || (action !== 'resume' && action !== 'message')) return {}
    const { live, worker } = workerOfTask(task) ?? {}
    if (!live || !isCrewActive(live.record.run)) return { refusal: ENDED_LINE }
    // The field is a list, and even an empty one counts as paused, because only its presence is
    // tested.
    if (live.record.budgetPaused) return { refusal: CREW_NET_LINE }
    if (action === 'resume') return { budget: workerBudget(live.record.run, worker!.costUsd) }
    // The limit holds for the trimmed text, and a text of exactly `CREW_TELL_MAX` characters still
    // passes. A task that waits for input may get a longer one. Input without a text counts as
    // empty.
    const text = textOr(asObject(input)?.text, '').trim()
    return task.status !== 'waiting_for_input' && text.length > CREW_TELL_MAX
      ? { refusal: CREW_TELL_LENGTH_LINE }
      : {}
  }

  /** Resumes a worker with what is left of the crew's net. */
  async function resumeOwn({ record: { run } }: LiveCrew, { taskId, costUsd }: CrewWorker): Promise<void> {
    const input = { budget: workerBudget(run, costUsd) }
    // This must come before the call, and the same object must be passed on, or the gate would
    // judge it like a request from elsewhere.
    own.add(input)
    await tasks.control(taskId!, 'resume', input)
  }

  async function resumeAll(live: LiveCrew, workers: readonly CrewWorker[]): Promise<CrewControlReply> {
    // One worker that cannot resume must not hold back the others, so all are tried. Results keep
    // the order of `workers`, which lets the index find the label. If the second of three refuses,
    // the reply is not ok, yet the first and third have resumed.
    const results = await Promise.allSettled(workers.map((worker) => resumeOwn(live, worker)))
    const refused = results.flatMap((result, index) =>
      result.status === 'rejected' ? [`${workers[index]!.label}: ${messageOf(result.reason)}`] : [],
    )
    return refused.length > 0 ? { ok: false, line: refused.join(' ') } : { ok: true }
  }

  async function continueBudget(live: LiveCrew): Promise<CrewControlReply> {
    const { record } = live
    // The raise comes first: if it is refused, the pause stays as it was, and the budgets in
    // `resumeOwn` are worked out from this same run.
    const refusal = raiseCrewBudget(record.run)
    if (refusal) return { ok: false, line: refusal }
    // Read before the delete below, which would lose the ids of the workers that the net paused.
    const held = record.budgetPaused ?? []
    delete record.budgetPaused
    changed(live)
    // Tasks that stopped on their own budget resume too, even if the net did not list them. A
    // paused worker in neither set stays paused, and if none is left to resume the reply is still
    // ok.
    const spent = new Set(tasks.list().flatMap(({ id, budgetStop }) => (budgetStop ? [id] : [])))
    return resumeAll(
      live,
      record.run.workers.filter(
        ({ id, taskId, state }) => state === 'paused' && (held.includes(id) || spent.has(taskId!)),
      ),
    )
  }

  function stopWorker(live: LiveCrew, worker: CrewWorker): CrewControlReply {
    // With a task, the cancel goes through the tasks and the worker's record is not touched here.
    // Without one there is nothing to cancel, so the record itself is settled and the worker's id
    // joins `live.ended`.
    if (worker.taskId) tasks.cancel(worker.taskId)
    else {
      worker.state = 'canceled'
      worker.blockedReason = 'Stopped by you before it started.'
      live.ended.add(worker.id)
      changed(live)
    }
    return { ok: true }
  }

  async function controlWorker(
    live: LiveCrew,
    action: CrewAction,
    { workerId, text = '' }: CrewControlInput,
  ): Promise<CrewControlReply> {
    const worker = workerOf(live, workerId)
    if (!worker) return { ok: false, line: 'There is no such Jarn in this crew.' }
    const { label, taskId } = worker
    if (isSettled(worker)) return { ok: false, line: `${label} has already finished.` }
    // Stopping comes before the check for a task, because a worker that has not started can be
    // stopped but not paused, resumed or told anything.
    if (action === 'stop-worker') return stopWorker(live, worker)
    if (!taskId) return { ok: false, line: `${label} has not started yet.` }
    if (action === 'pause-worker') await tasks.control(taskId, 'pause', {})
    else if (action === 'resume-worker') await tasks.control(taskId, 'resume', {})
    // It waits until the run that asked has ended.
    else await tasks.answer(taskId, text)
    return { ok: true }
  }

  return {
    controlGate,
    resumeOwn,

    async control(live: LiveCrew, action: CrewAction, input: CrewControlInput): Promise<CrewControlReply> {
      const { run, budgetPaused } = live.record
      if (!isCrewActive(run)) return { ok: false, line: 'These Jarns have already finished.' }
      try {
        if (action === 'stop') {
          stopWorkers(live)
          return { ok: true }
        }
        // The `await` in these returns keeps a rejection inside the `try`. Without it the caller
        // would get the error instead of a refusal line.
        if (action === 'continue-budget') return await continueBudget(live)
        if (action !== 'resume') return await controlWorker(live, action, input)
        // Only a resume of the whole crew is held back here. Stopping and `continue-budget` are
        // handled above, so they still work while the net has paused the crew.
        if (budgetPaused) return { ok: false, line: CREW_NET_LINE }
        const paused = run.workers.filter(({ state }) => state === 'paused')
        return paused.length > 0 ? await resumeAll(live, paused) : { ok: false, line: NOTHING_PAUSED }
      } catch (error) {
        return { ok: false, line: messageOf(error) }
      }
    },
  }
}
