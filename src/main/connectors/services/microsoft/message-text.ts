import { htmlToText } from '../../../../shared/page-text/html-to-text.ts'
import { cutCharsSafe, trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, textOr } from '../../../../shared/util/json.ts'
import { objectsOf } from '../../../../shared/util/present.ts'

export const MAX_BODY_CHARS = 12_000

/** The beginning of a text, with a note of how much was cut. */
export function clip(text: string, max = MAX_BODY_CHARS): string {
  if (text.length <= max) return text
  const kept = cutCharsSafe(text, max)
  return `${kept}\n...[${text.length - kept.length} more characters]`
}

/** The text of a message's body, which may be HTML. */
export function bodyText(body: unknown): string {
  const { contentType, content } = asObject(body) ?? {}
  const text = textOr(content, '')
  return textOr(contentType, '').toLowerCase() === 'html' ? htmlToText(text) : text.trim()
}

/** "Ann Lee <ann@example.com>", or what there is of it. */
export function personText(recipient: unknown): string {
  const { name, address } = asObject(asObject(recipient)?.emailAddress) ?? {}
  const [who, where] = [trimmedText(name), trimmedText(address)]
  return who && where && who !== where ? `${who} <${where}>` : who || where
}

export const peopleTexts = (recipients: unknown): string[] =>
  objectsOf(recipients).map(personText).filter(Boolean)
