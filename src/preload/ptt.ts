/*
 * Subscribes a page to push-to-talk and knock events, and lets it set the shortcut. Callbacks get
 * an event's value as it comes, except for microphone chunks, which are checked and completed
 * first.
 */
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import { type HelperMicChunk, type HelperMicControl, KNOCK_IPC, type PttMode } from '../shared/ipc/ptt.ts'
import type { IpcClient } from './client.ts'

/** Push-to-talk holds and knocks, as the character page receives them. */
export function pttMembers({ invokeOp, onDomainEvent }: IpcClient) {
  const { ptt, voice } = IPC_DOMAIN
  return {
    setShortcut: (trigger: string) => invokeOp(ptt, 'jarn:shortcut:set', trigger),
    onPttKeyDown: (callback: (at: number) => void) => onDomainEvent(ptt, 'ptt:keydown', callback),
    onPttDown: (callback: (mode: PttMode) => void) => onDomainEvent(ptt, 'ptt:down', callback),
    onPttUp: (callback: () => void) => onDomainEvent(ptt, 'ptt:up', callback),
    onPttCancel: (callback: () => void) => onDomainEvent(ptt, 'ptt:cancel', callback),
    onPttDrawing: (callback: (on: boolean) => void) => onDomainEvent(ptt, 'ptt:drawing', callback),
    onPttModWarm: (callback: () => void) => onDomainEvent(ptt, 'ptt:modwarm', callback),
    onPttMic: (callback: (control: HelperMicControl) => void) => onDomainEvent(ptt, 'ptt:mic', callback),
    onPttMicChunk: (callback: (chunk: HelperMicChunk) => void) =>
      onDomainEvent(ptt, 'ptt:mic-chunk', (chunk?: Partial<HelperMicChunk>) => {
        // An event without a payload becomes an empty object, which the next check drops instead
        // of throwing.
        const { endAt, rms, b64 } = chunk ?? {}
        if (typeof endAt !== 'number' || typeof b64 !== 'string') return
        // A missing rms doesn't cost the chunk: { endAt: 500, b64: 'AA' } arrives with rms 0.
        callback({ endAt, rms: typeof rms === 'number' ? rms : 0, b64 })
      }),
    // Knocks come over the voice domain, unlike the ptt events above.
    onKnockTalk: (callback: (peakMg: number) => void) => onDomainEvent(voice, KNOCK_IPC.talk, callback),
  }
}
