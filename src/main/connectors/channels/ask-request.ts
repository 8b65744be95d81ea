import { z } from 'zod'
import type { ConnectorAskRequest } from '../../../shared/connectors/asks.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { presentFields } from '../../../shared/util/present.ts'

const MAX_ASK_CHARS = 4000
const MAX_HINT_CHARS = 120
const MAX_SCREEN_CHARS = 8000

const cut = (max: number) =>
  z
    .string()
    .transform((text) => cutCharsSafe(text.trim(), max))
    .catch('')
const hint = cut(MAX_HINT_CHARS)

const askRequest = z.object({
  id: z.string().regex(/^[\w-]{1,80}$/),
  ask: z.string().max(MAX_ASK_CHARS),
  service: z.string(),
  verb: z.enum(['read', 'write']),
  projectHint: z
    .object({ project: hint, team: hint, domain: hint, provider: hint })
    .transform(presentFields)
    .optional()
    .catch(undefined),
  screenData: cut(MAX_SCREEN_CHARS).optional(),
})

/** Returns null for a malformed ask. Optional parts that are malformed are left out. */
export function readAskRequest(value: unknown): ConnectorAskRequest | null {
  const { data } = askRequest.safeParse(value)
  if (!data) return null
  const { projectHint = {}, screenData, ...ask } = data
  return {
    ...ask,
    ...(Object.keys(projectHint).length > 0 && { projectHint }),
    ...(screenData && { screenData }),
  }
}
