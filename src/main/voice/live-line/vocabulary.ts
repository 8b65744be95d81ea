import type { Platform } from '../../../platform/platform.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { boundKeyterms } from '../../../shared/voice/vocabulary-term.ts'
import { registerDomainOp } from '../../ipc/domain-channels.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'

interface VocabularyDeps {
  platform: Pick<Platform, 'messages'>
  lifecycle: Pick<Lifecycle, 'onStart' | 'onAccountChange'>
}

/** Keeps the speech vocabulary that the character page last sent, for the live line's transcription. */
export function installRealtimeVocabulary({ platform, lifecycle }: VocabularyDeps) {
  let voiceVocabulary: readonly string[] = []

  function setRealtimeVocabulary(terms: unknown): void {
    voiceVocabulary = Array.isArray(terms) ? boundKeyterms(terms) : []
  }

  lifecycle.onStart('speech vocabulary', () =>
    registerDomainOp(
      platform.messages,
      IPC_DOMAIN.voice,
      'jarn:voice:vocabulary',
      { callers: ['character'] },
      (_event, terms) => setRealtimeVocabulary(terms),
    ),
  )
  lifecycle.onAccountChange('speech vocabulary', () => setRealtimeVocabulary([]))
  return { voiceVocabulary: () => voiceVocabulary }
}
