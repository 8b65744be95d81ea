/** Reads at most `maxBytes` of a response's body as UTF-8, and cancels the rest. */
export async function readCapped(response: Pick<Response, 'body'>, maxBytes: number): Promise<string> {
  const reader = response.body?.getReader()
  if (!reader) return ''
  const decoder = new TextDecoder()
  let text = ''
  try {
    for (let room = maxBytes; room > 0; ) {
      const { done, value } = await reader.read()
      if (done) break
      text += decoder.decode(value.subarray(0, room), { stream: true })
      room -= value.length
    }
  } finally {
    await reader.cancel().catch(() => {})
  }
  return text + decoder.decode()
}
