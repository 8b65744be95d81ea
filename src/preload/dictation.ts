/*
 * Serves both ends of a dictation over the `voice` domain. One side starts and ends it by scope
 * and listens for updates. The other is told by capture id when to start and end, and sends what
 * it has through `dictation`.
 */
import type { DictationEnd, DictationRelay, ScopedDictation } from '../shared/ipc/dictation.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

/** The island asks for a dictation and receives its text; the character page captures it. */
export function dictationMembers({ invokeOp, onDomainEvent }: IpcClient) {
  const { voice } = IPC_DOMAIN
  return {
    startDictation: (scope: string) => invokeOp(voice, 'jarn:dictation:start', scope),
    endDictation: (scope: string, end: DictationEnd) => invokeOp(voice, 'jarn:dictation:end', scope, end),
    onDictation: (callback: (update: ScopedDictation) => void) =>
      onDomainEvent(voice, 'dictation:update', callback),

    onDictationStart: (callback: (captureId: string) => void) =>
      onDomainEvent(voice, 'dictation:start', callback),
    // The id can be `null`, so a listener can't count on matching it to a capture.
    onDictationEnd: (callback: (captureId: string | null, end: DictationEnd) => void) =>
      onDomainEvent(voice, 'dictation:end', callback),
    dictation: (relay: DictationRelay) => invokeOp(voice, 'jarn:dictation:relay', relay),
  }
}
