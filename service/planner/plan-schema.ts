/** The wire plan as the model must write it: every member required, and every word list closed. */
import { z } from 'zod'
import { LACKS } from '../../src/shared/loop/plan/lacks.ts'
import {
  CHECK_KINDS,
  CONFIDENCES,
  CONTENT_SOURCES,
  DESTINATION_KINDS,
  EFFECTS,
  INTERPRETATION_MODES,
  type LoopToolName,
  ORDERED_EFFECTS,
  PROVENANCES,
  SPEAK_VALUES,
  STOP_VALUES,
} from '../../src/shared/loop/plan/vocabulary.ts'
import {
  checkSpecSchema,
  wireInterpretationSchema,
  wirePlanSchema,
  wireStepSchema,
} from '../../src/shared/loop/plan/wire-plan.ts'

const orEmpty = (words: readonly string[]) => z.enum(['', ...words])

/** Removes the defaults and optional marks with which the parser accepts a missing member. */
function required(schema: z.ZodObject): z.ZodObject {
  const members = Object.entries<z.ZodType>(schema.shape).map(([key, member]) => {
    const inner = member instanceof z.ZodDefault || member instanceof z.ZodOptional ? member.unwrap() : member
    return [key, inner instanceof z.ZodObject ? required(inner) : inner]
  })
  return z.object(Object.fromEntries(members))
}

const { referents, destination, content, constraints } = wireInterpretationSchema.shape

const interpretation = wireInterpretationSchema.extend({
  mode: z.enum(INTERPRETATION_MODES),
  speak: z.enum(SPEAK_VALUES),
  lacks: orEmpty(LACKS),
  referents: z.array(
    referents.element.extend({ from: z.enum(PROVENANCES), confidence: z.enum(CONFIDENCES) }),
  ),
  destination: destination.extend({ kind: orEmpty(DESTINATION_KINDS), from: orEmpty(PROVENANCES) }),
  content: z.array(content.element.extend({ from: z.enum(CONTENT_SOURCES) })),
  constraints: constraints.extend({ stop_before: orEmpty(STOP_VALUES), ordered: orEmpty(ORDERED_EFFECTS) }),
})

const checks = z.array(required(checkSpecSchema.extend({ kind: z.enum(CHECK_KINDS) })))

export function planSchema(tools: readonly LoopToolName[]): z.ZodObject {
  // The parser derives the channel, and a skill is named in the input.
  const step = wireStepSchema
    .omit({ channel: true, skill: true })
    .extend({ tool: z.enum(tools), effect: z.enum(EFFECTS), wait_for: checks, done_when: checks })
  // biome-ignore lint/suspicious/noThenProperty: names the member to leave out, which only the fast lane sets
  const plan = wirePlanSchema.omit({ then: true }).extend({ interpretation, steps: z.array(required(step)) })
  return required(plan).meta({ title: 'plan' })
}
