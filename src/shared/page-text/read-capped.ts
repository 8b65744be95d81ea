const HEADER_CHARSET = /\bcharset\s*=\s*["']?([\w:-]+)/i
const META_CHARSET = /<meta\b[^<>]*\bcharset\s*=\s*["']?([\w:-]+)/i
const META_WITHIN_BYTES = 1024
/** Matches a text that has no character outside ASCII but those that could not be decoded. */
const NOTHING_DECODED = /^\p{ASCII}*\ufffd[\p{ASCII}\ufffd]*$/u

function decodeAs(charset: string | undefined, bytes: Uint8Array): string {
  try {
    return new TextDecoder(charset).decode(bytes)
  } catch {
    return new TextDecoder().decode(bytes)
  }
}

/** The text in the charset that the header or the page's start names, or else in the one that fits. */
function decode(bytes: Uint8Array, contentType: string): string {
  const isPage = !contentType || /html|xml/i.test(contentType)
  const head = isPage ? new TextDecoder('latin1').decode(bytes.subarray(0, META_WITHIN_BYTES)) : ''
  // A tag that can be read as bytes is not in UTF-16, whatever it says.
  const fromPage = META_CHARSET.exec(head)?.[1]?.replace(/^utf-?16.*/i, 'utf-8')
  const hasUtf8Mark = bytes[0] === 0xef && bytes[1] === 0xbb && bytes[2] === 0xbf
  const charset = hasUtf8Mark ? 'utf-8' : (HEADER_CHARSET.exec(contentType)?.[1] ?? fromPage)
  const text = decodeAs(charset, bytes)
  // Old pages and exported tables are often in Windows-1252 and name no charset, or that of the server.
  return NOTHING_DECODED.test(text) ? decodeAs('windows-1252', bytes) : text
}

/** Reads at most `maxBytes` of a response's body as text, and cancels the rest. */
export async function readCapped(
  response: Pick<Response, 'body'> & Partial<Pick<Response, 'headers'>>,
  maxBytes: number,
): Promise<string> {
  const reader = response.body?.getReader()
  if (!reader) return ''
  const chunks: Uint8Array<ArrayBuffer>[] = []
  try {
    for (let room = maxBytes; room > 0; ) {
      const { done, value } = await reader.read()
      if (done) break
      chunks.push(value.subarray(0, room))
      room -= value.length
    }
  } finally {
    await reader.cancel().catch(() => {})
  }
  const bytes = new Uint8Array(await new Blob(chunks).arrayBuffer())
  return decode(bytes, response.headers?.get('content-type') ?? '')
}
