import { LookupRequest } from '../../src/shared/backend/protocol/lookups.ts'
import { check, json } from '../http/endpoint.ts'
import type { ModeHandler } from '../http/modes.ts'
import { searchWeb } from './search-web.ts'

/** Searches the web for a background worker. */
export const lookUp: ModeHandler = async (body, call, service) =>
  json(await searchWeb(check(LookupRequest, body).ask, call, service))
