import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { rmSync } from 'node:fs'
import type { Socket } from 'node:net'
import type { AxRpcError, AxRpcRequest, Lane } from '../../../shared/desktop/helper/daemon.ts'
import { readOptions } from '../commands/command.ts'
import { readLines, writeLine } from '../json-lines.ts'
import { printedRun } from '../printed.ts'
import { startListening } from '../private-socket.ts'
import type { Session } from '../session.ts'
import { createTurns } from './take-turns.ts'

const INPUT_LANE: Lane = 1

/** The reason codes by which callers distinguish failures. */
const REASONS: Record<string, string> = {
  aborted: 'aborted',
  'not-trusted': 'permission_denied',
  'stale-target': 'stale_target',
  'target-mismatch': 'stale_target',
  'unknown-command': 'unsupported',
  usage: 'invalid_params',
}

/** A request that has not been answered yet. */
interface Job {
  lane: Lane
  begun: boolean
  stop: AbortController
}

/** Serves requests over a socket that only this user can reach, and prints its path. */
export async function daemon(session: Session, args: readonly string[]): Promise<void> {
  const { system } = session
  const { socket: file } = readOptions(args).options
  const path = file ?? `\\\\.\\pipe\\jarn-ax-${process.pid}-${randomUUID()}`
  const params = system === 'win32' ? { pipe: path } : { socket: path }
  const ready = { jsonrpc: '2.0', method: 'daemon.ready', params }
  const inTurn = createTurns()

  /** The reply as this system's callers take it from a daemon. */
  function outcomeOf(args: readonly string[], reply: Record<string, unknown>): object {
    if (system === 'win32') return { result: printedRun(args, reply) }
    if (reply.ok !== false) return { result: reply }
    const { ok, ...data } = reply
    const message = String(data.error)
    const reason = Object.hasOwn(REASONS, message) ? REASONS[message]! : 'failed'
    return { error: { code: -32000, reason, message, data } satisfies AxRpcError }
  }

  async function serve(socket: Socket) {
    const jobs = new Map<number, Job>()
    const buttonsDown = new Set<string>()
    const answer = (id: number, outcome: object) => writeLine({ jsonrpc: '2.0', id, ...outcome }, socket)

    async function work({ id, lane, method, params = {}, timeoutMs }: AxRpcRequest) {
      const { args = [method], input } = 'args' in params ? params : {}
      const deadline = performance.now() + (timeoutMs ?? Number.POSITIVE_INFINITY)
      const job: Job = { lane, begun: false, stop: new AbortController() }
      const { signal } = job.stop
      jobs.set(id, job)
      signal.addEventListener('abort', () => {
        if (!job.begun) answer(id, outcomeOf(args, { ok: false, error: 'aborted' }))
      })
      await inTurn(lane, async () => {
        // A caller whose timeout has passed has given up, so its input must not be sent late.
        if (signal.aborted || performance.now() > deadline) return
        job.begun = true
        const started = performance.now()
        if (method === 'mouse_down') buttonsDown.add(args[3] ?? 'left')
        if (method === 'mouse_up') buttonsDown.delete(args[3] ?? args[1] ?? 'left')
        const reply = await session.run(args, input, signal)
        const ms = Math.round((performance.now() - started) * 100) / 100
        answer(id, { ...outcomeOf(args, reply as Record<string, unknown>), ms, lane })
      })
      jobs.delete(id)
    }

    function take(request: AxRpcRequest) {
      const { id, method, params = {} } = request
      if (method === 'cancel') {
        if ('targetId' in params) jobs.get(params.targetId)?.stop.abort()
        answer(id, { result: {} })
      } else if (method === 'cancel_queued') {
        const waiting = [...jobs.values()].filter(
          ({ lane, begun, stop }) => lane === INPUT_LANE && !begun && !stop.signal.aborted,
        )
        for (const { stop } of waiting) stop.abort()
        answer(id, { result: { cancelledCount: waiting.length } })
      } else void work(request)
    }

    socket.on('error', () => socket.destroy())
    writeLine(ready, socket)
    try {
      for await (const request of readLines(socket)) take(request as unknown as AxRpcRequest)
    } catch {
      // The caller has gone.
    }
    for (const { stop } of jobs.values()) stop.abort()
    for (const button of buttonsDown)
      void inTurn(INPUT_LANE, async () => void (await session.run(['mouse_up', button])))
  }

  if (file) process.on('exit', () => rmSync(file, { force: true }))
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, () => process.exit(0))
  const server = await startListening(path, (socket) => void serve(socket))
  writeLine(ready)
  await once(server, 'close')
}
