import { rmSync } from 'node:fs'
import { createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { readOptions } from '../commands/command.ts'
import { connectToMac } from './connect.ts'
import { breakOff } from './fault.ts'
import { createLanes } from './lanes.ts'
import { endWithParent, nameProcess } from './lasting.ts'
import { readLines } from './lines.ts'
import { printedRun } from './printed.ts'
import { systemName } from './system.ts'

interface Request {
  id: number
  lane: number
  method: string
  params?: { args?: string[]; input?: string; targetId?: number }
  timeoutMs?: number
}

/** What callers tell failures apart by. */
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
  if (reply?.ok !== false) return { result: reply }
  const { ok, error, ...data } = reply
  return { error: { code: -32000, reason: reasons[String(error)] ?? 'failed', message: error, data } }
}

/** Answers many requests over a socket that only this user reaches, and tells its caller where that is. */
export async function run(args: string[]): Promise<void> {
  nameProcess('daemon')
  endWithParent(args)
  const mac = await connectToMac({}, () => process.exit(1))
  // So that a daemon can also fail before it is ready.
  const { fault } = await mac.call('runCommand', { id: 0, args: ['daemon'], system: systemName })
  if (fault) breakOff(fault, '{"method":"daemon.ready"}\n', process.stdout)

  const path = readOptions(args).options.socket ?? join(tmpdir(), `jarn-ax-${process.pid}.sock`)
  const place = systemName === 'win32' ? { pipe: path } : { socket: path }
  const ready = `${JSON.stringify({ jsonrpc: '2.0', method: 'daemon.ready', params: { ...place, pid: process.pid } })}\n`
  /** Numbers for the Mac: requests of several callers may have the same. */
  let lastRun = 0

  async function serve(socket: Socket) {
    const lanes = createLanes()
    const runs = new Map<number, number>()
    const answer = (id: number, outcome: object) => {
      if (socket.writable) socket.write(`${JSON.stringify({ jsonrpc: '2.0', id, ...outcome })}\n`)
    }

    function take({ id, lane, method, params = {}, timeoutMs }: Request) {
      if (method === 'cancel') {
        const target = params.targetId ?? 0
        if (lanes.cancel(target)) mac.tell('cancelCommand', { id: runs.get(target) ?? 0 })
        answer(id, { result: {} })
        return
      }
      if (method === 'cancel_queued') {
        answer(id, { result: { cancelledCount: lanes.dropInput() } })
        return
      }
      const { args = [method], input } = params
      const deadline = Date.now() + (timeoutMs ?? Number.POSITIVE_INFINITY)
      const drop = () => answer(id, outcomeOf(args, { ok: false, error: 'aborted' }))
      lanes.add({
        id,
        lane,
        drop,
        async run() {
          // Its caller has given up by now, and must not be surprised by input that comes after all.
          if (Date.now() > deadline) return
          const started = performance.now()
          const number = ++lastRun
          runs.set(id, number)
          const asked = { id: number, args, ...(input === undefined ? {} : { input }), system: systemName }
          const { reply, fault } = await mac.call('runCommand', asked)
          runs.delete(id)
          const ms = Math.round((performance.now() - started) * 100) / 100
          const outcome = { ...outcomeOf(args, reply as Record<string, unknown>), ms, lane }
          if (fault) breakOff(fault, JSON.stringify({ jsonrpc: '2.0', id, ...outcome }), socket)
          else answer(id, outcome)
        },
      })
    }

    socket.on('error', () => socket.destroy())
    socket.write(ready)
    try {
      for await (const request of readLines(socket)) take(request as unknown as Request)
    } catch {
      // The caller has gone.
    }
    lanes.dropInput()
    for (const number of runs.values()) mac.tell('cancelCommand', { id: number })
  }

  const server = createServer(serve)
  process.on('exit', () => rmSync(path, { force: true }))
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, () => process.exit(0))
  // The socket is made within this call, and closed to other users from the start.
  const before = process.umask(0o177)
  server.listen(path, () => process.stdout.write(ready))
  process.umask(before)
}
