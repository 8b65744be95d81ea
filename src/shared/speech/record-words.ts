/*
 * Rewrites the internal status words of a result as everyday language. The text passes through a
 * fixed chain: whole record lines go first, then codes, markers and ledger names, then the
 * "verify" words, then repeated stop sentences. A last pass repairs the spaces and punctuation
 * that the removals leave. The order matters, because an earlier step looks for wording that a
 * later one would change.
 */
import { capitalised } from '../util/words.ts'

// A task's result may quote Jarn's own bookkeeping. These functions put it into words that a user knows.

const CONFIRM_WORDS = new Map([
  ['unverified', 'unconfirmed'],
  ['verification', 'check'],
  ['verifications', 'check'],
  ['verified', 'confirmed'],
  ['verifies', 'confirms'],
  ['verifying', 'confirming'],
  ['verify', 'confirm'],
])
const VERIFY_WORD_RE = new RegExp(String.raw`\b(?:${[...CONFIRM_WORDS.keys()].join('|')})\b`, 'gi')

function inCaseOf(model: string, word: string): string {
  // Capitals throughout are tested first, since "VERIFY" would also pass the test for a capital
  // initial.
  if (model === model.toUpperCase()) return word.toUpperCase()
  return /^[A-Z]/.test(model) ? capitalised(word) : word
}

/**
 * The pattern is built from the map's keys, so the lookup in lower case finds an entry for each
 * match.
 */
function verifyToConfirm(text: string): string {
  return text.replace(VERIFY_WORD_RE, (word) => inCaseOf(word, CONFIRM_WORDS.get(word.toLowerCase())!))
}

const STOP_SENTENCE_RE =
  /^(?:I(?:['’]ve| have)? stopped (?:here|before finishing|instead of[^.]*)|I paused here)[.!]?$/i

/** Keeps only the first of the sentences that say "I stopped". */
function oneStop(text: string): string {
  // Each keeps the space or line break after it, which a list needs.
  const sentences = text.split(/(?<=[.!?]\s+)(?=\S)/)
  const isStop = (sentence: string) => STOP_SENTENCE_RE.test(sentence.trim())
  // Without a stop sentence this is -1, and the filter keeps everything.
  const first = sentences.findIndex(isStop)
  return sentences
    .filter((sentence, at) => at === first || !isStop(sentence))
    .join('')
    .trimEnd()
}

/**
 * A line's value must contain an underscore: "Status: needs_user" is removed, while "Status: done"
 * stays.
 */
const RECORD_LINES: [pattern: RegExp, replacement: string][] = [
  [
    /^[ \t]*(?:status|outcome|done[ _]basis|stop[ _]cause|evidence)[ \t]*[:=][ \t]*[a-z]+(?:_[a-z]+)+\.?/gim,
    '',
  ],
  [/\bno (?:tool )?receipts? (?:was |were )?(?:recorded|found)\b/gi, 'nothing confirmed it'],
  [/\bacceptance criteria\b/gi, 'requirements'],
]

const SPOKEN_ENUMS = new Map([
  ['needs_user', 'waiting for you'],
  ['needs_input', 'waiting for you'],
  ['waiting_for_input', 'waiting for you'],
  ['in_progress', 'in progress'],
  ['not_started', 'not started'],
  ['gave_up', 'stopped'],
  ['timed_out', 'timed out'],
  ['step_failed', 'a step failed'],
  ['guard_blocked', 'blocked'],
  ['effect_verified', 'confirmed'],
  ['effect_missing', 'not confirmed'],
  ['self_reported', 'not checked'],
  ['user_stop', 'stopped by you'],
  ['user_declined', 'declined by you'],
  ['wall_cap', 'out of time'],
])
/**
 * Matches the space before the bracket too, so "Paused (needs_user)." becomes "Paused."
 */
const ENUM_IN_PARENTHESES_RE = new RegExp(String.raw` ?\((?:${[...SPOKEN_ENUMS.keys()].join('|')})\)`, 'g')
/**
 * Matches any lower-case snake_case word. One without an entry in the map, such as "user_id", is
 * put back unchanged.
 */
const BARE_ENUM_RE = /\b[a-z]+(?:_[a-z]+)+\b/g
const MARKER_RE = /\[\[[^[\]\n]{1,80}\]\]|\b(?:verification|completion) marker\b/gi
/** Only the qualified forms: "ledger" alone may be the user's accounts. */
const RECORD_WORD_RE = /\b(?:(?:the|my) )?(?:task|step|action|evidence|work) ledger\b/gi

export function scrubLedgerSpeech(text: string): string {
  if (!text) return text
  // Record lines must go before the codes are worded: "Status: needs_user" would turn into
  // "Status: waiting for you", which the line pattern no longer matches. Likewise, "verification
  // marker" becomes "check" here, before the word "verification" is replaced by itself.
  const worded = RECORD_LINES.reduce((rest, [pattern, words]) => rest.replace(pattern, words), text)
    .replace(ENUM_IN_PARENTHESES_RE, '')
    .replace(BARE_ENUM_RE, (value) => SPOKEN_ENUMS.get(value) ?? value)
    .replace(MARKER_RE, (marker) => (marker.startsWith('[[') ? '' : 'check'))
    .replace(RECORD_WORD_RE, (words) => (/^(?:the|my) /i.test(words) ? 'the record' : 'record'))
  // Removing a marker from "Done [[x]]." leaves "Done .", which is closed up to "Done." A point
  // before a word character keeps its space, as in "the .env file".
  return oneStop(verifyToConfirm(worded))
    .replace(/[ \t]+/g, ' ')
    .replace(/(?<!\s)\s+(?=[,!?]|\.(?!\w))/g, '')
    .replace(/^\s*(?:,|\.(?!\w))/, '')
    .trim()
}
