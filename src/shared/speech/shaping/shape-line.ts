/*
 * Decides whether a line is spoken at all, then rewrites it step by step until it says only what
 * its tag supports. Empty, repeated and silent cues leave early with a null line. The others pass
 * through acknowledgement trimming, restoring of source facts, removal of offers and visual
 * claims, and the check of success claims. Each step works on the result of the one before. The
 * ledger is only read here, so the caller must commit the tag once the line is used.
 */
import { stripEmDashes } from '../../asks/dashes.ts'
import { phrase } from '../../util/phrase-pattern.ts'
import { trimEndChars } from '../../util/trim-chars.ts'
import { capitalised } from '../../util/words.ts'
import { preserveCritical } from '../critical-facts.ts'
import { splitSentences } from '../sentences.ts'
import type { SpeechTag } from '../speech-tag.ts'
import { wordCount } from '../word-count.ts'
import type { SpeechCueLedger } from './cue-ledger.ts'
import { withoutUnsupportedClaims } from './success-claims.ts'

export interface ShapedLine {
  /** Null when the line is dropped. */
  line: string | null
  tag: SpeechTag
  /** What was done, in order. The last is why a dropped line was dropped. */
  reasons: string[]
  /** The facts of the source that the line still lacks. */
  missing: string[]
}

const ACK_MAX_WORDS = 10
const DEFAULT_ACK = 'On it.'

const OPEN_OFFER_RE = phrase`
  \b(?:want me to|would you like me to|(?:should|shall) I|I can) (?:open|show(?: you)?|pull up|bring up)
  \s(?:it|that|them|the (?:results?|report|file|document|page))\b`
const VISUAL = phrase`chart|graph|diagram|table|map|sketch|picture|image|visual|drawing|timeline|card`
const VISUAL_CLAIM_RE = phrase`
  \b(?:(?:here(?:'s| is)|I(?:'ve| have)? (?:drawn|drew|sketched|put up)|take a look at) (?:an?|the|this) (?:\w+ ){0,2}${VISUAL}|
  ${VISUAL} (?:below|above|on (?:the |your )?screen)|as (?:you can see|shown)|
  (?:I(?:'ve| have)? put|I'm showing) (?:it|that|them|this) (?:up )?on (?:the |your )?screen)\b`
/**
 * Matches a whole clause only, so "Okay" left over beside a removed claim goes too, while "so
 * sales rose" stays.
 */
const FILLER_CLAUSE_RE = /^(?:here|there|okay|ok|see|look|so|now)[.!]?$/i

const withoutDashes = (text: string) => stripEmDashes(text).trim()

/**
 * A completion or an answer is still spoken when the chat already shows it.
 */
function silentReason({ kind, lookup, chatVisible }: SpeechTag): string | undefined {
  if (kind === 'ack' && lookup === 'fast') return 'fast-lookup-silent'
  return chatVisible && (kind === 'ack' || kind === 'progress') ? 'chat-visible' : undefined
}

/**
 * Tries the whole line, then its first sentence, and falls back to the default when both exceed
 * ten words.
 */
function shortAck(line: string): string {
  return [line, splitSentences(line)[0] ?? line].find((ack) => wordCount(ack) <= ACK_MAX_WORDS) ?? DEFAULT_ACK
}

function withoutVisualClaim(sentence: string): string {
  if (!VISUAL_CLAIM_RE.test(sentence)) return sentence
  // "Okay, as you can see, sales rose." loses its first two clauses and becomes "Sales rose."
  const clauses = sentence
    .split(/[,;] /)
    .filter((said) => !VISUAL_CLAIM_RE.test(said) && !FILLER_CLAUSE_RE.test(said))
  const rest = trimEndChars(clauses.join(', '), ' ,;:')
  // An empty rest stays empty, without a full stop, so that changeSentences can filter the
  // sentence out.
  return rest && `${capitalised(rest)}${/[.!?]$/.test(rest) ? '' : '.'}`
}

/** The last check before the voice: drops cues that must not be spoken, and claims that are not true. */
export function shapeSpokenLine(text: string, tag: SpeechTag, ledger?: SpeechCueLedger): ShapedLine {
  let line = withoutDashes(text)
  // The ledger is asked before the silent rules, so its reason wins when both apply.
  const dropReason = line ? (ledger?.blocked(tag) ?? silentReason(tag)) : 'empty'
  if (dropReason) return { line: null, tag, reasons: [dropReason], missing: [] }

  const reasons: string[] = []
  // Must compare before it assigns: a reason is recorded only when the step really altered the
  // line.
  const change = (changed: string, reason: string) => {
    if (changed !== line) reasons.push(reason)
    line = changed
  }
  const changeSentences = (rewrite: (sentence: string) => string, reason: string) =>
    change(splitSentences(line).map(rewrite).filter(Boolean).join(' '), reason)

  if (tag.kind === 'ack') change(shortAck(line), 'ack-trimmed')
  // Runs after the trimming, so facts that a shortened acknowledgement lost can come back from the
  // source, even past the word limit.
  const preserved = tag.source?.trim() ? preserveCritical(withoutDashes(tag.source), line) : undefined
  if (preserved) change(preserved.line, 'preserved')
  if (tag.resultOpened && OPEN_OFFER_RE.test(line))
    changeSentences((sentence) => (OPEN_OFFER_RE.test(sentence) ? '' : sentence), 'open-offer-removed')
  if (!tag.visualRendered && VISUAL_CLAIM_RE.test(line))
    changeSentences(withoutVisualClaim, 'visual-claim-removed')
  // A tag without a task state skips this check, just as a verified one does.
  if (tag.taskState && tag.taskState !== 'verified') {
    const honest = withoutUnsupportedClaims(line, tag.taskState, tag.kind)
    reasons.push(...honest.reasons)
    line = honest.line
  }

  line = withoutDashes(line)
  // The earlier steps may have removed every sentence. This reason goes last, where ShapedLine
  // promises the cause of a drop.
  if (!line) return { line: null, tag, reasons: [...reasons, 'nothing-left'], missing: [] }
  return { line, tag, reasons, missing: preserved?.missing ?? [] }
}
