import { z } from 'zod'
import { FrameMediaType } from '../../src/shared/backend/protocol/computer-turn.ts'
import { LOOP_TOOL_NAMES, type LoopToolName } from '../../src/shared/loop/plan/vocabulary.ts'

const flag = z.boolean().optional()
const image = z.object({ media_type: FrameMediaType, data: z.string().min(1) })

/** The members of a `PlannerBody` that the service reads. The rest of the situation goes to the model as it is. */
export const PlannerRequest = z.object({
  ask: z.string(),
  situation: z.looseObject({
    tools: z.array(z.string()),
    screen_text: z.string().optional(),
    focus: z.array(z.looseObject({ id: z.string() })).optional(),
  }),
  log: z
    .array(
      z.object({
        plan: z.unknown(),
        results: z.array(z.looseObject({ id: z.string() })).default([]),
        front: z.unknown().optional(),
        error: z.string().optional(),
      }),
    )
    .default([]),
  model: z.string().optional(),
  card: z.string().optional(),
  msLeft: z.number().optional(),
  frame_image: image.optional(),
  pictures: z.array(image.extend({ id: z.string() })).default([]),
  attached: z.object({ text: z.string(), images: z.array(image) }).optional(),
  first: flag,
  fast: flag,
  card_answer: flag,
  quick_answer: flag,
})
export type PlannerRequest = z.infer<typeof PlannerRequest>

/** In the table's order, so that the same set always gives the same cached prompt. */
export const offeredTools = ({ situation }: PlannerRequest): LoopToolName[] =>
  LOOP_TOOL_NAMES.filter((name) => situation.tools.includes(name))
