import { toSpokenText } from './audio-tags.ts'
import { speakableTokens } from './speakable-tokens.ts'

/** Returns a written result without the code, paths and markup that a voice cannot say. */
export const resultSpeech = (text: string): string => toSpokenText(speakableTokens(text))
