import type { DictationRelay, ScopedDictation } from '../shared/ipc/dictation.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

/** The island asks for a dictation and receives its text; the character page captures it. */
export function dictationMembers({ invokeOp, onDomainEvent }: IpcClient) {
  const { voice } = IPC_DOMAIN
  return {
    toggleDictation: (scope: string) => invokeOp(voice, 'jarn:dictation:toggle', scope),
    onDictation: (callback: (update: ScopedDictation) => void) =>
      onDomainEvent(voice, 'dictation:update', callback),

    onDictate: (callback: (captureId: string) => void) => onDomainEvent(voice, 'dictation:toggle', callback),
    dictation: (relay: DictationRelay) => invokeOp(voice, 'jarn:dictation:relay', relay),
  }
}
