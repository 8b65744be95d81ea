/*
 * Decides whether an answer fits a brief card, from the producer's flag or else from its sections,
 * visuals, length and sentence count.
 */
import { splitSentences } from '../speech/sentences.ts'
import { trimmedText } from '../util/cut-text.ts'
import { oneLine } from '../util/one-line.ts'
import { objectsOf } from '../util/present.ts'
import { mathBlockOf } from './visuals/figures.ts'

const BRIEF_MAX_CHARS = 220
const BRIEF_MAX_SENTENCES = 2

/** Whether an answer is shown as a brief card. The producer's own flag wins. */
export function decideBrief(brief: unknown, text: unknown, sections?: unknown): boolean {
  if (typeof brief === 'boolean') return brief
  const entries = objectsOf(sections)
  const texts = entries.map((section) => trimmedText(section.text)).filter(Boolean)
  const visuals = entries.map(({ visual }) => visual).filter(Boolean)
  // Empty sections were filtered out above and do not count. With no visuals, every() is true.
  if (texts.length > 1 || visuals.length > 1 || !visuals.every(mathBlockOf)) return false
  // The limits apply to the lead text and the section's text together.
  const whole = oneLine([trimmedText(text), ...texts].join(' '))
  return (
    !whole.includes('```') &&
    whole.length <= BRIEF_MAX_CHARS &&
    splitSentences(whole).length <= BRIEF_MAX_SENTENCES
  )
}
