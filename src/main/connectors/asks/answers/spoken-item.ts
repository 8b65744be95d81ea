import type { ResultItem } from '../../../../shared/connectors/result-card.ts'
import { singularStem } from '../../../../shared/ranking/words.ts'
import { toPlainText } from '../../../../shared/speech/plain-text.ts'
import { stripUrls } from '../../../../shared/speech/urls.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { trimChars } from '../../../../shared/util/trim-chars.ts'

const MAX_TITLE_CHARS = 90
const IDENTIFIER = /^#?[A-Z][A-Z\d]{0,9}-\d{1,7}$|^#\d{1,7}$/i

/** A title as it is said, without marks and addresses. Empty when nothing is left of it. */
export function spokenTitle(title: string): string {
  const text = oneLine(toPlainText(stripUrls(title)).replace(/\p{Extended_Pictographic}\uFE0F?/gu, ''))
  const short =
    text.length <= MAX_TITLE_CHARS ? text : cutCharsSafe(text, MAX_TITLE_CHARS).replace(/\s+\S*$/, '')
  return trimChars(short, ' .,;:!-–—')
}

/** "ENG-42, Login fails" */
export function spokenItem({ title, subtitle = '' }: ResultItem): string {
  const [identifier = ''] = subtitle.split(' · ')
  const name = spokenTitle(title)
  return IDENTIFIER.test(identifier) && !name.includes(identifier)
    ? [identifier, name].filter(Boolean).join(', ')
    : name
}

/** Matches "invoices" with "invoice". */
export const stem = (word: string): string => singularStem(word.toLowerCase()) ?? word.toLowerCase()

/** The words of a text by which titles are told apart, as stems. */
export const titleWords = (text: string): string[] =>
  (text.toLowerCase().match(/[\p{L}\p{N}][\p{L}\p{N}-]{3,}/gu) ?? []).map(stem)
