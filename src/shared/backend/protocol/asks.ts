import { z } from 'zod'
import { text } from './common.ts'

/** "desktop-intent" and "desktop-answer". Any other member is context for the model. */
export const AskRequest = z.looseObject({ ask: text })
export type AskRequest = z.input<typeof AskRequest>
export interface AnswerReply {
  success: true
  title: string
  answer: string
  say: string
  sections: object[]
}

export const POST_LEARN_LIMITS = {
  askChars: 1000,
  outputs: 4,
  outChars: 1500,
  targetChars: 200,
  known: 20,
  knownChars: 240,
  priorAskChars: 500,
  priorAnswerChars: 800,
}

/** "desktop-loop/learn" */
export const LearnRequest = z.object({
  v: z.literal(1),
  ask: text.max(POST_LEARN_LIMITS.askChars),
  /** What the verified steps of the last turn found among the user's files and contacts. */
  outputs: z
    .array(z.object({ tool: text, target: text.optional(), out: text.max(POST_LEARN_LIMITS.outChars) }))
    .max(POST_LEARN_LIMITS.outputs),
  /** Facts that need not be learned again. */
  known: z.array(text.max(POST_LEARN_LIMITS.knownChars)).max(POST_LEARN_LIMITS.known),
  priorTurn: z.object({ ask: text, answer: text }).optional(),
})
export type LearnRequest = z.input<typeof LearnRequest>
export interface LearnReply {
  facts: string[]
  rules: string[]
}

/** "desktop-ax-ground": each `index` is the one that the page supplied. */
export const GroundRequest = z.object({
  ask: text.max(500),
  candidates: z
    .array(z.object({ index: z.unknown(), label: z.string().max(200), role: z.string().max(40) }))
    .max(20),
})
export type GroundRequest = z.input<typeof GroundRequest>
export interface GroundReply {
  /** The candidate that the ask means, or null. */
  index: number | null
}
