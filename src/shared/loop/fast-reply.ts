import { z } from 'zod'

const FAST_INTENTS = ['navigate', 'read', 'answer', 'act', 'unclear'] as const

/** What a fast answer may rest on, beside the ids of the user card. */
export const FAST_STABLE_SOURCES = ['knowledge', 'ask', 'now'] as const

/** The one-step record that the planner returns as `plan` when the request has `fast` set. */
export const fastReplySchema = z.object({
  intent: z.enum(FAST_INTENTS),
  tool: z.enum(['open', 'answer', 'service', 'none']),
  target: z.string(),
  /** The JSON text of an object, or empty. */
  input: z.string(),
  /** For an open: the address that should be in front afterwards. */
  expect: z.string(),
  say: z.string(),
  done: z.boolean(),
  cites: z.array(z.string()),
  form: z.enum(['plain', 'laid_out']),
})
export type FastReply = z.infer<typeof fastReplySchema>
