import { REDACTED } from '../../../shared/redaction/redact.ts'
import { maskSecrets } from '../../../shared/redaction/scrub/shapes.ts'
import { stripAudioTags } from '../../../shared/speech/audio-tags.ts'

const EXCERPT_CHARS = 60

/** Masks before it cuts, because a cut key no longer looks like one. */
export const logExcerpt = (line: string): string =>
  maskSecrets(stripAudioTags(line), REDACTED).slice(0, EXCERPT_CHARS)
