/*
 * Checks an ask that comes in as an unknown value: the id must be 1 to 80 word characters or
 * hyphens, and the verb read or write.
 */
import { z } from 'zod'
import type { ConnectorAskRequest } from '../../../shared/connectors/asks.ts'

const MAX_ASK_CHARS = 4000

const askRequest = z.object({
  id: z.string().regex(/^[\w-]{1,80}$/),
  ask: z.string().max(MAX_ASK_CHARS),
  service: z.string(),
  verb: z.enum(['read', 'write']),
})

/** Returns null for a malformed ask. */
export const readAskRequest = (value: unknown): ConnectorAskRequest | null =>
  askRequest.safeParse(value).data ?? null
