import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

/** The machine's audio devices, its output, and what other apps play. */
export function audioMembers({ invokeOp, onDomainEvent }: IpcClient) {
  const { settings, voice } = IPC_DOMAIN
  return {
    audioInputFacts: (options?: { fresh?: boolean }) => invokeOp(voice, 'jarn:audio:inputFacts', options),
    onAudioServiceGone: (callback: () => void) => onDomainEvent(voice, 'audio:serviceGone', callback),
    outputState: () => invokeOp(voice, 'jarn:audio:outputState'),
    setVoiceVocabulary: (terms: string[]) => invokeOp(voice, 'jarn:voice:vocabulary', terms),
    mediaPauseForVoice: () => invokeOp(voice, 'jarn:media:pauseForVoice'),
    mediaHoldForAnswer: () => invokeOp(voice, 'jarn:media:holdForAnswer'),
    mediaResumeAfterVoice: (immediate?: boolean) => invokeOp(voice, 'jarn:media:resumeAfterVoice', immediate),
    /** Whether the user is in a call or is sharing the screen. */
    busyQuiet: () => invokeOp(settings, 'jarn:busy:quiet'),
  }
}
