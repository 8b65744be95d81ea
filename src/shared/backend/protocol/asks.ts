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
/** "desktop-loop/learn" */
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
/** "extension-guide" */
export const GuideRequest = z.looseObject({ mode: text, ask: z.string() })
