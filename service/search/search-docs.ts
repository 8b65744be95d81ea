/*
 * Searches the web for the checked ask and reduces the results to labelled links.
 */
import { type DocsSearchReply, DocsSearchRequest } from '../../src/shared/backend/protocol/docs-search.ts'
import { check, json } from '../http/endpoint.ts'
import type { ModeHandler } from '../http/modes.ts'
import { searchWeb } from './search-web.ts'

export const searchDocs: ModeHandler = async (body, call, service) => {
  const { results } = await searchWeb(check(DocsSearchRequest, body).ask, call, service)
  // A result without a title is labelled with its address.
  const sources = results.map(({ title, url }) => ({ label: title ?? url, url }))
  return json({ success: true, searched: true, sources } satisfies DocsSearchReply)
}
