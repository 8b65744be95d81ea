import './ipc.ts'

/** A dictation sends "start", any number of "partial", and then exactly one of "final" and "cancel". */
export interface DictationRelay {
  captureId: string
  phase: 'start' | 'partial' | 'final' | 'cancel'
  text: string
}

/** `scope` is what the page gave when it asked for the dictation. */
export type ScopedDictation = DictationRelay & { scope: string }

declare module './ipc.ts' {
  interface VoiceOps {
    /** Starts a dictation, or ends the one in progress. */
    'jarn:dictation:toggle': (scope: string) => void
    'jarn:dictation:relay': (relay: DictationRelay) => void
  }
  interface VoiceEvents {
    'dictation:toggle': (captureId: string) => void
    'dictation:update': (update: ScopedDictation) => void
  }
}
