/*
 * Registers the channels on which a page starts, streams and cancels computer turns and stores
 * frames for them. Raw input is first read into a checked call, then run through the client with
 * an abort signal. The controllers of running calls sit in one map, which the call and stream
 * channels fill and the cancel channel looks up. Failures come back as reply objects whose shape
 * follows the mode of the call.
 */
import type { MessageEndpoint, MessageEvent } from '../../platform/messages.ts'
import {
  COMPUTER_TURN_CHANNELS,
  type ComputerTurnCall,
  type ComputerTurnEvent,
  TURN_EDGE_MODES,
} from '../../shared/ipc/computer-turns.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { asObject, numberOr, textOr } from '../../shared/util/json.ts'
import { presentFields } from '../../shared/util/present.ts'
import { emitDomainEvent } from '../ipc/domain-events.ts'
import { TASK_PAGES } from '../ipc/own-pages.ts'
import { handlePlainChannel } from '../ipc/plain-channels.ts'
import type { ComputerTurnClient, ComputerTurnRequest } from './computer-turns.ts'
import type { FrameStore } from './frame-store.ts'
import type { TurnObservers } from './turn-stream.ts'

const TURN_REQUEST_ID = /^[\w.:-]{1,80}$/
const HEADER_MAX = 80

interface ComputerTurnIpcDeps {
  /** Null when no backend is configured. */
  client: ComputerTurnClient | null
  frames: Pick<FrameStore, 'putFrame'>
}

/**
 * Returns null if the id, the mode or the request is unusable, while bad headers or a bad timeout
 * do not refuse the call. Looking the mode up in the known list also gives it its narrow type.
 */
function readCall(raw: unknown): ComputerTurnCall | null {
  const given = asObject(raw) ?? {}
  const requestId = textOr(given.requestId, '')
  const mode = TURN_EDGE_MODES.find((known) => known === given.mode)
  const request = asObject(given.request)
  if (!TURN_REQUEST_ID.test(requestId) || !mode || !request) return null
  const header = (name: string) => textOr(asObject(given.headers)?.[name], '').slice(0, HEADER_MAX)
  // Zero means that no timeout was given. The field is then left out below, as it is for a
  // negative number.
  const timeoutMs = numberOr(given.timeoutMs, 0)
  return {
    requestId,
    mode,
    request,
    headers: presentFields({
      model: header('model'),
      claudeModel: header('claudeModel'),
      askId: header('askId'),
    }),
    ...(timeoutMs > 0 && { timeoutMs }),
  }
}

function observersFor({ sender }: MessageEvent, requestId: string): TurnObservers {
  // An error from the send stops here and does not reach the client that calls the observers, so
  // the turn goes on without its listener.
  function emit(event: ComputerTurnEvent): void {
    try {
      emitDomainEvent(sender, IPC_DOMAIN.loop, COMPUTER_TURN_CHANNELS.event, event)
    } catch {
      // The page closed during the send.
    }
  }
  return {
    onText: (delta, full) => emit({ requestId, kind: 'text', delta, full }),
    onBlock: (index, type, name, atMs, phase) =>
      emit({ requestId, kind: 'block', index, type, ...(name && { name }), atMs, phase }),
  }
}

/**
 * A turn reports `success` and `kind`, the other modes `body` and `error`. A call that could not
 * be read gets the turn's shape, as its mode is unknown.
 */
const refusalOf = (call: ComputerTurnCall | null, word: string) =>
  !call || call.mode === 'turn'
    ? { success: false, status: 0, kind: word }
    : { status: 0, body: {}, error: word }

/** Lets a page run computer turns, which spend the user's token. A refusal is a reply, never a rejection. */
export function registerComputerTurnIpc(
  messages: Pick<MessageEndpoint, 'handle'>,
  deps: ComputerTurnIpcDeps,
): void {
  const { client, frames } = deps
  // Holds an entry from just before a call goes to the client until that call has ended.
  const running = new Map<string, AbortController>()
  // The page's id is part of the key, so 'r1' from page 1 and 'r1' from page 2 are separate calls,
  // and a page can cancel only its own.
  const keyOf = ({ sender }: MessageEvent, requestId: string) => `${sender.id}:${requestId}`

  async function answer(event: MessageEvent, raw: unknown, streams: boolean): Promise<object> {
    const call = readCall(raw)
    const refuse = (word: string) => refusalOf(call, word)
    if (!call || (streams && call.mode !== 'turn')) return refuse('bad-request')
    if (!client) return refuse('not-configured')
    // What remains in `limits` is the headers and, if given, the timeout.
    const { requestId, mode, request, ...limits } = call
    const key = keyOf(event, requestId)
    // There is no `await` between this check and the `set` below, so two calls with one id cannot
    // both pass. A second entry would replace the first controller, and the first call could no
    // longer be cancelled.
    if (running.has(key)) return refuse('duplicate-request')

    const controller = new AbortController()
    running.set(key, controller)
    const options = { ...limits, signal: controller.signal }
    try {
      // Without the `await`, the `finally` would free the id while the call still runs, and a
      // rejection would miss the `catch`. The same holds for the return below.
      if (mode !== 'turn') return await client[mode](request, options)
      // The backend validates the messages.
      const turn = request as ComputerTurnRequest
      return await (streams
        ? client.stream(turn, { ...options, ...observersFor(event, requestId) })
        : client.turn(turn, options))
    } catch {
      return refuse('network')
    } finally {
      running.delete(key)
    }
  }

  const callers = TASK_PAGES
  // The raw input is read again here only to give the refusal the shape that fits its mode.
  const rule = { callers, refusal: (raw: unknown) => refusalOf(readCall(raw), 'not-allowed') }
  handlePlainChannel(messages, COMPUTER_TURN_CHANNELS.call, rule, (event, raw) => answer(event, raw, false))
  handlePlainChannel(messages, COMPUTER_TURN_CHANNELS.stream, rule, (event, raw) => answer(event, raw, true))
  handlePlainChannel(messages, COMPUTER_TURN_CHANNELS.cancel, { callers }, (event, requestId) => {
    const controller = typeof requestId === 'string' ? running.get(keyOf(event, requestId)) : undefined
    // The entry is not deleted here. The id stays taken until the aborted call has ended and
    // `answer` removes it.
    controller?.abort()
    return controller !== undefined
  })
  const noFrame = { callers, refusal: () => ({ handle: '' }) }
  handlePlainChannel(messages, COMPUTER_TURN_CHANNELS.putFrame, noFrame, (_event, raw) => {
    const { askId, data, width, height } = asObject(raw) ?? {}
    if (typeof askId !== 'string' || typeof data !== 'string') return { handle: '' }
    const id = frames.putFrame(data, {
      askId,
      width: numberOr(width, undefined),
      height: numberOr(height, undefined),
    })
    // The reply does not wait for this step. Without a client the frame is still stored and its
    // handle returned.
    if (id) client?.prepareFrame(id)
    return { handle: id }
  })
}
