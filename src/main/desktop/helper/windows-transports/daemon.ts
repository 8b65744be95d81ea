import type { ChildProcess } from 'node:child_process'
import { connect, type Socket } from 'node:net'
import { isInTurn } from '../../../../shared/desktop/helper/lanes.ts'
import { asObject, type JsonObject } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { type HelperJob, notRun, runOf, timedOut } from '../helper-job.ts'
import { readJsonLines } from '../json-lines.ts'
import { followHelper } from '../lasting-helper.ts'
import { HelperRunError } from '../run-result.ts'
import { MAX_LINE_CHARS, READY_TIMEOUT_MS, SERVE_START_FAILURES } from '../server-limits.ts'
import type { AxServeDeps, Transport, TransportEvents } from '../windows-server.ts'

/** Quick reads may time out occasionally. This many within the window mean that the daemon hangs. */
const QUICK_TIMEOUTS_MAX = 3
const QUICK_TIMEOUTS_WINDOW_MS = 30_000
/** From the second start within the window, each start is delayed twice as long as the last. */
const STARTS_WINDOW_MS = 15_000
const FREE_STARTS = 2
const RESTART_DELAY_MS = 1000
const RESTART_DELAY_MAX_MS = 10_000

interface Daemon {
  child: ChildProcess
  helperPath: string
  pipe?: Socket
  /** The pipe is connected. */
  ready: boolean
}

/** One daemon behind a named pipe. Quick reads and captures are sent at once; input and heavy reads one at a time. */
export function createDaemonTransport(deps: AxServeDeps, events: TransportEvents): Transport {
  const { spawn, shuttingDown, readyTimeoutMs = READY_TIMEOUT_MS, now = Date.now } = deps
  let daemon: Daemon | undefined
  let failedStarts = 0
  let starts: number[] = []
  let restartTimer: NodeJS.Timeout | undefined
  let quickTimeouts: number[] = []
  const queued = new Set<HelperJob>()
  const inFlight = new Map<number, HelperJob>()

  function startDaemon(helperPath: string): void {
    clearTimeout(restartTimer)
    restartTimer = undefined
    if (daemon || shuttingDown()) return
    starts.push(now())
    let child: ChildProcess
    try {
      child = spawn(helperPath, ['daemon', `--parent-pid=${process.pid}`])
    } catch (error) {
      console.warn(`[jarn-desktop] ax-serve: daemon spawn threw (${messageOf(error)})`)
      if (++failedStarts >= SERVE_START_FAILURES) events.closed()
      return
    }
    const started: Daemon = { child, helperPath, ready: false }
    daemon = started
    followHelper(
      child,
      ({ method, params }) => {
        const pipe = asObject(params)?.pipe
        if (method === 'daemon.ready' && typeof pipe === 'string' && !started.pipe) open(started, pipe)
      },
      ({ why, code }) => onDaemonGone(started, why, code),
      { maxChars: MAX_LINE_CHARS },
    )
    setTimeout(() => {
      if (!started.ready) onDaemonGone(started, `not ready within ${readyTimeoutMs}ms`, null)
    }, readyTimeoutMs).unref()
  }

  function open(started: Daemon, path: string): void {
    if (started !== daemon) return
    const pipe = connect(path, () => {
      if (started !== daemon) return
      started.ready = true
      failedStarts = 0
      sendNext()
    })
    started.pipe = pipe
    pipe.on('error', () => onDaemonGone(started, 'pipe error', null))
    pipe.on('close', () => onDaemonGone(started, 'pipe closed', null))
    const tooLong = () => dropDaemon(started, 'pipe reply too long')
    readJsonLines(pipe, (line) => started === daemon && onPipeLine(line), {
      maxChars: MAX_LINE_CHARS,
      tooLong,
    })
  }

  function noteFailedStart(): void {
    if (++failedStarts >= SERVE_START_FAILURES) {
      console.warn('[jarn-desktop] ax-serve: daemon unsupported or failed to start; falling back to serve')
      events.closed()
    } else restartWhenNeeded()
  }

  function restartWhenNeeded(): void {
    const job = [...queued].at(-1)
    if (job) scheduleDaemonRestart(job.helperPath)
  }

  function scheduleDaemonRestart(helperPath: string): void {
    if (daemon || restartTimer || shuttingDown()) return
    starts = starts.filter((at) => now() - at < STARTS_WINDOW_MS)
    if (starts.length < FREE_STARTS) {
      startDaemon(helperPath)
      return
    }
    const delay = Math.min(RESTART_DELAY_MAX_MS, RESTART_DELAY_MS * 2 ** (starts.length - FREE_STARTS))
    console.warn(`[jarn-desktop] ax-serve: debouncing daemon restart (${delay}ms)`)
    restartTimer = setTimeout(() => startDaemon(helperPath), delay).unref()
  }

  /** Kills the daemon and fails its pending requests. */
  function end(ended: Daemon, how: 'gone' | 'stopped', why: string, code: number | null): void {
    daemon = undefined
    quickTimeouts = []
    events.restarted()
    const when = how === 'gone' && !ended.ready ? ' before ready' : ''
    console.warn(`[jarn-desktop] ax-serve: daemon ${how} (${why})${when}`)
    ended.pipe?.destroy()
    ended.child.kill('SIGKILL')
    for (const job of [...inFlight.values()]) {
      const message = `jarn-ax-win daemon ${how === 'gone' ? 'exited' : 'stopped'} during ${job.word}`
      job.fail(new HelperRunError(message, { code: code || 1, reason: 'child_exit' }))
    }
  }

  /** Handles a daemon that exited by itself. */
  function onDaemonGone(lost: Daemon, why: string, code: number | null): void {
    if (lost !== daemon) return
    end(lost, 'gone', why, code)
    if (lost.ready) restartWhenNeeded()
    else noteFailedStart()
  }

  function dropDaemon(dropped: Daemon, why: string): void {
    if (dropped !== daemon) return
    end(dropped, 'stopped', why, null)
    restartWhenNeeded()
  }

  function sendNext(): void {
    for (const job of [...queued]) {
      if (!daemon?.ready) return
      const { id, args, lane, word: method } = job
      const waits = isInTurn(lane) && [...inFlight.values()].some((other) => other.lane === lane)
      if (waits || !queued.delete(job) || !job.send()) continue
      inFlight.set(id, job)
      write({ id, lane, method, params: { args }, timeoutMs: job.timeLeftMs() })
    }
  }

  const write = (request: object) =>
    daemon?.pipe?.write(`${JSON.stringify({ jsonrpc: '2.0', ...request })}\n`)
  const cancel = ({ id }: HelperJob) =>
    write({ id: events.nextId(), lane: 0, method: 'cancel', params: { targetId: id } })

  function onPipeLine({ id, method, params, result, error }: JsonObject): void {
    if (method === 'watch.event') events.watched(asObject(params) ?? {})
    const job = inFlight.get(id as number)
    if (!job) return
    if (job.lane === 0) quickTimeouts = []
    const run = asObject(result)
    if (error) {
      const { code, message, reason } = asObject(error) ?? {}
      job.fail(
        new HelperRunError(typeof message === 'string' && message ? message : `Command failed: ${job.word}`, {
          code: typeof code === 'number' ? code : 1,
          ...(typeof reason === 'string' ? { reason } : {}),
        }),
      )
    } else if (run && ('out' in run || 'code' in run)) job.answer(runOf(run, 0))
    else job.answer({ out: JSON.stringify(result ?? null), err: '', code: 0 })
  }

  /** An occasional timeout of a quick read is tolerated. */
  function isForgiven({ word }: HelperJob): boolean {
    quickTimeouts = [...quickTimeouts.filter((at) => now() - at < QUICK_TIMEOUTS_WINDOW_MS), now()]
    const count = quickTimeouts.length
    if (count >= QUICK_TIMEOUTS_MAX) return false
    console.warn(
      `[jarn-desktop] ax-serve: lane-0 ${word} timed out (${count}/${QUICK_TIMEOUTS_MAX} in 30s); keeping daemon`,
    )
    return true
  }

  return {
    mode: 'daemon',
    take(job) {
      if (shuttingDown()) {
        job.fail(notRun(job, 'app is quitting', 'stopped'))
        return
      }
      if (daemon && daemon.helperPath !== job.helperPath) end(daemon, 'stopped', 'helper path changed', null)
      if (!daemon && !restartTimer) {
        startDaemon(job.helperPath)
        // The next transport has taken the job.
        if (failedStarts >= SERVE_START_FAILURES) return
        if (!daemon) {
          job.fail(notRun(job, 'daemon unavailable', 'unavailable'))
          return
        }
      }
      job.onSettled = () => {
        queued.delete(job)
        if (inFlight.delete(job.id)) sendNext()
      }
      queued.add(job)
      sendNext()
    },
    timedOut(job) {
      if (job.lane === 3) cancel(job)
      if (job.lane === 3 || (job.lane === 0 && isForgiven(job))) {
        job.fail(timedOut(job, false))
        return
      }
      // Removed before it is answered, or the next job would be sent to the hung daemon.
      inFlight.delete(job.id)
      if (daemon) dropDaemon(daemon, `${job.word} passed ${job.timeoutMs}ms`)
      job.fail(timedOut(job, true))
      scheduleDaemonRestart(job.helperPath)
    },
    aborted(job) {
      if (job.lane === 3) cancel(job)
    },
    prewarm: startDaemon,
  }
}
