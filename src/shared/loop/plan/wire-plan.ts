/** A plan as the planner sends it. A member that a plan has no use for is empty, not missing. */
import { z } from 'zod'
import type { InterpretationMode, Speak } from './vocabulary.ts'

export const MAX_PLAN_STEPS = 16

const text = z.string().default('')
const texts = z.array(z.string()).default(() => [])

export const checkSpecSchema = z.object({ kind: z.string(), target: text, value: text })
export type CheckSpec = z.infer<typeof checkSpecSchema>

const checks = z.array(checkSpecSchema).default(() => [])

export const wireStepSchema = z.object({
  id: z.string(),
  tool: z.string(),
  action: text,
  target: text,
  text,
  /** The JSON text of an object, or empty. */
  input: text,
  uses: texts,
  after: texts,
  wait_for: checks,
  done_when: checks,
  effect: text,
  say: text,
  channel: z.string().optional(),
  skill: z.string().optional(),
  content_ref: z.string().optional(),
})
export type WireStep = z.infer<typeof wireStepSchema>

export const wireInterpretationSchema = z.object({
  mode: z.string(),
  speak: z.string(),
  lacks: text,
  referents: z.array(
    z.object({ phrase: z.string(), id: z.string(), from: z.string(), confidence: z.string() }),
  ),
  destination: z.object({
    kind: z.string(),
    id: z.string(),
    display: z.string(),
    account: z.string(),
    from: z.string(),
  }),
  content: z.array(z.object({ id: z.string(), text: z.string(), from: z.string(), source_step: z.string() })),
  constraints: z.object({
    stop_before: z.string(),
    same_tab: z.boolean(),
    new_window: z.boolean(),
    editor: z.string(),
    browser: z.string(),
    ordered: z.string().optional(),
  }),
})
export type WireInterpretation = z.infer<typeof wireInterpretationSchema>

/** The member order is the streaming order: an answer can be spoken early only after `interpretation`. */
export const wirePlanSchema = z.object({
  reading: text,
  interpretation: wireInterpretationSchema.optional(),
  steps: z.array(wireStepSchema),
  ack: text,
  next: z.enum(['done', 'continue']),
  // biome-ignore lint/suspicious/noThenProperty: the wire format names this member
  then: texts,
  ask: z.object({ question: text, options: texts }).default(() => ({ question: '', options: [] })),
  why: text,
  learn: z.array(z.string()).optional(),
})
export type WirePlan = z.infer<typeof wirePlanSchema>

/** Builds a step whose other members are empty and whose effect is "read". */
export const wireStep = (given: Pick<WireStep, 'id' | 'tool'> & Partial<WireStep>): WireStep =>
  wireStepSchema.parse({ effect: 'read', ...given })

/** Builds a plan whose other members are empty and whose `next` is "done". */
export const wirePlan = (given: Partial<WirePlan>): WirePlan =>
  wirePlanSchema.parse({ steps: [], next: 'done', ...given })

export const emptyInterpretation = (mode: InterpretationMode, speak: Speak): WireInterpretation => ({
  mode,
  speak,
  lacks: '',
  referents: [],
  destination: { kind: '', id: '', display: '', account: '', from: '' },
  content: [],
  constraints: { stop_before: '', same_tab: false, new_window: false, editor: '', browser: '', ordered: '' },
})
