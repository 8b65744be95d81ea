import { z } from 'zod'
import type { PageStartInput } from '../../shared/tasks/start-input.ts'

const GOAL_MAX = 20_000
const FRONT_MAX = 120

const short = z.string().trim().min(1).max(300)
const front = z
  .string()
  .transform((text) => text.slice(0, FRONT_MAX))
  .optional()
const webAddress = z.url({ protocol: /^https?$/ }).max(2000)
/** How a connected service is named, as in "google_docs". */
const serviceId = z.string().regex(/^[\w-]{1,40}$/)
const display = z.string().trim().min(1).max(80)

/** Members that are not named here are dropped. */
export const PageStart: z.ZodType<PageStartInput, PageStartInput> = z.object({
  kind: short,
  projectPath: z.string().max(4000),
  /** Only a coding agent may be started without one. */
  goal: z.string().trim().max(GOAL_MAX),
  said: z.array(z.string()).optional(),
  title: short.optional(),
  trigger: short.optional(),
  provider: z.enum(['jarn', 'claude', 'codex']).optional(),
  surface: z.enum(['desk', 'web']).optional(),
  askId: short.optional(),
  skillSelection: z.any().optional(),
  handoff: z
    .object({
      app: short,
      front,
      busy: z.boolean(),
      // The task can find a page again whose address is too long.
      url: webAddress.optional().catch(undefined),
    })
    .optional(),
  window: z.object({ app: short, front, observationId: z.string().max(200).optional() }).optional(),
  sources: z
    .array(z.object({ path: z.string().min(1), section: short.optional(), label: short.optional() }))
    .optional(),
  deliver: z
    .discriminatedUnion('kind', [
      z.object({ kind: z.literal('service'), service: serviceId, display }),
      z.object({ kind: z.literal('app'), app: display, display }),
    ])
    .optional(),
})
