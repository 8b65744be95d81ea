const HEADER_CHARSET = /\bcharset\s*=\s*["']?([\w:-]+)/i
const META_CHARSET = /<meta\b[^<>]*\bcharset\s*=\s*["']?([\w:-]+)/i
const META_WITHIN_BYTES = 1024

/** The decoder for the charset that the header or the page's start names, or else for UTF-8. */
function decoderFor(contentType: string, start: Uint8Array) {
  const head = new TextDecoder('latin1').decode(start.subarray(0, META_WITHIN_BYTES))
  const [, charset] = HEADER_CHARSET.exec(contentType) ?? META_CHARSET.exec(head) ?? []
  try {
    return new TextDecoder(charset)
  } catch {
    return new TextDecoder()
  }
}

/** Reads at most `maxBytes` of a response's body as text, and cancels the rest. */
export async function readCapped(
  response: Pick<Response, 'body'> & Partial<Pick<Response, 'headers'>>,
  maxBytes: number,
): Promise<string> {
  const reader = response.body?.getReader()
  if (!reader) return ''
  let decoder: ReturnType<typeof decoderFor> | undefined
  let text = ''
  try {
    for (let room = maxBytes; room > 0; ) {
      const { done, value } = await reader.read()
      if (done) break
      decoder ??= decoderFor(response.headers?.get('content-type') ?? '', value)
      text += decoder.decode(value.subarray(0, room), { stream: true })
      room -= value.length
    }
  } finally {
    await reader.cancel().catch(() => {})
  }
  return text + (decoder?.decode() ?? '')
}
