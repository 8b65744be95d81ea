/*
 * Answers JSON-RPC requests from a socket by having the practice Mac run them as commands. For
 * each connection, `serve` reads the lines and `take` sorts them: cancellations act at once on
 * that connection's `jobs`, and anything else goes to `work`, which waits for its lane, runs the
 * command and answers by id. Each job's abort signal joins the two paths: before the job begins it
 * brings an `aborted` answer, afterwards it is passed on to the Mac.
 */
import { once } from 'node:events'
import { rmSync } from 'node:fs'
import type { Socket } from 'node:net'
import { dirname, join } from 'node:path'
import { readOptions } from '../../../../src/helper/program/commands/command.ts'
import type { AxRpcError, AxRpcRequest, Lane } from '../../../../src/shared/desktop/helper/daemon.ts'
import { listenPrivately } from '../../socket.ts'
import { createLanes } from './lanes.ts'
import { stay } from './lasting.ts'
import { readLines } from './lines.ts'
import { printedRun } from './printed.ts'
import { systemName } from './system.ts'
import { tell } from './write.ts'

const INPUT_LANE: Lane = 1

/** The reason codes by which callers distinguish failures. */
const reasons: Record<string, string> = {
  aborted: 'aborted',
  'not-trusted': 'permission_denied',
  'stale-target': 'stale_target',
  'target-mismatch': 'stale_target',
  'unknown-command': 'unsupported',
  usage: 'invalid_params',
}

/** The reply as this system's callers take it from a daemon. */
function outcomeOf(args: readonly string[], reply: Record<string, unknown>): object {
  if (systemName === 'win32') return { result: printedRun(args, reply) }
  if (reply.ok !== false) return { result: reply }
  const { ok, ...data } = reply
  const message = String(data.error)
  // A known error gets its code, such as `usage` giving `invalid_params`; others get `failed`. The
  // message keeps the original word, and `data` any further facts.
  return { error: { code: -32000, reason: reasons[message] ?? 'failed', message, data } satisfies AxRpcError }
}

/** A request that has not been answered yet. */
interface Job {
  lane: Lane
  begun: boolean
  stop: AbortController
}

/** Serves requests over a socket that only this user can reach, and prints its path. */
export async function run(args: string[]): Promise<void> {
  const mac = await stay('daemon', args)
  const path =
    readOptions(args).options.socket ??
    join(dirname(process.env.JARN_PRACTICE_SOCKET!), `ax-${process.pid}.sock`)
  const params = systemName === 'win32' ? { pipe: path } : { socket: path }
  const ready = { jsonrpc: '2.0', method: 'daemon.ready', params }
  // So that it can also fail before it is ready.
  const { fault } = await mac.run(['daemon'])
  if (fault) await tell(ready, fault)
  // Shared by all connections, whereas `jobs` is separate for each, so a caller can cancel only
  // its own work.
  const inTurn = createLanes()

  async function serve(socket: Socket) {
    const jobs = new Map<number, Job>()
    const answer = (id: number, outcome: object, fault?: 'die' | 'half') =>
      tell({ jsonrpc: '2.0', id, ...outcome }, fault, socket)

    async function work({ id, lane, method, params = {}, timeoutMs }: AxRpcRequest) {
      // Without `args` the method is the command: `displays` with empty params runs
      // `['displays']`.
      const { args = [method], input } = 'args' in params ? params : {}
      // Counted from arrival, so time spent waiting for the lane uses it up.
      const deadline = performance.now() + (timeoutMs ?? Number.POSITIVE_INFINITY)
      const job: Job = { lane, begun: false, stop: new AbortController() }
      const { signal } = job.stop
      jobs.set(id, job)
      // A waiting job is answered at once instead of when its turn comes. One that has begun is
      // answered by its run, so that an id does not get two answers.
      signal.addEventListener('abort', () => {
        if (!job.begun) void answer(id, outcomeOf(args, { ok: false, error: 'aborted' }))
      })
      await inTurn(lane, async () => {
        // A caller whose timeout has passed has given up, so its input must not be sent late.
        if (signal.aborted || performance.now() > deadline) return
        job.begun = true
        const started = performance.now()
        const { reply, fault } = await mac.run(args, input, signal)
        const ms = Math.round((performance.now() - started) * 100) / 100
        await answer(id, { ...outcomeOf(args, reply as Record<string, unknown>), ms, lane }, fault)
      })
      jobs.delete(id)
    }

    function take(request: AxRpcRequest) {
      const { id, method, params = {} } = request
      if (method === 'cancel') {
        // An unknown or finished target is ignored, and the cancel itself is still answered.
        if ('targetId' in params) jobs.get(params.targetId)?.stop.abort()
        void answer(id, { result: {} })
      } else if (method === 'cancel_queued') {
        // Aborted jobs stay in `jobs` until their turn comes, so they are left out here to avoid
        // counting them twice.
        const waiting = [...jobs.values()].filter(
          ({ lane, begun, stop }) => lane === INPUT_LANE && !begun && !stop.signal.aborted,
        )
        for (const { stop } of waiting) stop.abort()
        void answer(id, { result: { cancelledCount: waiting.length } })
      } else void work(request)
    }

    // Without a listener, a socket error would be thrown and end the whole daemon.
    socket.on('error', () => socket.destroy())
    void tell(ready, undefined, socket)
    try {
      for await (const request of readLines(socket)) take(request as unknown as AxRpcRequest)
    } catch {
      // The caller has gone.
    }
    // Nobody is left to read the answers, so waiting input is dropped and running commands are
    // cancelled.
    for (const { stop } of jobs.values()) stop.abort()
  }

  process.on('exit', () => rmSync(path, { force: true }))
  // A signal's default action would skip the `exit` handler and leave the socket file behind.
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, () => process.exit(0))
  const server = await listenPrivately(path, (socket) => void serve(socket))
  await tell(ready)
  // The program exits as soon as a mode returns, so this holds it open while the server listens.
  await once(server, 'close')
}
