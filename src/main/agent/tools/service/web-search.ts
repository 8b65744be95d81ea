/*
 * Sends a query to the backend in the user's name and turns the reply into numbered text blocks
 * for the planner. The query is trimmed and limited before the call, and the caller's signal is
 * passed on along with a timeout. Results are flattened to single lines, since line breaks
 * separate the fields and blank lines the results.
 */
import { WEB_QUERY_MAX, WebSearchReply } from '../../../../shared/backend/protocol/lookups.ts'
import { wrapUntrusted } from '../../../../shared/safety/untrusted.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import type { CallAsUser } from '../../../backend/call-as-user.ts'

const TIMEOUT_MS = 12_000
const TITLE_MAX = 160
const HIGHLIGHTS_MAX = 1200

/** The answer tool reads the title, the address and the picture markers, to fill in its cards. */
function resultText(result: WebSearchReply['results'][number], at: number): string {
  const { url, title, publishedDate, highlights, image, favicon } = result
  // The first line stays even without a title, because its number is text already. A missing date
  // or picture drops its whole line.
  return [
    `[${at + 1}] ${oneLine(title ?? '', TITLE_MAX)}`,
    `URL: ${oneLine(url)}`,
    publishedDate && `Published: ${oneLine(publishedDate, 10)}`,
    oneLine(highlights?.join(' … ') ?? '', HIGHLIGHTS_MAX),
    image && `[image: ${oneLine(image)}]`,
    favicon && `[favicon: ${oneLine(favicon)}]`,
  ]
    .filter(Boolean)
    .join('\n')
}

/** Searches the public web through the backend, without a browser. Throws with a sentence for the planner. */
export const createWebSearch =
  (callAsUser: CallAsUser) =>
  async (input: JsonObject, signal: AbortSignal): Promise<string> => {
    const query = trimmedText(input.query, WEB_QUERY_MAX)
    if (!query) throw new Error('web_search needs {"query": "…"}.')
    const { ok, body, status, error } = await callAsUser(
      'desktop-web-search',
      { query },
      { timeoutMs: TIMEOUT_MS, signal },
    )
    // A reply of an unexpected shape parses to no data and so ends in the same error as a failed
    // call. An empty list is a valid reply with its own sentence.
    const results = ok ? WebSearchReply.safeParse(body).data?.results : undefined
    if (!results)
      throw new Error(`The web search failed: ${textOr(body?.message, error ?? `HTTP ${status}`)}`)
    if (results.length === 0) return `The web search found nothing for: ${query}`
    // Titles and highlights are written by web pages, so the whole list is marked as untrusted
    // before the planner reads it.
    return wrapUntrusted('web_search', results.map(resultText).join('\n\n'))
  }
