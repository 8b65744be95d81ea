/*
 * Reduces a written task summary to one short line that can be read aloud. `plainSummary` removes
 * the layout, masks secrets and replaces long quotes while the line breaks are still there, and
 * only then flattens the text. The sentences then lose what concerns the worker's own tools, and
 * `spokenOutcomeOf` keeps at most two of them within the character limit. The order matters, since
 * quotes, tables, headings and lists are recognised by their lines.
 */
import { maskSecretsForUser } from '../../redaction/scrub/shapes.ts'
import { oneLine } from '../../util/one-line.ts'
import { phrase } from '../../util/phrase-pattern.ts'
import { trimStartChars } from '../../util/trim-chars.ts'
import { capitalised } from '../../util/words.ts'
import { toSpokenText } from '../audio-tags.ts'
import { FENCED_BLOCK_RE, TABLE_ROW_RE } from '../markdown.ts'
import { sentencesOf } from '../sentences.ts'
import { speakableTokens } from '../speakable-tokens.ts'
import { capSpokenLine } from '../spoken-line.ts'
import { wordCount } from '../word-count.ts'
import { finishedSentence } from './summary-sentences.ts'

const MAX_CHARS = 220
const REDACTED = '[redacted]'

/**
 * Straight quotes fill group 1 and curly ones group 2. A passage over 2000 characters doesn't
 * match and stays as written.
 */
const QUOTED_RE = /"([^"]{1,2000})"|“([^”]{1,2000})”/g
/**
 * Matches a verb directly before the quote, with "now" on either side of it.
 */
const SHOWS_RE = phrase`\b(?:reads|contains|says|shows|holds|has|is)( now)?:? ?$|\b(now )(?:reads|contains|says|shows|holds|has|is):? ?$`
const SHOWS_CONTEXT_CHARS = 40
const SHORT_QUOTE_WORDS = 8

/** Describes the passages that are too long to be read aloud. */
export function speakableQuotes(text: string): string {
  let spoken = ''
  // Marks how far the text has been copied. A short quote that is skipped leaves it alone, so that
  // quote is copied later with the text around it.
  let end = 0
  for (const { 0: quoted, 1: straight, 2: curly, index } of text.matchAll(QUOTED_RE)) {
    const lines = (straight ?? curly ?? '').trim().split('\n')
    if (lines.length === 1 && wordCount(lines[0]!) <= SHORT_QUOTE_WORDS) continue
    const lastLine = lines.at(-1)!.trim()
    // A passage of several lines can still be told by its last line, if that is short enough.
    const isShortEnd = lines.length > 1 && wordCount(lastLine) <= SHORT_QUOTE_WORDS
    let before = text.slice(end, index)
    const verb = SHOWS_RE.exec(before.slice(-SHOWS_CONTEXT_CHARS))
    if (verb) {
      // The verb gives way to one that fits the description, and "now" is kept: 'The file now
      // reads "…"' becomes "The file now has the new text".
      before = before.slice(0, -verb[0].length) + (/now/i.test(verb[0]) ? 'now ' : '')
      spoken += `${before}${isShortEnd ? `ends with the line "${lastLine}"` : 'has the new text'}`
    } else spoken += `${before}${isShortEnd ? `a new line "${lastLine}"` : 'the new text'}`
    end = index + quoted.length
    // The passage had the full stop of the sentence around it.
    if (/[.!?].$/s.test(quoted) && /^(?:\s+\p{Lu}|\s*$)/u.test(text.slice(end))) spoken += '.'
  }
  return spoken + text.slice(end)
}

/** What concerns only how the worker went about it. */
const MACHINERY_RE = phrase`
  \b(?:private copy|working copy|worktree|isolated (?:copy|workspace)|task folder|exit (?:code|status)|exit(?:ed|s) with|
  tool (?:calls?|outputs?|results?)|(?:read|write|list|search)_(?:files?|project)|run_command|ask_user)\b`
const BRACKETED_RE = / ?\([^()]*\)/g
const DEPENDENT = phrase`(?:confirming|despite|even though|although|because|since|while|which|with|and)\b`
/**
 * Both alternatives match a position and no characters, so the split loses nothing and `join('')`
 * restores the text. "Exited with" is not split, because `MACHINERY_RE` must see it whole.
 */
const CLAUSE_START_RE = new RegExp(`(?=[,;] )|(?<=[^,;] )(?<!exit(?:ed|s) )(?=${DEPENDENT.source})`, 'i')
const STARTS_DEPENDENT_RE = new RegExp(`^[,;]? ?${DEPENDENT.source}`, 'i')

/** Drops the clauses about the worker's own machinery. */
function withoutMachinery(sentence: string): string {
  if (!MACHINERY_RE.test(sentence)) return sentence
  // "Fixed the cart, and the tests passed in the worktree." splits before the comma; the second
  // clause is dropped and "Fixed the cart." remains. Brackets go first, so that a remark inside
  // them doesn't cost the whole clause.
  const clauses = sentence
    .replace(BRACKETED_RE, (bracketed) => (MACHINERY_RE.test(bracketed) ? '' : bracketed))
    .split(CLAUSE_START_RE)
    .filter((clause) => !MACHINERY_RE.test(clause))
  // "Confirming the fix" says nothing without the clause that it belongs to.
  const start = clauses.findIndex((clause) => !STARTS_DEPENDENT_RE.test(clause))
  const rest = clauses
    .slice(Math.max(0, start))
    .join('')
    .replace(/ (?=[,;])/g, '')
  // When only dependent clauses are left, the sentence is given up. Otherwise a later clause may
  // now come first, so it loses its leading comma and gets a capital.
  return start < 0 ? '' : finishedSentence(capitalised(trimStartChars(rest, ' ,;')))
}

/**
 * Shared by two patterns: one removes only the mark, the other the whole item.
 */
const LIST_MARK = String.raw`^[ \t]*(?:[-*•]|\d{1,2}[.)])[ \t]+`
const LIST_MARK_RE = new RegExp(LIST_MARK, 'gm')
const LIST_ITEM_RE = new RegExp(`${LIST_MARK}.*$`, 'gm')
const HEADING_RE = /^ {0,3}#{1,6} .*$/gm

/** Turns a summary, which a model wrote for a reader, into one line of plain text. */
function plainSummary(summary: string): string {
  // Handles line breaks written out as a backslash and a letter as well as real ones. The pairs
  // come first, so that one break doesn't turn into two.
  const lines = summary
    .replace(/\\r\\n|\\n|\\r|\r\n?/g, '\n')
    .replaceAll('\\t', ' ')
    .replace(FENCED_BLOCK_RE, ' ')
  // A masked value after "=" or ":" disappears with its sign, so "token: [redacted]" is read as
  // "token". Any other becomes "a secret".
  const masked = maskSecretsForUser(lines, REDACTED)
    .replace(/ ?[=:] ?\[redacted\]/g, '')
    .replaceAll(REDACTED, 'a secret')
  const written = speakableQuotes(masked).replace(TABLE_ROW_RE, '').replace(HEADING_RE, '')
  // A list after a whole sentence holds details for a reader.
  const prose = written.replace(LIST_ITEM_RE, '').trim()
  // Without a whole sentence before it, the list is the message, so its items stay and lose only
  // their marks.
  const told = /[.!?][*_"”)]*$/.test(prose) ? prose : written.replace(LIST_MARK_RE, '').trim()
  const flat = told.replace(/(?<=[^.!?:;,\s][*_`"”)]*)\s*\n\s*/g, ', ')
  return toSpokenText(speakableTokens(oneLine(flat)))
}

const SAYS_ONLY_DONE_RE = /^(?:all )?(?:done|finished|fixed)[.!]?$/i

/** Says in one short line what a task came to. */
export function spokenOutcomeOf(summary: string, limit = MAX_CHARS): string {
  const sentences = sentencesOf(plainSummary(summary))
    .map(withoutMachinery)
    .filter((sentence) => sentence && !SAYS_ONLY_DONE_RE.test(sentence))
  if (sentences.length === 0) return 'The background task finished.'

  // A closing question is kept because it needs an answer. Of four sentences that end in one, the
  // first and the fourth are spoken.
  const question = sentences.length > 1 && sentences.at(-1)!.endsWith('?') ? sentences.pop() : undefined
  const said = question ? [sentences[0]!, question] : sentences.slice(0, 2)
  return capSpokenLine(said.map(finishedSentence).join(' '), limit)
}
