/*
 * Judges from its ending whether a turn was broken off; some endings count only in short turns.
 */
import { wordCount } from '../../../shared/speech/word-count.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { trimEndChars } from '../../../shared/util/trim-chars.ts'
import { isCutOffFragment, tidyReply } from './turn-kinds.ts'

/** Lower case only: a capital "A" at the end is a letter. */
const DANGLING_DETERMINER_RE =
  /\b(?:the|an|(?<!(?:press|hit|type|command|cmd|control|ctrl) )a|my|your|our|their)[,.]?$/
/**
 * The dash must end the word: "pla- " matches, "uh-huh" doesn't. It counts only together with a
 * self-correction at the end.
 */
const BROKEN_WORD_RE = /[a-z](?:-+|—)(?: |,|$)/i
const TRAILING_SELF_CORRECTION_RE = phrase`\b(?:I mean|no|wait|sorry|actually|um+|uh+)[,.]?$`
/**
 * The bare ^ matches empty text, so dots alone count as unfinished.
 */
const TRAILING_FUNCTION_WORD_RE = phrase`
  (?:^|\b(?:the|an?|my|your|to|of|in|on|at|for|with|from|and|or|but|so|if|because|is|are|can|could|you|I|like|um|uh))$`

export function isUnfinishedUtterance(text: string): boolean {
  const turn = tidyReply(text)
  if (!turn) return false
  if (isCutOffFragment(turn) || (BROKEN_WORD_RE.test(turn) && TRAILING_SELF_CORRECTION_RE.test(turn)))
    return true
  const words = wordCount(turn)
  if (words <= 10 && DANGLING_DETERMINER_RE.test(turn)) return true
  if (words > 12) return false
  if (/(?:--|—)$/.test(turn)) return true
  // "Send the file to Anna and…" is unfinished, "well, maybe…" is not.
  return /(?:…|\.\.\.)$/.test(turn) && TRAILING_FUNCTION_WORD_RE.test(trimEndChars(turn, ' .…'))
}
