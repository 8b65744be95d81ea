/*
 * Groups the page's backend calls by purpose and passes each over a plain channel of its own.
 * Results come back as the promise of the call, except that computer turns also report through a
 * domain event. Calls that can be stopped are named by a request id, which the page passes again
 * to the matching abort or cancel.
 */
import {
  ANSWER_ABORT_CHANNEL,
  ANSWER_CALL_CHANNEL,
  type AxGroundRequest,
  EDGE_PROXY_IPC,
  type EdgeCallRequest,
  ROUTE_ABORT_CHANNEL,
  ROUTE_CALL_CHANNEL,
  ROUTE_WARM_CHANNEL,
  type SpeechRequest,
  type SttRequest,
  type VoiceClipRequest,
} from '../shared/ipc/backend.ts'
import {
  COMPUTER_TURN_CHANNELS,
  type ComputerTurnCall,
  type ComputerTurnEvent,
  type PageFrame,
} from '../shared/ipc/computer-turns.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

/** The backend's functions; the main process adds the user's token, which never reaches a page. */
export function backendMembers({ invoke, onDomainEvent }: IpcClient) {
  return {
    route: {
      // The request is a plain object, so the client can stamp the current trace context into it.
      call: (request: EdgeCallRequest) => invoke(ROUTE_CALL_CHANNEL, request),
      warm: () => invoke(ROUTE_WARM_CHANNEL),
      // A bare string can't carry a trace context, so the client sends the id unchanged.
      abort: (requestId: string) => invoke(ROUTE_ABORT_CHANNEL, requestId),
    },
    answer: {
      call: (request: EdgeCallRequest) => invoke(ANSWER_CALL_CHANNEL, request),
      abort: (requestId: string) => invoke(ANSWER_ABORT_CHANNEL, requestId),
    },
    computerTurnEdge: {
      call: (call: ComputerTurnCall) => invoke(COMPUTER_TURN_CHANNELS.call, call),
      stream: (call: ComputerTurnCall) => invoke(COMPUTER_TURN_CHANNELS.stream, call),
      cancel: (requestId: string) => invoke(COMPUTER_TURN_CHANNELS.cancel, requestId),
      putFrame: (frame: PageFrame) => invoke(COMPUTER_TURN_CHANNELS.putFrame, frame),
      // One subscription hears the events of every turn sent to this page, so the callback must
      // tell them apart. Subscribe before calling `stream`: the client keeps no events for late
      // listeners.
      onEvent: (callback: (event: ComputerTurnEvent) => void) =>
        onDomainEvent(IPC_DOMAIN.loop, COMPUTER_TURN_CHANNELS.event, callback),
    },
    edge: {
      tts: (request: SpeechRequest) => invoke(EDGE_PROXY_IPC.tts, request),
      ttsPlayStart: () => invoke(EDGE_PROXY_IPC.ttsPlayStart),
      ttsPlayEnd: (slotGenId: number) => invoke(EDGE_PROXY_IPC.ttsPlayEnd, slotGenId),
      stt: (request: SttRequest) => invoke(EDGE_PROXY_IPC.stt, request),
      sttToken: () => invoke(EDGE_PROXY_IPC.sttToken),
      warmStt: () => invoke(EDGE_PROXY_IPC.warmStt),
      voiceClip: (request: VoiceClipRequest) => invoke(EDGE_PROXY_IPC.voiceClip, request),
      vibeMemory: (request: { route: string; body?: unknown }) => invoke(EDGE_PROXY_IPC.vibeMemory, request),
      axGround: (request: AxGroundRequest) => invoke(EDGE_PROXY_IPC.axGround, request),
      guide: (request: { requestId?: string; body?: unknown }) => invoke(EDGE_PROXY_IPC.guide, request),
      guideAbort: (requestId: string) => invoke(EDGE_PROXY_IPC.guideAbort, requestId),
    },
  }
}
