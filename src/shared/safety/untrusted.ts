const ID_RE = /^[\da-f]{8,}$/
const MAX_NEW_IDS = 8
const SOURCE_MAX = 80

function randomId(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(8))
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
}

const cleanSource = (source: string): string =>
  source
    .replace(/[^\w.:@/-]+/g, ' ')
    .trim()
    .slice(0, SOURCE_MAX) || 'unknown'

/**
 * Fences outside text so that a model treats it as data. The tags carry an id that the text does not
 * contain, so the text cannot close its own block.
 */
export function wrapUntrusted(source: string, content: unknown, firstId: () => string = randomId): string {
  const body = String(content ?? '').replaceAll('\0', '')
  let id = firstId()
  for (let drawn = 0; drawn < MAX_NEW_IDS && (!ID_RE.test(id) || body.includes(id)); drawn++) id = randomId()
  if (body.includes(id)) throw new Error('Could not wrap untrusted content.')
  return `<untrusted_data-${id} source="${cleanSource(source)}">\n${body}\n</untrusted_data-${id}>`
}

/** Whether part of the text is fenced as outside text. */
export const hasUntrusted = (text: string): boolean => /<untrusted_data-[\da-f]{8}/.test(text)

/** The text without its fenced parts. */
export const withoutUntrusted = (text: string): string =>
  text.replace(/<(untrusted_data-[\da-f]{8,})[^>]*>.*?(?:<\/\1>|$)/gs, '').trim()

/** Closes the fence of a text that was cut inside it, so that what follows does not count as outside text. */
export function closeUntrusted(text: string): string {
  const id = [...text.matchAll(/<untrusted_data-([\da-f]{8,})[^>]*>/g)].at(-1)?.[1]
  const end = `</untrusted_data-${id}>`
  return id && !text.includes(end) ? `${text}\n${end}` : text
}
