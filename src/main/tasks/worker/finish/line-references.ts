/*
 * Three patterns are tested in order to choose between a fixed text and null; a single line
 * citation anywhere in the answer gives null, even when other files are named without one.
 */
import { phrase } from '../../../../shared/util/phrase-pattern.ts'

const ASKS_FOR_LINES = phrase`\b(?:(?:with|give|include|cite|show|add|list|which|what|exact|and)\b.{0,40}\blines?(?: ?numbers?)?\b|line numbers?|file:line|path:line|line references?)`
const NAMES_FILE =
  /(?<![\w/.@-])(?:[\w.@-]+\/)*[\w@-][\w.@-]*\.(?:[cm]?[jt]sx?|py|rb|go|rs|java|kt|swift|mm?|c|cc|cpp|h|hpp|cs|php|sql|s?css|html?|vue|svelte|json|ya?ml|toml|md|sh)\b/
const HAS_LINES = /\.\w{1,8}(?::\d+|#L\d+)|\b(?:on |at |in )?lines? \d+/i

const NUDGE =
  'The user asked for line numbers. Give the same answer with the exact line number for every file you cite, written as path:line (read or search the file for the lines if needed).'

/** The nudge for an answer that names files without the lines that the goal asks for. */
export const lineReferenceNudge = (goal: string, answer: string): string | null =>
  ASKS_FOR_LINES.test(goal) && NAMES_FILE.test(answer) && !HAS_LINES.test(answer) ? NUDGE : null
