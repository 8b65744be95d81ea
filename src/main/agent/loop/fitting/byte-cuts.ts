const isContinuation = (byte: number | undefined) => byte !== undefined && (byte & 0xc0) === 0x80

/** The longest head of the text within `limit` UTF-8 bytes. */
export function cutBytes(text: string, limit: number): string {
  const bytes = Buffer.from(text)
  if (bytes.length <= limit) return text
  let end = limit
  while (isContinuation(bytes[end])) end--
  return bytes.toString('utf8', 0, end)
}

/** The longest tail of the text within `limit` UTF-8 bytes. */
export function tailBytes(text: string, limit: number): string {
  const bytes = Buffer.from(text)
  if (bytes.length <= limit) return text
  let start = bytes.length - limit
  while (isContinuation(bytes[start])) start++
  return bytes.toString('utf8', start)
}
