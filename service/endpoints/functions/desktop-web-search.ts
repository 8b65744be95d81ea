/*
 * Searches the web for the query of a signed-in user and returns what searchWeb finds as JSON.
 */
import { WebSearchRequest } from '../../../src/shared/backend/protocol/lookups.ts'
import { json, readJson, signedIn } from '../../http/endpoint.ts'
import { searchWeb } from '../../search/search-web.ts'

export const POST = signedIn(async (call, service) =>
  json(await searchWeb(readJson(call, WebSearchRequest).query, call, service)),
)
