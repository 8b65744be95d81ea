/*
 * Runs helper jobs through one long-lived process, writing each as a JSON line to its standard
 * input and matching reply lines by id. The reducer in the supervisor module decides what happens
 * next: public methods and process events go through dispatchSup, which stores the new state and
 * carries out the effects. The jobs map holds the job objects, while the supervisor state holds
 * only their ids, queued or in flight. A generation number ties callbacks to the process they came
 * from, so late news of an earlier one is ignored.
 */
import type { ChildProcess } from 'node:child_process'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import {
  type DaemonSupervisorEvent,
  initialDaemonSupervisorState,
  reduceDaemonSupervisor,
} from '../daemon-supervisor.ts'
import { type HelperJob, notRun, runOf, timedOut } from '../helper-job.ts'
import { followHelper } from '../lasting-helper.ts'
import { HelperRunError } from '../run-result.ts'
import { MAX_LINE_CHARS, READY_TIMEOUT_MS, SERVE_START_FAILURES } from '../server-limits.ts'
import type { AxServeDeps, Transport, TransportEvents } from '../windows-server.ts'

/**
 * A null or zero exit code becomes 1, so the error carries a failing code even when the helper
 * ended cleanly in the middle of a job.
 */
const exitedDuring = ({ word }: HelperJob, code: number | null = null) =>
  new HelperRunError(`jarn-ax-win serve exited during ${word}`, { code: code || 1 })

/** One process that takes jobs on its standard input, one at a time. */
export function createServeTransport(deps: AxServeDeps, events: TransportEvents): Transport {
  const { spawn, shuttingDown, readyTimeoutMs = READY_TIMEOUT_MS } = deps
  let supervisor = initialDaemonSupervisorState
  let helperPath = ''
  let child: ChildProcess | undefined
  let readyTimer: NodeJS.Timeout | undefined
  const jobs = new Map<string, HelperJob>()

  // The new state is stored before the effects run, because an effect can come back here: a spawn
  // that throws dispatches child_exit from inside start.
  function dispatchSup(event: DaemonSupervisorEvent): void {
    const { state, effects } = reduceDaemonSupervisor(supervisor, event, SERVE_START_FAILURES)
    supervisor = state
    for (const effect of effects) {
      if (effect.type === 'spawn') start(state.instanceGenId)
      else if (effect.type === 'kill_child') child?.kill('SIGKILL')
      else if (effect.type === 'dispatch') write(jobs.get(effect.id)!)
      else if (effect.type === 'schedule_restart') startWhenNeeded()
      else {
        console.warn(
          `[jarn-desktop] ax-serve: serve is not available (${effect.reason}); helper calls run one process each, one at a time`,
        )
        events.closed()
      }
    }
  }

  const active = () => jobs.get(supervisor.inFlightId ?? '')
  // A callback counts only if it has the present generation and the supervisor still expects a
  // live process. Output and exits that arrive after a stop or a replacement fail this test.
  const isCurrent = (generation: number) =>
    generation === supervisor.instanceGenId && ['starting', 'ready'].includes(supervisor.status)

  // Does nothing when the queue is empty, when a process is starting or ready, or while the app
  // quits. The first queued job decides which helper is spawned.
  function startWhenNeeded(): void {
    const next = jobs.get(supervisor.queuedIds[0] ?? '')
    if (!next || isCurrent(supervisor.instanceGenId) || shuttingDown()) return
    helperPath = next.helperPath
    dispatchSup({ type: 'start' })
  }

  function start(instanceGenId: number): void {
    const gone = (why: string, code: number | null) => {
      if (!isCurrent(instanceGenId)) return
      clearTimeout(readyTimer)
      // Read before the dispatch below, which may change the id in flight; otherwise the
      // interrupted job could no longer be found and failed.
      const interrupted = active()
      const when = supervisor.status === 'ready' ? '' : ' before ready'
      console.warn(`[jarn-desktop] ax-serve: helper gone (${why})${when}`)
      events.restarted()
      dispatchSup({ type: 'child_exit', instanceGenId })
      interrupted?.fail(exitedDuring(interrupted, code))
    }
    // A helper that never reports ready is killed and handled as gone. The timer is unreferenced,
    // so it does not keep the app alive.
    readyTimer = setTimeout(() => {
      child?.kill('SIGKILL')
      gone(`not ready within ${readyTimeoutMs}ms`, null)
    }, readyTimeoutMs).unref()
    try {
      child = spawn(helperPath, ['serve'])
    } catch (error) {
      gone(`spawn threw: ${messageOf(error)}`, null)
      return
    }
    const take = (line: JsonObject) => {
      if (!isCurrent(instanceGenId)) return
      if (line.ready === true) {
        clearTimeout(readyTimer)
        dispatchSup({ type: 'ready', instanceGenId })
      } else if (String(line.id) === supervisor.inFlightId) active()?.answer(runOf(line, 1))
    }
    const tooLong = () => {
      if (!isCurrent(instanceGenId)) return
      const code = 'ERR_CHILD_PROCESS_STDIO_MAXBUFFER'
      const interrupted = active()
      drop('reply too long')
      interrupted?.fail(new HelperRunError('jarn-ax-win reply too long', { code }))
      startWhenNeeded()
    }
    followHelper(child, take, ({ why, code }) => gone(why, code), { maxChars: MAX_LINE_CHARS, tooLong })
  }

  function drop(why: string): void {
    clearTimeout(readyTimer)
    console.warn(`[jarn-desktop] ax-serve: helper stopped (${why})`)
    events.restarted()
    dispatchSup({ type: 'stop' })
  }

  function write(job: HelperJob): void {
    // The running process belongs to another helper. With job 7 in flight and 8 queued, the queue
    // becomes 7, 8; the process is stopped, and startWhenNeeded takes the path from job 7.
    if (job.helperPath !== helperPath) {
      // The job stays first in the queue, for a process of its own helper.
      supervisor = { ...supervisor, inFlightId: null, queuedIds: [String(job.id), ...supervisor.queuedIds] }
      drop('helper path changed')
      startWhenNeeded()
    } else if (job.send()) child?.stdin?.write(`${JSON.stringify({ id: job.id, args: job.args })}\n`)
  }

  return {
    mode: 'serve',
    take(job) {
      if (shuttingDown()) {
        job.fail(notRun(job, 'app is quitting', 'stopped'))
        return
      }
      const id = String(job.id)
      jobs.set(id, job)
      // The job and this callback are in place before the enqueue, since that dispatch may lead
      // straight to write, which looks the job up by id. A job that settles while it waits leaves
      // the queue; one in flight frees the process for the next.
      job.onSettled = () => {
        jobs.delete(id)
        if (id !== supervisor.inFlightId) dispatchSup({ type: 'abort_queued', id })
        else dispatchSup({ type: 'request_settled', id, instanceGenId: supervisor.instanceGenId })
      }
      dispatchSup({ type: 'enqueue', id })
      startWhenNeeded()
    },
    timedOut(job) {
      console.warn(`[jarn-desktop] ax-serve: helper stopped (${job.word} passed ${job.timeoutMs}ms)`)
      events.restarted()
      const { instanceGenId } = supervisor
      dispatchSup({ type: 'request_timeout', id: String(job.id), instanceGenId })
      job.fail(timedOut(job, true))
      // Started now, so that the next job finds a process ready.
      if (!shuttingDown()) dispatchSup({ type: 'start' })
    },
    aborted() {},
    prewarm(path) {
      helperPath = path
      if (!shuttingDown()) dispatchSup({ type: 'start' })
    },
  }
}
