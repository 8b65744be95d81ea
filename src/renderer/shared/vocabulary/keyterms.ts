/*
 * Joins the built-in terms and the user's vocabulary, built-in ones first, within the streaming
 * recogniser's length limit.
 */
import { boundKeyterms } from '../../../shared/voice/vocabulary-term.ts'

/** The streaming recogniser refuses longer terms. */
const STREAM_TERM_MAX_CHARS = 20

export const mergeRealtimeKeyterms = (builtIn: readonly string[], vocabulary: readonly string[]): string[] =>
  boundKeyterms([...builtIn, ...vocabulary], { maxChars: STREAM_TERM_MAX_CHARS })
