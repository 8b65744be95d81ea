/*
 * Turns an untyped value into a PromptDoc, or rejects it if its text is not that of the given
 * answer. Optional fields that do not hold up are replaced or dropped, and the document stays
 * valid.
 */
import { cleanTargetId } from '../../../../shared/coding/prompt-guide.ts'
import { isPlainObject } from '../../../../shared/util/json.ts'

export interface PromptDoc {
  answer: string
  title: string
  target: string
  targetLabel: string
  openUrl?: string
  alternatives: { id: string; label: string }[]
  /** The prompt is on the clipboard already. */
  copied: boolean
}

const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

/** Returns the prompt document only when it belongs to this answer. */
export function promptDocFor(answer: string, doc: unknown): PromptDoc | undefined {
  if (!isPlainObject(doc) || !answer.trim() || textOf(doc.answer) !== answer.trim()) return undefined
  const openUrl = textOf(doc.openUrl)
  // Alternatives are cleaned and the empty ones dropped before the cut to three, so a bad entry
  // takes no place from a good one.
  return {
    answer: answer.trim(),
    title: textOf(doc.title) || 'Your prompt',
    target: cleanTargetId(doc.target),
    targetLabel: textOf(doc.targetLabel).slice(0, 40),
    openUrl: /^https:\/\//i.test(openUrl) ? openUrl : undefined,
    alternatives: (Array.isArray(doc.alternatives) ? doc.alternatives : [])
      .filter(isPlainObject)
      .map(({ id, label }) => ({ id: cleanTargetId(id), label: textOf(label) }))
      .filter(({ id, label }) => id && label)
      .slice(0, 3),
    copied: doc.copied === true,
  }
}
