import type { VocabPair } from '../../../shared/memory/item.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { JARN_KEYTERMS } from '../../../shared/voice/keyterms.ts'
import { createCorrector } from './correction/corrector.ts'
import { createContextKeeper } from './grounding/context-keeper.ts'
import {
  groundTranscript,
  logGrounding,
  type RecognisedLanguage,
  type TranscriptGrounding,
} from './grounding/ground.ts'
import { mergeRealtimeKeyterms } from './keyterms.ts'
import { HeardHistory, type SentAsk, type VocabDraft } from './learning/heard-history.ts'
import { isExplicitCorrection } from './learning/misheard.ts'
import type { VocabularySources } from './sources.ts'
import { vocabularyForHold } from './terms/build.ts'
import { VocabularyStore } from './vocabulary-store.ts'

/** A recording waits this long for a rebuild, and then goes with the previous vocabulary. */
const REBUILD_WAIT_MS = 50

export type SpeechVocabulary = ReturnType<typeof createSpeechVocabulary>

/** The user's own words: they are sent to the recogniser, mend its transcripts, and grow by the user's corrections. */
export function createSpeechVocabulary(sources: VocabularySources) {
  const { memory, recent, liveProjectNames } = sources
  const { transcriptContext, refreshTranscriptContext, clear: clearContext } = createContextKeeper(sources)
  const store = new VocabularyStore(sources, contextApps)
  const { voiceVocabularySnapshot, learnedCorrectionsSnapshot } = store
  let history = new HeardHistory()
  let lastGrounding: TranscriptGrounding | null = null

  function contextApps(): string[] {
    const { front, openApps } = transcriptContext()
    return front ? [front.name, ...openApps] : openApps
  }

  return {
    refreshTranscriptContext,
    correctTranscript: createCorrector({
      voiceVocabularySnapshot,
      learnedCorrectionsSnapshot,
      liveProjectNames,
    }),

    /** Starts to read what the next transcript will need. */
    primeVoiceVocabulary(): void {
      void refreshTranscriptContext()
      store.primeVoiceVocabulary()
    },

    /** The terms for the streaming recogniser. */
    streamKeyterms(): string[] {
      store.primeVoiceVocabulary()
      return mergeRealtimeKeyterms(JARN_KEYTERMS, voiceVocabularySnapshot())
    },

    async holdVocabulary(): Promise<string[]> {
      const full = await settledWithin(
        store.ensureVoiceVocabulary(),
        REBUILD_WAIT_MS,
        voiceVocabularySnapshot(),
      )
      const { recentAsks = [], priorAsk = '', screenText = [] } = transcriptContext()
      return vocabularyForHold(full, {
        recent: [...recentAsks, priorAsk, ...screenText],
        contextApps: contextApps(),
      })
    },

    applyTranscriptGrounding(transcript: string, language: RecognisedLanguage): TranscriptGrounding {
      const context = transcriptContext()
      const knownNames = [...voiceVocabularySnapshot(), ...context.knownNames]
      lastGrounding = groundTranscript(transcript, { ...context, knownNames }, language)
      logGrounding(lastGrounding, language.languageProbability)
      return lastGrounding
    },
    lastTranscriptGrounding: () => lastGrounding,

    noteHeardTranscript: (transcript: string) => history.noteHeardTranscript(transcript),

    /** Notes a correction in a sent ask. Returns it when the user should be asked to confirm it. */
    learnFrom(text: string, ask: SentAsk): VocabDraft | null {
      const correction = history.correctionIn(text, ask)
      if (!correction) return null
      // What the user is asked about is kept only after a yes.
      if ('source' in correction && history.claimVocabQuestion(correction)) return correction
      store.noteVoiceCorrection(correction)
      return null
    },

    /** Notes which names the misheard ones of a finished ask meant. */
    noteMeantNames(names: readonly VocabPair[]): void {
      for (const name of names) store.noteVoiceCorrection(name)
    },

    /** Resolves to the memory once it is saved, or to null. */
    async commitVocabDraft({ source, ...pair }: VocabDraft): Promise<unknown> {
      if (!memory.memoryEnabled()) return null
      // The store drops a memory without a text when it loads.
      const text = `'${pair.heard}' means ${pair.meant}`
      const sourceLabel = 'You told Jarn this is what you meant'
      const stored = await memory.rememberDurably({
        kind: 'vocab',
        text,
        ...pair,
        source: 'explicit',
        sourceLabel,
        staleAt: null,
      })
      if (!stored) return null
      console.log(`[jarn-vocab] learned ${text} (${source})`)
      store.noteVoiceCorrection(pair)
      store.noteLearnedVocabularyChanged()
      return stored
    },

    /** Feeds the user's turns to the said terms. Returns an unsubscribe function. */
    installSaidListener: () =>
      recent.onRecentTurnRecorded(({ role, text, route }) => {
        // A correction names the misheard word, which must not become a term.
        if (role === 'user' && !isExplicitCorrection(text)) store.noteSaidText(text, route)
      }),

    followMemoryWipe: () => store.followMemoryWipe(),

    resetForAccount(): void {
      store.forgetVoiceVocabulary()
      clearContext()
      history = new HeardHistory()
      lastGrounding = null
    },
  }
}
