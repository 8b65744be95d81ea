import type { Platform } from '../../../platform/platform.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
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
  const newTerms = createListeners('[jarn-realtime] speech vocabulary')

  function setRealtimeVocabulary(terms: unknown): void {
    const known = new Set(voiceVocabulary)
    voiceVocabulary = Array.isArray(terms) ? boundKeyterms(terms) : []
    if (voiceVocabulary.some((term) => !known.has(term))) newTerms.emit()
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
  return { voiceVocabulary: () => voiceVocabulary, onNewTerms: newTerms.add }
}
