import type { MessageEvent } from '../../platform/messages.ts'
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
import type { ComputerTurnClient, ComputerTurnRequest } from './computer-turns.ts'
import type { FrameStore } from './frame-store.ts'
import type { HandleChannel } from './page-channel.ts'
import type { TurnObservers } from './turn-stream.ts'

const TURN_REQUEST_ID = /^[\w.:-]{1,80}$/
const HEADER_MAX = 80

interface ComputerTurnIpcDeps {
  /** The calls spend the user's token, so a page is refused unless this returns true. */
  allowSender(event: MessageEvent): boolean
  /** Null when no backend is configured. */
  client: ComputerTurnClient | null
  frames: Pick<FrameStore, 'putFrame'>
}

function readCall(raw: unknown): ComputerTurnCall | null {
  const given = asObject(raw) ?? {}
  const requestId = textOr(given.requestId, '')
  const mode = TURN_EDGE_MODES.find((known) => known === given.mode)
  const request = asObject(given.request)
  if (!TURN_REQUEST_ID.test(requestId) || !mode || !request) return null
  const header = (name: string) => textOr(asObject(given.headers)?.[name], '').slice(0, HEADER_MAX)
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

/** Lets a page run computer turns. A refusal is a reply, never a rejection. */
export function registerComputerTurnIpc(handle: HandleChannel, deps: ComputerTurnIpcDeps): void {
  const { client, frames } = deps
  const running = new Map<string, AbortController>()
  const keyOf = ({ sender }: MessageEvent, requestId: string) => `${sender.id}:${requestId}`

  function isAllowed(event: MessageEvent): boolean {
    try {
      return deps.allowSender(event)
    } catch {
      return false
    }
  }

  async function answer(event: MessageEvent, raw: unknown, streams: boolean): Promise<object> {
    const call = readCall(raw)
    const refuse = (word: string) =>
      !call || call.mode === 'turn'
        ? { success: false, status: 0, kind: word }
        : { status: 0, body: {}, error: word }
    if (!isAllowed(event)) return refuse('not-allowed')
    if (!call || (streams && call.mode !== 'turn')) return refuse('bad-request')
    if (!client) return refuse('not-configured')
    const { requestId, mode, request, ...limits } = call
    const key = keyOf(event, requestId)
    if (running.has(key)) return refuse('duplicate-request')

    const controller = new AbortController()
    running.set(key, controller)
    const options = { ...limits, signal: controller.signal }
    try {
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

  handle(COMPUTER_TURN_CHANNELS.call, (event, raw) => answer(event, raw, false))
  handle(COMPUTER_TURN_CHANNELS.stream, (event, raw) => answer(event, raw, true))
  handle(COMPUTER_TURN_CHANNELS.cancel, (event, requestId) => {
    const controller = typeof requestId === 'string' ? running.get(keyOf(event, requestId)) : undefined
    controller?.abort()
    return controller !== undefined
  })
  handle(COMPUTER_TURN_CHANNELS.putFrame, (event, raw) => {
    const { askId, data, width, height } = asObject(raw) ?? {}
    if (!isAllowed(event) || typeof askId !== 'string' || typeof data !== 'string') return { handle: '' }
    const id = frames.putFrame(data, {
      askId,
      width: numberOr(width, undefined),
      height: numberOr(height, undefined),
    })
    if (id) client?.prepareFrame(id)
    return { handle: id }
  })
}
