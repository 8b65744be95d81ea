/*
 * Describes the exchange in which a finished thread, or a nightly pass, is turned into proposed
 * changes to what is known about the user. The request carries the turns, the outcomes and the
 * present goals, tasks and help areas; the reply names operations on those three kinds. Shared
 * limits bound the lists and texts, and an excess fails the parse instead of being cut.
 */
import { z } from 'zod'
import { REFLECT_LIMITS } from '../../user-model/reflect-limits.ts'
import { text } from './common.ts'

/**
 * Gives the three lists of `model` one shape and one cap, and adds what differs: `entries({ count:
 * z.number() })` takes items with `id`, `text` and `count`.
 */
const entries = <Fields extends z.ZodRawShape>(fields: Fields) =>
  z.array(z.object({ id: text.max(80), text: text.max(200), ...fields })).max(REFLECT_LIMITS.perList)

/** "desktop-user-reflect" */
export const ReflectionRequest = z.object({
  reason: z.enum(['thread_end', 'nightly']),
  thread: z
    .array(
      z.object({ role: z.enum(['user', 'jarn']), text: text.max(REFLECT_LIMITS.turnText), at: z.number() }),
    )
    .max(REFLECT_LIMITS.turns),
  outcomes: z
    .array(
      z.object({
        ask: text.max(REFLECT_LIMITS.ask),
        status: text.max(24),
        route: text.max(REFLECT_LIMITS.route).optional(),
        app: text.max(REFLECT_LIMITS.app).optional(),
      }),
    )
    .max(REFLECT_LIMITS.outcomes),
  /** What is already known about the user. */
  model: z.object({
    goals: entries({ confirmed: z.boolean() }),
    tasks: entries({ status: text.max(24), source: text.max(24) }),
    help: entries({ count: z.number() }),
  }),
})
export type ReflectionRequest = z.input<typeof ReflectionRequest>

export interface ReflectionCandidates {
  candidates: {
    op: 'add' | 'update' | 'complete' | 'drop'
    kind: 'goal' | 'task' | 'help_area'
    /** Empty for "add". */
    target_id: string
    text: string
    evidence: string
    confidence: 'high' | 'medium' | 'low'
  }[]
  model_used?: string
}
