import type { ChildProcess } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { ControlRequest, ControlResults } from '../../../shared/desktop/helper/streams.ts'
import { asObject, type JsonObject } from '../../../shared/util/json.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import type { HelperChildren } from '../helper/helper-children.ts'
import { followHelper } from '../helper/lasting-helper.ts'

const WATCH_REPLAY_TIMEOUT_MS = 2000
const MAX_PENDING_CHARS = 1024 * 1024

/** The helper's reply, not yet validated. */
export type ControlReply<Kind extends ControlRequest['kind']> = {
  status?: string
  reason?: string
} & Partial<ControlResults[Kind]>

/** Null: the request never reached a helper, or had no result. "ended": the helper ended before it answered. */
type ControlAnswer<Kind extends ControlRequest['kind']> = ControlReply<Kind> | 'timeout' | 'ended' | null

/** An event from the helper ("user-input"), or the state of the watch after the helper was replaced. */
export type ControlEvent = JsonObject & { event: string }

interface ControlHelperDeps extends Pick<HelperChildren, 'trackHelperChild' | 'helperShutdownBegun'> {
  os: Pick<OperatingSystem, 'spawn'>
  axBinaryPath(): string | null
}

export type ControlHelper = ReturnType<typeof createControlHelper>

/** Runs the helper that controls background windows, and watches for the user's input in them. */
export function createControlHelper(deps: ControlHelperDeps) {
  const { os, axBinaryPath, trackHelperChild, helperShutdownBegun } = deps
  type Answer = ControlAnswer<ControlRequest['kind']>

  let current: ChildProcess | undefined
  const waiting = new Map<string, (answer: Answer) => void>()
  const listeners = createListeners<[event: ControlEvent]>('[jarn-desktop] control helper')
  /** The processes for which the user's own input is reported. */
  let watched: readonly number[] = []

  function stopHelper(reason: 'timeout' | 'ended'): void {
    const child = current
    current = undefined
    const unanswered = [...waiting.values()]
    waiting.clear()
    for (const answer of unanswered) answer(reason)
    if (!child) return
    if (reason === 'timeout') child.once('exit', ensureHelper)
    // A hung process may ignore a gentler signal.
    child.kill('SIGKILL')
    if (watched.length > 0) listeners.emit({ event: 'watch-lost', pids: watched })
  }

  function routeHelperLine(line: JsonObject): void {
    const { id, event, result } = line
    if (typeof id === 'string') waiting.get(id)?.(asObject(result))
    else if (id === undefined && typeof event === 'string') listeners.emit({ ...line, event })
  }

  function startHelper(): ChildProcess | undefined {
    const helperPath = axBinaryPath()
    if (!helperPath || helperShutdownBegun()) return undefined
    try {
      const child = os.spawn(helperPath, ['control'], {
        stdio: ['pipe', 'pipe', 'ignore'],
        windowsHide: true,
      })
      return trackHelperChild(child, 'ax-control')
    } catch (error) {
      console.warn(`[jarn-control] helper spawn failed: ${messageOf(error)}`)
      return undefined
    }
  }

  function ensureHelper(): ChildProcess | undefined {
    if (current) return current
    const child = startHelper()
    if (!child) return undefined
    const ended = () => {
      if (child === current) stopHelper('ended')
    }
    const onLine = (line: JsonObject) => {
      if (child === current) routeHelperLine(line)
    }
    followHelper(child, onLine, ended, { maxChars: MAX_PENDING_CHARS, tooLong: ended })
    // It couldn't be started.
    if (child.pid === undefined) return undefined
    current = child
    if (watched.length > 0) void replayWatch(child)
    return child
  }

  function send(
    child: ChildProcess,
    request: ControlRequest,
    timeoutMs: number,
    onTimeout: (answer: (answer: Answer) => void) => void,
  ): Promise<Answer> {
    return new Promise((resolve) => {
      const id = randomUUID()
      const answer = (given: Answer) => {
        clearTimeout(timer)
        waiting.delete(id)
        resolve(given)
      }
      const timer = setTimeout(() => onTimeout(answer), timeoutMs).unref()
      waiting.set(id, answer)
      child.stdin!.write(`${JSON.stringify({ id, request })}\n`, (error) => {
        if (!error) return
        answer(null)
        if (child === current) stopHelper('ended')
      })
    })
  }

  /** A new helper does not know what the previous one watched. It is asked until it answers, because it may start slowly. */
  async function replayWatch(child: ChildProcess): Promise<void> {
    const replayed = watched
    const pids = [...replayed]
    const ask = () =>
      send(child, { kind: 'control-watch', pids }, WATCH_REPLAY_TIMEOUT_MS, (give) => give(null))
    let answer: Answer = null
    // Asking again after a new watch request would undo that request.
    while (answer === null && child === current && watched === replayed) answer = await ask()
    const { status, tap: taps } = (asObject(answer) ?? {}) as ControlReply<'control-watch'>
    const tap = status === 'ok' && taps === true
    console.log(
      `[jarn-control] helper restarted; watch re-sent pids=${pids.join(',')} tap=${tap}${tap ? '' : ' (intervention detection is off)'}`,
    )
    listeners.emit({ event: 'watch-replayed', pids, tap })
  }

  async function helperTransport(request: ControlRequest, timeoutMs: number): Promise<Answer> {
    const pids = request.kind === 'control-watch' ? request.pids : undefined
    if (pids) {
      // A helper that starts now gets only the new list.
      watched = []
      if (pids.length === 0 && !current) return { status: 'ok', tap: false, syntheticFocus: false }
    }
    const child = ensureHelper()
    if (pids) watched = pids
    return child ? send(child, request, timeoutMs, () => stopHelper('timeout')) : null
  }

  return {
    helperTransport: helperTransport as <Request extends ControlRequest>(
      request: Request,
      timeoutMs: number,
    ) => Promise<ControlAnswer<Request['kind']>>,

    /** Returns an unsubscribe function. */
    onControlEvent: listeners.add,
  }
}
