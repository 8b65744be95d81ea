import { boundKeyterms } from '../../../shared/voice/vocabulary-term.ts'

/** The streaming recogniser refuses longer terms. */
const STREAM_TERM_MAX_CHARS = 20

/** Names that every user of Jarn may say. */
export const JARN_KEYTERMS = [
  'Jarn',
  'Claude',
  'Claude Code',
  'Codex',
  'Cursor',
  'GitHub',
  'Xcode',
  'VS Code',
]

export const mergeRealtimeKeyterms = (builtIn: readonly string[], vocabulary: readonly string[]): string[] =>
  boundKeyterms([...builtIn, ...vocabulary], { maxChars: STREAM_TERM_MAX_CHARS })
