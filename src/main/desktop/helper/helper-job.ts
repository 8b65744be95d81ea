import type { Lane } from '../../../shared/desktop/helper/daemon.ts'
import { isInputCommand, laneForAxCommand } from '../../../shared/desktop/helper/lanes.ts'
import { awakeTimeout } from '../../../shared/util/awake-timeout.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import { textOr } from '../../../shared/util/json.ts'
import { type AxCliResult, type AxRunOptions, HelperRunError } from './run-result.ts'

const DEFAULT_TIMEOUT_MS = 10_000
const DEFAULT_MAX_BUFFER = 8 * 1024 * 1024

/** A command for the Windows helper, from request to its single answer. */
export interface HelperJob {
  readonly id: number
  readonly helperPath: string
  readonly args: readonly string[]
  readonly word: string
  readonly lane: Lane
  readonly isInput: boolean
  readonly timeoutMs: number
  readonly maxBuffer: number
  readonly sent: boolean
  timeLeftMs(): number
  /** Called right before the job is written. Returns false when it must not be sent and has been answered. */
  send(): boolean
  answer(run: { out: string; err: string; code: number }): void
  succeed(result: AxCliResult): void
  fail(error: HelperRunError): void
  /** Answers a job that hasn't been sent. */
  drop(reason: string, code?: string | number): void
  /** Called once when the job is answered. The transport that owns the job sets it. */
  onSettled(): void
}

interface JobEvents {
  /** Called when a sent job times out. */
  timedOut(job: HelperJob): void
  /** Called when a sent job is aborted. */
  aborted(job: HelperJob): void
  settled(job: HelperJob): void
}

export function createHelperJob(
  id: number,
  helperPath: string,
  args: readonly string[],
  { timeout = 0, maxBuffer = 0, signal, allowed }: AxRunOptions,
  events: JobEvents,
): { job: HelperJob; result: Promise<AxCliResult> } {
  const { promise: result, resolve, reject } = Promise.withResolvers<AxCliResult>()
  const [word = ''] = args
  const timeoutMs = timeout > 0 ? timeout : DEFAULT_TIMEOUT_MS
  const deadline = performance.now() + timeoutMs
  let sent = false
  let settled = false

  function settle(): boolean {
    if (settled) return false
    settled = true
    cancelTimeout()
    signal?.removeEventListener('abort', abort)
    events.settled(job)
    job.onSettled()
    return true
  }

  const job: HelperJob = {
    id,
    helperPath,
    args,
    word,
    lane: laneForAxCommand(word) ?? 0,
    isInput: isInputCommand(word),
    timeoutMs,
    maxBuffer: maxBuffer > 0 ? maxBuffer : DEFAULT_MAX_BUFFER,
    get sent() {
      return sent
    },
    timeLeftMs: () => Math.max(1, Math.round(deadline - performance.now())),

    send() {
      if (settled) return false
      if (allowed && !allowed()) {
        job.drop('input-unavailable', 1)
        return false
      }
      sent = true
      return true
    },
    answer({ out, err, code }) {
      if (out.length > job.maxBuffer) {
        const stdout = out.slice(0, job.maxBuffer)
        const facts = { code: 'ERR_CHILD_PROCESS_STDIO_MAXBUFFER', stdout, stderr: err }
        job.fail(new HelperRunError('stdout maxBuffer length exceeded', facts))
      } else if (code === 0) job.succeed({ stdout: out, stderr: err })
      else {
        const message = `Command failed: ${helperPath} ${word}`
        job.fail(new HelperRunError(message, { code, stdout: out, stderr: err }))
      }
    },
    succeed(answer) {
      if (settle()) resolve(answer)
    },
    fail(error) {
      if (settle()) reject(error)
    },
    drop(reason, code = 'ABORT_ERR') {
      const stdout = JSON.stringify({ ok: false, error: reason })
      job.fail(new HelperRunError(reason, { code, reason, stdout }))
    },
    onSettled() {},
  }

  const abort = () => (sent ? events.aborted(job) : job.drop('cancelled'))
  const cancelTimeout = awakeTimeout(timeoutMs, timeoutMs, () => {
    if (sent) events.timedOut(job)
    else job.drop(`not sent within ${timeoutMs}ms`, 'ETIMEDOUT')
  })
  signal?.addEventListener('abort', abort, { once: true })
  return { job, result }
}

export const notRun = ({ word }: HelperJob, why: string, reason: string) =>
  new HelperRunError(`jarn-ax-win ${word} not run: ${why}`, { code: 1, reason })

/** `killed` means that the helper had to be killed. */
export const timedOut = ({ word, timeoutMs }: HelperJob, killed: boolean) =>
  new HelperRunError(`jarn-ax-win ${word} timed out after ${timeoutMs}ms`, {
    killed,
    signal: killed ? 'SIGTERM' : null,
    reason: 'timeout',
  })

/** Converts a persistent helper's reply to a run's outcome. */
export const runOf = ({ out, err, code }: JsonObject, unknownCode: number) => ({
  out: textOr(out, ''),
  err: textOr(err, ''),
  code: typeof code === 'number' ? code : unknownCode,
})
