import { oneLine } from '../../../../../shared/util/one-line.ts'
import { phrase } from '../../../../../shared/util/phrase-pattern.ts'

const OPENER_REACTION_OPEN = '<opener_cue>'
const OPENER_REACTION_CLOSE = '</opener_cue>'
const MIN_SENTENCE_CHARS = 18

const OPENER_ABBREV_RE = /\b(?:mr|mrs|ms|dr|prof|st|vs|etc|inc|e\.g|i\.e|a\.m|p\.m|u\.s)\.$/i
const CLOSING_MARK_RE = /["'”’)\]]/
const OPENER_CAPABILITY_DENIAL_RE = phrase`
  \b(?:(?:but|though|however|unfortunately|sorry),? )*(?:
  I(?: can't| cannot| can not|'m (?:not able|unable) to| am (?:not able|unable) to) (?:(?:actually|directly|really) )?
  (?:see|view|read|access|press|click|open|reach|control|interact)|
  I (?:don't|do not) have (?:direct )?(?:access|the ability)|as an AI)\b`

type OpenerGuardVerdict =
  | { action: 'ok' }
  | {
      action: 'stop_after_sentence'
      keepText: string
      reason: 'capability-denial-after-sentence' | 'second-sentence'
    }
  | { action: 'clear_denial'; reason: 'capability-denial' }

/** Returns the input of the voice's short reaction to an ask that the agent is already carrying out. */
export const openerReactionInput = (ask: string): string =>
  [
    OPENER_REACTION_OPEN,
    `User request already being handled by Jarn's hands: ${oneLine(ask)}`,
    'Say ONLY ONE short warm reaction sentence (5 to 12 words), then stop immediately. Do not answer or fulfil the request, do not repeat yourself, and never say that you cannot see the screen or access the machine.',
    OPENER_REACTION_CLOSE,
  ].join('\n')

/** Returns the end offset of the first complete sentence before `limit`. */
function findOpenerSentenceEnd(text: string, limit = text.length, requireTrailing = true): number | null {
  for (const { 0: mark, index } of text.slice(0, limit).matchAll(/[.!?]/g)) {
    const inEllipsis = text[index - 1] === '.' || text[index + 1] === '.'
    if (mark === '.' && (inEllipsis || OPENER_ABBREV_RE.test(text.slice(0, index + 1)))) continue
    let end = index + 1
    while (end < limit && CLOSING_MARK_RE.test(text.charAt(end))) end += 1
    if (text.slice(0, end).trim().length < MIN_SENTENCE_CHARS) continue
    if (/[\s\p{Lu}]/u.test(text.charAt(end)) || (!requireTrailing && end === limit)) return end
  }
  return null
}

/** Judges the growing transcript of an opener, which may be one sentence and no denial. */
export function evaluateOpenerStreamGuard(text: string): OpenerGuardVerdict {
  const denial = OPENER_CAPABILITY_DENIAL_RE.exec(text)
  const end = denial ? findOpenerSentenceEnd(text, denial.index, false) : findOpenerSentenceEnd(text)
  if (end === null) return denial ? { action: 'clear_denial', reason: 'capability-denial' } : { action: 'ok' }
  return {
    action: 'stop_after_sentence',
    keepText: text.slice(0, end).trim(),
    reason: denial ? 'capability-denial-after-sentence' : 'second-sentence',
  }
}
