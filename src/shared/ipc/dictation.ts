import './ipc.ts'

/** A dictation sends "start", any number of "partial", and then exactly one of "final" and "cancel". */
export interface DictationRelay {
  captureId: string
  phase: 'start' | 'partial' | 'final' | 'cancel'
  text: string
}

/** `scope` is what the page gave when it asked for the dictation. */
export type ScopedDictation = DictationRelay & { scope: string }

/** Whether the last words are sent, stay in the field, or are dropped. */
export const DICTATION_ENDS = ['send', 'review', 'drop'] as const
export type DictationEnd = (typeof DICTATION_ENDS)[number]

declare module './ipc.ts' {
  interface VoiceOps {
    'jarn:dictation:start': (scope: string) => void
    /** Does nothing when the dictation of this scope is over. */
    'jarn:dictation:end': (scope: string, end: DictationEnd) => void
    'jarn:dictation:relay': (relay: DictationRelay) => void
  }
  interface VoiceEvents {
    'dictation:start': (captureId: string) => void
    /** Null ends whichever dictation runs. */
    'dictation:end': (captureId: string | null, end: DictationEnd) => void
    'dictation:update': (update: ScopedDictation) => void
  }
}
