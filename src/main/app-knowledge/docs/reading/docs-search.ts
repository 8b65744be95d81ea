/*
 * Asks the backend for sources about a tool and returns those that can be read as documentation
 * hits. The name is checked before anything is sent, and the reply is validated, filtered and
 * shortened before it is returned.
 */
import { DocsSearchReply, type DocsSearchRequest } from '../../../../shared/backend/protocol/docs-search.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import type { CallAsUser } from '../../../backend/call-as-user.ts'
import { FLY_SEARCH_TIMEOUT_MS } from './limits.ts'

export interface DocsSearchHit {
  label: string
  url: string
}

const HITS_MAX = 8
const LABEL_MAX = 200
const URL_MAX = 2048
/** Nothing but a tool's name may be sent. */
const TOOL_NAME = /^[\p{L}\p{N} .+-]{1,60}$/u

/** Finds a tool's documentation pages through the service. Never rejects. */
export const createDocsSearch =
  (callAsUser: CallAsUser) =>
  async (name: string): Promise<DocsSearchHit[]> => {
    // "C#" fails because of its "#", and so gives no hits and causes no request.
    if (!TOOL_NAME.test(name)) return []
    const request: DocsSearchRequest = {
      mode: 'search',
      ask: `${name} official documentation keyboard shortcuts`,
      surface: 'desktop-web-search',
      background: 'atlas-docs',
    }
    const { ok, body } = await callAsUser('desktop-answer', request, { timeoutMs: FLY_SEARCH_TIMEOUT_MS })
    // A failed call and a reply of the wrong shape both end up as an empty list.
    const { sources = [] } = (ok && DocsSearchReply.safeParse(body).data) || {}
    // Filtering comes before the limit, so that dropped sources don't use up places. A long
    // address is dropped, as a shortened one would lead elsewhere, while a label may be cut.
    return sources
      .filter(({ url }) => url.startsWith('https://') && url.length <= URL_MAX)
      .slice(0, HITS_MAX)
      .map(({ label, url }) => ({ label: cutCharsSafe(label, LABEL_MAX), url }))
  }
