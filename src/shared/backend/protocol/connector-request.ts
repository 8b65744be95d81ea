import { z } from 'zod'
import { text } from './common.ts'

/** "desktop-connector-request": the user's wish for a service that Jarn does not offer. */
export const ConnectorRequest = z.object({
  name: text.max(80),
  note: text.max(280).optional(),
  /** The group of the catalog on which the user was. */
  group: text.max(60).optional(),
  /** The catalog entry that is shown as coming soon. */
  service: text.max(60).optional(),
  source: z.enum(['soon', 'input']),
})
export type ConnectorRequest = z.input<typeof ConnectorRequest>
