/*
 * Drops lines and sentences that echo the instruction files from an answer. The bundle's texts and
 * the answer's sentences go through the same flattening, so case, Markdown marks and line breaks
 * don't hide a quote. Whole lines are tested first, then the sentences of the lines that remain.
 * An answer is never emptied: if nothing would be left, it comes back as it was.
 */
import type { InstructionBundle } from '../../../../shared/backend/protocol/worker-turn.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'

const WORDS_IN_A_ROW = 8
const SHORTEST_QUOTE = 20
const ASKS_ABOUT_RULES = phrase`\b(?:rules|instructions?|guidelines?|conventions?|style ?guide|policy|policies|agents?\.md|claude\.md|contributing)\b`
/** A line that only reports having obeyed the instruction files. */
const ECHO_LINE = phrase`^[\s*_>#-]*(?:(?:per|following|as (?:per|required by|requested in|instructed (?:by|in))|in (?:line|accordance) with) (?:the |your |this )?(?:project(?:'s)? )?(?:instructions?|rules|guidelines?|conventions?|agents\.md|claude\.md)[^.]*[.:]?|(?:project )?(?:rules|instructions?|guidelines?)(?: followed| applied| respected)?\s*:.*)$`
const ECHO_PHRASE = phrase`^(?:I(?:'ve| have)? (?:followed|respected|obeyed|kept to|adhered to|complied with)|(?:all|the) changes? (?:follow|respect|comply with|adhere to)) (?:all |the |your |this )*(?:project(?:'s)? |repository(?:'s)? )?(?:instructions?|rules|guidelines?|conventions?|agents\.md|claude\.md)\b[^,;]*[.!]?$`

const plain = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[*_`#>"“”]/g, '')
    .replace(/\s+/g, ' ')
    .trim()

function quotesRule(sentence: string, rules: readonly string[]): boolean {
  const said = plain(sentence)
  if (said.length < SHORTEST_QUOTE) return false
  const words = said.split(' ')
  for (let at = 0; at + WORDS_IN_A_ROW <= words.length; at++) {
    const run = words.slice(at, at + WORDS_IN_A_ROW).join(' ')
    if (rules.some((rule) => rule.includes(run))) return true
  }
  // Shorter quotes count only beside a capital MUST or NEVER, which is looked for in the raw
  // sentence because plain() lowers the case.
  return (
    /\b(?:MUST|NEVER)\b/.test(sentence) &&
    said
      .split(/[.:;]/)
      .map((piece) => piece.trim())
      .some((piece) => piece.length > SHORTEST_QUOTE && rules.some((rule) => rule.includes(piece)))
  )
}

/** Removes the sentences that only repeat the project's instruction files, which the user knows. */
export function finalAnswerCleanup(
  answer: string,
  bundle: InstructionBundle | undefined,
  goal: string,
): string {
  const rules = bundle?.files.map(({ text }) => plain(text)) ?? []
  if (rules.length === 0 || ASKS_ABOUT_RULES.test(goal)) return answer
  const lines = answer.split('\n').flatMap((line) => {
    // A returned string stays in the list and an empty array vanishes, so blank lines between
    // paragraphs survive.
    if (!line.trim()) return line
    if (ECHO_LINE.test(line)) return []
    const sentences = line.split(/(?<=[.!?])\s+/)
    const kept = sentences.filter((each) => !ECHO_PHRASE.test(each.trim()) && !quotesRule(each, rules))
    // An untouched line goes back as it is, because joining its sentences again would lose its own
    // spacing.
    if (kept.length === sentences.length) return line
    return kept.length > 0 ? kept.join(' ') : []
  })
  return (
    lines
      .join('\n')
      .replace(/\n{3,}/g, '\n\n')
      .trim() || answer
  )
}
