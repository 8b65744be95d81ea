import { maskToldSecrets } from '../../../shared/memory/looks-secret.ts'
import { stripAudioTags } from '../../../shared/speech/audio-tags.ts'

const EXCERPT_CHARS = 60

/** Masks before it cuts, because a cut key no longer looks like one. */
export const logExcerpt = (line: string): string =>
  maskToldSecrets(stripAudioTags(line)).slice(0, EXCERPT_CHARS)
