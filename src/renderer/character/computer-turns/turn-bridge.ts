/*
 * Carries computer-turn requests to the main process and sorts their outcomes. Turns, streams and
 * mode calls all pass through `send`, which links the caller's signal to a cancel request while
 * the call runs. Turns and streams then go through `runTurn`, which throws for aborts and
 * deadlines, whereas the mode calls catch what is thrown and return it as an error word. A stream
 * also listens to the shared event feed and picks out its own events by request id.
 */
import type {
  ComputerTurnCall,
  ComputerTurnEvent,
  PageFrame,
  TurnBlockEvent,
} from '../../../shared/ipc/computer-turns.ts'
import { asObject, type JsonObject, textOr } from '../../../shared/util/json.ts'
import { deadlineError, stoppedError } from '../../shared/backend/request-scope.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'

/** The main process's computer-turn channels. */
export interface ComputerTurnApi {
  call(call: ComputerTurnCall): Promise<unknown>
  stream(call: ComputerTurnCall): Promise<unknown>
  cancel(requestId: string): unknown
  putFrame(frame: PageFrame): Promise<unknown>
  onEvent(listener: (event: ComputerTurnEvent) => void): () => void
}

type CallOptions = Pick<ComputerTurnCall, 'headers' | 'timeoutMs'> & { signal?: AbortSignal }

interface StreamOptions extends CallOptions {
  onText?(delta: string, full: string): void
  onBlock?(block: TurnBlockEvent): void
}

interface ModeResult {
  /** 0 when no reply came. */
  status: number
  body: JsonObject
  error?: string
}

export type ComputerTurnBridge = ReturnType<typeof computerTurnBridge>

/** Adds cancellation by an abort signal, and uniform failures, to the computer-turn channels. */
export function computerTurnBridge(api: ComputerTurnApi) {
  async function send(
    channel: 'call' | 'stream',
    call: Pick<ComputerTurnCall, 'requestId' | 'mode' | 'request'>,
    { signal, headers, timeoutMs }: CallOptions,
  ): Promise<JsonObject | null> {
    // A signal that has already aborted does not fire again, so a listener alone would miss it and
    // the request would go out.
    if (signal?.aborted) throw stoppedError()
    const cancel = () => withoutWaiting(() => api.cancel(call.requestId))
    signal?.addEventListener('abort', cancel)
    try {
      return asObject(await api[channel]({ ...call, headers, timeoutMs }))
    } finally {
      // Without this, a later abort would cancel a request that has already ended, and a signal
      // reused for many calls would gather listeners.
      signal?.removeEventListener('abort', cancel)
    }
  }

  async function runTurn(
    channel: 'call' | 'stream',
    requestId: string,
    request: JsonObject,
    options: CallOptions,
  ): Promise<JsonObject> {
    // A reply that is not an object counts as a failed turn with status 0.
    const reply = (await send(channel, { requestId, mode: 'turn', request }, options)) ?? {
      success: false,
      status: 0,
    }
    // A turn that succeeded although the signal aborted meanwhile is still returned; a reply
    // marked `aborted` throws in any case.
    if (reply.aborted || (options.signal?.aborted && reply.success !== true)) throw stoppedError()
    // A stream that broke off with the timeout stays a result, so the caller can read the reply.
    if (reply.timedOut && !reply.streamFailed) throw deadlineError()
    return reply
  }

  const modeCall =
    (mode: Exclude<ComputerTurnCall['mode'], 'turn'>) =>
    async (request: JsonObject, options: CallOptions = {}): Promise<ModeResult> => {
      try {
        const reply = await send('call', { requestId: crypto.randomUUID(), mode, request }, options)
        // A numeric status shows that a reply came, so an error status such as 500 is passed on
        // with its body instead of becoming "network".
        if (typeof reply?.status !== 'number') return { status: 0, body: {}, error: 'network' }
        return {
          status: reply.status,
          body: asObject(reply.body) ?? {},
          error: textOr(reply.error, undefined),
        }
      } catch (error) {
        const isAbort = error instanceof Error && error.name === 'AbortError'
        return { status: 0, body: {}, error: isAbort ? 'aborted' : 'network' }
      }
    }

  return {
    /** Throws an AbortError or a TimeoutError; any other failure is a result. */
    turn: (request: JsonObject, options: CallOptions = {}) =>
      runTurn('call', crypto.randomUUID(), request, options),

    async stream(request: JsonObject, options: StreamOptions = {}): Promise<JsonObject> {
      const requestId = crypto.randomUUID()
      // Subscribing comes before sending, so that no early event is missed. The feed also carries
      // other requests' events, hence the id check.
      const unsubscribe = api.onEvent((event) => {
        if (event.requestId !== requestId) return
        withoutWaiting(() =>
          event.kind === 'text' ? options.onText?.(event.delta, event.full) : options.onBlock?.(event),
        )
      })
      // `finally` ends the subscription when the turn throws as well.
      return runTurn('stream', requestId, request, options).finally(unsubscribe)
    },

    plan: modeCall('plan'),
    verify: modeCall('verify'),
    generate: modeCall('generate'),

    /** Returns the frame's handle, or an empty string when it was not stored. */
    putFrame: async (frame: PageFrame): Promise<string> =>
      textOr(asObject(await api.putFrame(frame).catch(() => null))?.handle, ''),
  }
}
