/*
 * Gives a page the calls and events of a live voice line under the `voice` domain. The page gets a
 * token, connects with it and reports the end, while events tell it to end, reconnect, prewarm or
 * toggle the mute. The events carry no data, so the page itself must know which line is open.
 */
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { MicKind, MintOptions } from '../shared/ipc/voice.ts'
import type { IpcClient } from './client.ts'

export function liveLineMembers({ invokeOp, onDomainEvent }: IpcClient) {
  const { voice } = IPC_DOMAIN
  return {
    /** Returns the client secret with which one live line connects. */
    realtimeToken: (options?: MintOptions) => invokeOp(voice, 'jarn:realtime:token', options),
    /** Releases the voice slot of a hands-free line. */
    realtimeEnd: () => invokeOp(voice, 'jarn:realtime:end'),
    setRealtimeMicKind: (kind: MicKind) => invokeOp(voice, 'jarn:realtime:micKind', kind),
    // The incoming counterpart of `realtimeEnd`: 'realtime:end' reaches the page, while
    // 'jarn:realtime:end' leaves it.
    onRealtimeEnd: (callback: () => void) => onDomainEvent(voice, 'realtime:end', callback),
    onVoicePicked: (callback: () => void) => onDomainEvent(voice, 'realtime:voicePicked', callback),
    onRealtimeReconnect: (callback: () => void) => onDomainEvent(voice, 'realtime:reconnect', callback),
    // Brings no wanted state, only the wish to flip it. A page that registers two handlers would
    // mute and at once unmute.
    onRealtimeToggleMute: (callback: () => void) => onDomainEvent(voice, 'realtime:toggleMute', callback),
    onRealtimePrewarm: (callback: () => void) => onDomainEvent(voice, 'realtime:prewarm', callback),
  }
}
