/*
 * Brings raw commits into one shape, judges which of them deserve a memory and words their
 * subjects for speech. A commit has to pass normaliseCommit before it can be judged. The judgement
 * counts the words of the speakable subject, so a change in the wording can also change which
 * commits are kept.
 */
import { wordCount } from '../../../../../../shared/speech/word-count.ts'
import { trimmedText } from '../../../../../../shared/util/cut-text.ts'
import { asObject, numberOr, textOr } from '../../../../../../shared/util/json.ts'
import { oneLine } from '../../../../../../shared/util/one-line.ts'
import { escapeRegExp } from '../../../../../../shared/util/phrase-pattern.ts'
import { trimEndChars } from '../../../../../../shared/util/trim-chars.ts'

const MIN_SUBJECT_WORDS = 2
const MIN_FILES = 2
const MIN_CHURN = 15
const BIG_FILES = 8
const CC_PREFIX_RE = /^(feat|fix|docs|style|refactor|perf|test|build|ci|chore|revert)(?:\(([^)]*)\))?!?: ?/i
/**
 * The & and the + need a space on each side, so "R&D" and "C++" stay as they are.
 */
const GLYPHS: [RegExp, string][] = [
  [/→|->|=>/g, ' to '],
  [/ & /g, ' and '],
  [/ \+ /g, ' plus '],
]
const PR_REF_RE = /\(#\d+\)|(?:\bPR )?#\d+\b/g
const MERGE_RE = /^merge (?:branch|pull request|remote-tracking|tag|commit)\b/i
/**
 * Has to match the whole subject without its prefix: "fix typo" is noise, but "fix typo in cart"
 * is not. Only after "wip", "fixup!" and "squash!" may anything follow.
 */
const NOISE_RE =
  /^(?:wip\b.*|(?:fixup|squash)!.*|(?:(?:fix|more|minor|small) )?(?:typos?|lint|format(?:ting)?|fix(?:es)?|changes|updates?|clean ?up|tweaks?|stuff))\.?$/i
const VERSION_ONLY_RE = /^(?:(?:release|version) )?v?\d+(?:\.\d+)+(?:-[\w.]+)?$/i

export interface Commit {
  sha: string
  subject: string
  /** In milliseconds; 0 when it is unknown. */
  at: number
  files: number
  /** Lines inserted and deleted. */
  churn: number
}

/**
 * A negative count becomes 0, so it cannot lower the churn.
 */
const positive = (value: unknown) => Math.max(0, numberOr(value, 0))

export function normaliseCommit(value: unknown): Commit | null {
  const raw = asObject(value) ?? {}
  const [sha, at] = [trimmedText(raw.sha), positive(raw.at)]
  if (!sha) return null
  // A time below 1e12 is taken as seconds: 1700000000 becomes 1700000000000, while a time in
  // milliseconds stays as it is.
  return {
    sha,
    subject: textOr(raw.subject, ''),
    at: at < 1e12 ? at * 1000 : at,
    files: Math.round(positive(raw.files)),
    churn: Math.round(positive(raw.insertions)) + Math.round(positive(raw.deletions)),
  }
}

/** A commit's subject as it can be said aloud and put in quotes. */
export function speakableSubject(subject: string): string {
  const [prefix = '', type, scope] = CC_PREFIX_RE.exec(oneLine(subject)) ?? []
  const worded = GLYPHS.reduce(
    (text, [glyph, word]) => text.replace(glyph, word),
    oneLine(subject).slice(prefix.length),
  )
  const plain = worded
    .replace(PR_REF_RE, '')
    .replace(/ *[—–] */g, ', ')
    .replace(/["“”]/g, '')
  const rest = trimEndChars(oneLine(plain), ' .,;:')
  // A rest of fewer than three words gets the scope, or else the type, in front. "feat(cart):
  // rounding fix (#12)" leaves "rounding fix" and becomes "cart rounding fix".
  const head = scope || type
  if (!rest || !head || wordCount(rest) >= 3) return rest
  // A rest that begins with that word already stays as it is, so "cart" is not said twice in "Cart
  // totals". The lookahead keeps "carts" from counting as "cart".
  return new RegExp(`^${escapeRegExp(head)}(?!\\w)`, 'i').test(rest) ? rest : `${head} ${rest}`
}

export function worthRemembering({ subject, files, churn }: Commit): boolean {
  const whole = oneLine(subject)
  const bare = whole.replace(CC_PREFIX_RE, '')
  if (churn === 0 || !bare || MERGE_RE.test(whole) || NOISE_RE.test(bare)) return false
  if (VERSION_ONLY_RE.test(bare)) return files >= BIG_FILES
  // The added scope counts as a word: "feat(cart): totals" is said as "cart totals" and reaches
  // the minimum of two.
  return wordCount(speakableSubject(whole)) >= MIN_SUBJECT_WORDS && (files >= MIN_FILES || churn >= MIN_CHURN)
}
