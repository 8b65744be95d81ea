/**
 * Downloads one small resource through the fetch function it is given, following redirects by hand
 * so that each hop passes through that function again. One signal, which joins the caller's with a
 * deadline, covers the hops and the reading of the body together. Size is checked by the declared
 * length first, then by counting the chunks as they arrive.
 */
const REDIRECTS_MAX = 2
const DEADLINE_MS = 1800
const HEADERS = {
  accept: 'text/html,image/png,image/jpeg,image/x-icon;q=0.9,*/*;q=0.1',
  'user-agent': 'Jarn-Project-Icon',
}

interface Resource {
  bytes: Buffer
  /** After the redirects. */
  url: string
  contentType: string
}

export type FetchResource = (url: string, signal: AbortSignal, maxBytes: number) => Promise<Resource>

async function bodyOf(response: Response, maxBytes: number): Promise<Buffer> {
  const chunks: Uint8Array[] = []
  let length = 0
  for await (const chunk of response.body ?? []) {
    length += chunk.length
    // Leaving the loop cancels the rest of the body.
    if (length > maxBytes) throw new Error('Icon response oversized')
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

/** Fetches one small file. `guarded` refuses private addresses, and so it does after each redirect. */
export const createFetchResource =
  (guarded: typeof fetch): FetchResource =>
  async (address, stop, maxBytes) => {
    const signal = AbortSignal.any([stop, AbortSignal.timeout(DEADLINE_MS)])
    let url = address
    // Three requests at most: the first address and two redirects. A third redirect ends the loop
    // and reaches the last throw.
    for (let hop = 0; hop <= REDIRECTS_MAX; hop++) {
      const response = await guarded(url, { redirect: 'manual', headers: HEADERS, signal })
      const location = response.status >= 300 && response.status < 400 && response.headers.get('location')
      if (!location) {
        // A missing length counts as 0 and an unreadable one as NaN. The negated comparison lets
        // both through, and bodyOf then counts the real bytes.
        if (response.status === 200 && !(Number(response.headers.get('content-length')) > maxBytes)) {
          const contentType = response.headers.get('content-type') ?? ''
          return { bytes: await bodyOf(response, maxBytes), url, contentType }
        }
        await response.body?.cancel()
        throw new Error('Icon response unavailable or oversized')
      }
      await response.body?.cancel()
      const next = new URL(location, url)
      // Leaves for the last throw, so an https address is never followed down to http.
      if (url.startsWith('https:') && next.protocol !== 'https:') break
      url = next.href
    }
    throw new Error('Unsupported icon redirect')
  }
