// The practice service's control protocol for tests and tools.
import { z } from 'zod'

export interface LoggedRequest {
  at: string
  method: string
  /** Without its query, but for "?grant_type=…". */
  path: string
  /** 0 when no answer was given. */
  status: number
  /** Whether the request carried a user's token. */
  user: boolean
}

export const Outage = z.object({
  /** As in the request log. A trailing "*" matches any suffix. */
  path: z.string().min(1),
  /** A status; "cut", which ends the connection in the middle of the reply; or "nothing". The usual reply when absent. */
  answer: z.union([z.int().min(400).max(599), z.enum(['cut', 'nothing'])]).optional(),
  delayMs: z.number().min(0).optional(),
  /** How long a refused caller is told to wait. */
  retryAfterMs: z.number().min(0).optional(),
  /** How many requests it affects. When absent, all until it is ended. */
  times: z.int().min(1).optional(),
})
export type Outage = z.input<typeof Outage>
