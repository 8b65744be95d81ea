import { z } from 'zod'
import { BATTERIES } from '../../safety/run-verdict.ts'

/** The error code with which "desktop-judge" says that it has no usable key. */
export const JUDGE_EDGE_UNCONFIGURED = 'unconfigured'

/** The outside judge takes images only on a request with this header. */
export const JUDGE_IMAGES_HEADER = 'Kestova-Danger-Zone-Images'

const WireQuestion = z.object({
  type: z.enum(['choice', 'noul', 'score']),
  instructions: z.unknown(),
  criteria: z.unknown().optional(),
})

/** What the outside judge receives, from the service or from a developer's application. */
export const JudgeRequest = z.object({
  model: z.string().min(1),
  state: z.record(z.string(), z.unknown()),
  /** By question id. */
  questions: z.record(z.string(), WireQuestion),
  assets: z.array(z.object({ format: z.enum(['png', 'jpg']), dataBase64: z.string() })).optional(),
})
export type JudgeRequest = z.input<typeof JudgeRequest>

/** "desktop-judge" */
export const JudgeEdgeBody = z.object({
  battery: z.enum(BATTERIES),
  askId: z.string().optional(),
  mode: z.enum(['live', 'shadow']).optional(),
  thresholds: z.record(z.string(), z.number()).optional(),
  request: JudgeRequest,
})
export type JudgeEdgeBody = z.input<typeof JudgeEdgeBody>

/** The judge's reply. Each answer is checked against its question by the application. */
export const JudgeAnswers = z.object({
  model: z.string().optional(),
  answers: z.record(z.string(), z.unknown()),
  usage: z.object({ input_tokens: z.number() }).optional().catch(undefined),
})
export type JudgeAnswers = z.output<typeof JudgeAnswers>
