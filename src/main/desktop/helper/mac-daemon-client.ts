import type { ChildProcess } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { connect, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { AxRpcError, AxRpcReply, AxRpcRequest, Lane } from '../../../shared/desktop/helper/daemon.ts'
import { isInTurn } from '../../../shared/desktop/helper/lanes.ts'
import { awakeTimeout } from '../../../shared/util/awake-timeout.ts'
import { asObject, type JsonObject } from '../../../shared/util/json.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import {
  type DaemonSupervisorEvent,
  initialDaemonSupervisorState,
  reduceDaemonSupervisor,
} from './daemon-supervisor.ts'
import { readJsonLines } from './json-lines.ts'
import { followHelper } from './lasting-helper.ts'

const DEFAULT_READY_TIMEOUT_MS = 5000
const DEFAULT_RPC_TIMEOUT_MS = 5000
const CANCEL_QUEUED_TIMEOUT_MS = 500
/** No request was sent, because there is no daemon. */
export const DAEMON_UNAVAILABLE = 'Daemon unavailable'
/** A daemon that stays silent this long after a missed answer is considered hung. */
const SILENCE_TIMEOUT_MS = 10_000

interface MacDaemonDeps {
  /** Starts the helper with its input and output as pipes. */
  spawnDaemon(helperPath: string, args: string[]): ChildProcess
  shuttingDown(): boolean
  readyTimeoutMs?: number
  silenceTimeoutMs?: number
  /** Multiplies the time limits of the start and of each call. */
  patience?: number
}

export interface CallOptions {
  signal?: AbortSignal | undefined
  /** Called right before the request is sent. */
  allowed?: (() => boolean) | undefined
  /** For the whole call, the daemon's start included. */
  timeoutMs?: number | undefined
}

export type AxDaemonMacClient = ReturnType<typeof createAxDaemonMacClient>

interface Daemon {
  helperPath: string
  generation: number
  child: ChildProcess
  /** The private folder of its socket. */
  folder: string
  socket?: Socket
  ready: boolean
  /** Whether it became ready. */
  started: PromiseWithResolvers<boolean>
  /** When it first missed an answer, with no output since. */
  silentSince?: number | undefined
}

interface Pending {
  lane: Lane
  queuedAt: number
  settle(reply: AxRpcReply): void
}

export const errResp = (lane: Lane, reason: string, message: string, ms = 0): AxRpcReply & { ok: false } => ({
  ok: false,
  ms,
  lane,
  error: { code: -32000, reason, message },
})

const elapsed = (since: number) => Math.round((performance.now() - since) * 100) / 100

function removeFolder(folder: string): void {
  try {
    rmSync(folder, { recursive: true, force: true })
  } catch {
    // The system eventually clears its temporary folder.
  }
}

/** Starts the macOS helper daemon on first use, and calls it over its socket. */
export function createAxDaemonMacClient(deps: MacDaemonDeps) {
  const { spawnDaemon, shuttingDown } = deps
  const { patience = 1, silenceTimeoutMs = SILENCE_TIMEOUT_MS } = deps
  const { readyTimeoutMs = patience * DEFAULT_READY_TIMEOUT_MS } = deps
  let supervisor = initialDaemonSupervisorState
  let manualUnpark = false
  let daemon: Daemon | undefined
  let lastId = 0
  const pending = new Map<number, Pending>()
  const watchers = createListeners<[event: JsonObject]>('[jarn-desktop] ax-daemon-mac')

  function dispatchSup(event: DaemonSupervisorEvent): boolean {
    const { state, effects } = reduceDaemonSupervisor(supervisor, event)
    supervisor = state
    for (const effect of effects) {
      if (effect.type === 'parked') console.warn(`[jarn-desktop] ax-daemon-mac parked: ${effect.reason}`)
    }
    return effects.some(({ type }) => type === 'spawn')
  }

  function rejectAllInFlight(reason: string, message: string): void {
    for (const { lane, queuedAt, settle } of [...pending.values()])
      settle(errResp(lane, reason, message, elapsed(queuedAt)))
  }

  function teardownChildAndSocket(): void {
    if (!daemon) return
    const { child, folder, socket, started } = daemon
    daemon = undefined
    socket?.destroy()
    child.kill()
    removeFolder(folder)
    started.resolve(false)
  }

  /** The next call starts another daemon. */
  function lose(lost: Daemon, message: string): void {
    if (lost !== daemon) return
    teardownChildAndSocket()
    dispatchSup({ type: 'child_exit', instanceGenId: lost.generation })
    rejectAllInFlight('child_exit', message)
  }

  /**
   * One missed answer proves nothing: long work is silent too, and a cancelled drag must still release its
   * button.
   */
  function noteMissedAnswer(of: Daemon): void {
    of.silentSince ??= performance.now()
    if (performance.now() - of.silentSince < silenceTimeoutMs) return
    console.warn('[jarn-desktop] ax-daemon-mac stopped answering; the next call starts another')
    of.child.kill('SIGKILL')
    lose(of, 'daemon stopped answering')
  }

  function stop(): void {
    teardownChildAndSocket()
    dispatchSup({ type: 'stop' })
    rejectAllInFlight('aborted', 'Daemon stopped')
  }

  function connectToSocket(of: Daemon, path: string): void {
    const socket = connect(path)
    of.socket = socket
    socket.on('error', () => lose(of, 'socket error'))
    socket.on('close', () => lose(of, 'socket closed'))
    readJsonLines(socket, (line) => {
      if (of !== daemon) return
      of.silentSince = undefined
      handleSocketLine(of, line)
    })
  }

  function handleSocketLine(from: Daemon, { id, method, params, ms, lane, result, error }: JsonObject): void {
    const facts = asObject(params)
    if (method === 'daemon.ready' && facts) {
      from.ready = true
      dispatchSup({ type: 'ready', instanceGenId: from.generation })
      from.started.resolve(true)
    } else if (method === 'watch.event' && facts) watchers.emit(facts)
    else if (typeof id === 'number') {
      const asked = pending.get(id)
      if (!asked) return
      const about = {
        ms: typeof ms === 'number' ? ms : elapsed(asked.queuedAt),
        lane: typeof lane === 'number' ? (lane as Lane) : asked.lane,
      }
      asked.settle(
        error
          ? { ok: false, ...about, error: errorOf(asObject(error) ?? {}) }
          : { ok: true, ...about, result: (result ?? {}) as JsonObject },
      )
    }
  }

  async function start(helperPath: string): Promise<boolean> {
    if (daemon && daemon.helperPath !== helperPath) stop()
    const spawns = dispatchSup({ type: 'start', manualUnpark })
    manualUnpark = false
    if (!spawns) return false

    const generation = supervisor.instanceGenId
    let folder: string | undefined
    let child: ChildProcess
    try {
      folder = mkdtempSync(join(tmpdir(), `jarn-ax-${process.pid}-`))
      const path = join(folder, 'daemon.sock')
      child = spawnDaemon(helperPath, ['daemon', `--socket=${path}`, `--parent-pid=${process.pid}`])
    } catch (error) {
      console.warn(`[jarn-desktop] ax-daemon-mac spawn failed: ${messageOf(error)}`)
      if (folder) removeFolder(folder)
      dispatchSup({ type: 'child_exit', instanceGenId: generation })
      return false
    }

    const started = Promise.withResolvers<boolean>()
    const starting: Daemon = { helperPath, generation, child, folder, ready: false, started }
    daemon = starting
    followHelper(
      child,
      ({ method, params }) => {
        const facts = asObject(params)
        if (method !== 'daemon.ready' || !facts || starting.socket || starting !== daemon) return
        const { socket } = facts
        connectToSocket(starting, typeof socket === 'string' && socket ? socket : join(folder, 'daemon.sock'))
      },
      ({ why, code }) =>
        lose(starting, why.startsWith('error') ? 'daemon process error' : `daemon exited (${code})`),
    )
    const timer = setTimeout(() => {
      console.warn(`[jarn-desktop] ax-daemon-mac startup timed out after ${readyTimeoutMs}ms`)
      lose(starting, 'socket ready timeout')
    }, readyTimeoutMs).unref()
    return started.promise.finally(() => clearTimeout(timer))
  }

  /** Starts a daemon for this helper if none runs. Returns whether one is ready. */
  function ensureStarted(helperPath: string): Promise<boolean> {
    if (daemon?.helperPath === helperPath) return daemon.started.promise
    return shuttingDown() ? Promise.resolve(false) : start(helperPath)
  }

  function send(request: Omit<AxRpcRequest, 'jsonrpc' | 'id'>): number {
    const id = ++lastId
    daemon?.socket?.write(`${JSON.stringify({ jsonrpc: '2.0', id, ...request })}\n`)
    return id
  }

  /** Never rejects. */
  function call(
    helperPath: string,
    lane: Lane,
    method: AxRpcRequest['method'],
    params: AxRpcRequest['params'] = {},
    { signal, allowed, timeoutMs: wantedMs }: CallOptions = {},
  ): Promise<AxRpcReply> {
    const timeoutMs = patience * (wantedMs && wantedMs > 0 ? wantedMs : DEFAULT_RPC_TIMEOUT_MS)
    const queuedAt = performance.now()
    const refusal = () =>
      signal?.aborted
        ? errResp(lane, 'aborted', 'aborted', elapsed(queuedAt))
        : allowed && !allowed()
          ? errResp(lane, 'permission_denied', 'input-unavailable', elapsed(queuedAt))
          : undefined
    const refused = refusal()
    if (refused) return Promise.resolve(refused)

    const { promise, resolve } = Promise.withResolvers<AxRpcReply>()
    let settled = false
    let id: number | undefined
    function settle(reply: AxRpcReply): void {
      settled = true
      cancelTimeout()
      signal?.removeEventListener('abort', abort)
      if (id !== undefined) pending.delete(id)
      resolve(reply)
    }
    function giveUp(reason: string, message: string, ms: number): void {
      // Cancelled, because other requests queue behind it.
      if (id !== undefined && isInTurn(lane)) send({ lane: 0, method: 'cancel', params: { targetId: id } })
      settle(errResp(lane, reason, message, ms))
    }
    const abort = () => giveUp('aborted', 'aborted', elapsed(queuedAt))
    const cancelTimeout = awakeTimeout(timeoutMs, timeoutMs, () => {
      giveUp('timeout', `${method} timed out after ${timeoutMs}ms`, timeoutMs)
      if (daemon?.ready) noteMissedAnswer(daemon)
    })
    signal?.addEventListener('abort', abort, { once: true })

    void ensureStarted(helperPath).then(() => {
      if (settled) return
      const late = refusal()
      if (late) settle(late)
      else if (!daemon?.ready) settle(errResp(lane, 'unavailable', DAEMON_UNAVAILABLE))
      else if (!daemon.socket?.writable) settle(errResp(lane, 'child_exit', 'Socket write failed'))
      else {
        const left = Math.max(1, Math.round(timeoutMs - (performance.now() - queuedAt)))
        id = send({ lane, method, params, timeoutMs: left })
        pending.set(id, { lane, queuedAt, settle })
      }
    })
    return promise
  }

  return {
    call,
    ensureStarted,

    /** Drops the input that the daemon hasn't started. Returns the number of requests dropped. */
    async cancelQueuedLane1(): Promise<number> {
      if (!daemon?.ready) return 0
      const reply = await call(
        daemon.helperPath,
        0,
        'cancel_queued',
        {},
        { timeoutMs: CANCEL_QUEUED_TIMEOUT_MS },
      )
      const count = reply.ok ? reply.result.cancelledCount : 0
      return typeof count === 'number' ? count : 0
    },

    /** Subscribes to the daemon's watch events. Returns an unsubscribe function. */
    onWatchEvent: watchers.add,

    /** Lets the next call start a daemon that was abandoned. */
    unpark(): void {
      manualUnpark = true
    },

    stop,
  }
}

function errorOf({ code, reason, message, data }: JsonObject): AxRpcError {
  const facts = asObject(data)
  return {
    code: typeof code === 'number' ? code : -32000,
    reason: typeof reason === 'string' ? reason : 'unavailable',
    message: typeof message === 'string' ? message : 'Daemon error',
    ...(facts ? { data: facts } : {}),
  }
}
