import { z } from 'zod'
import { text } from './common.ts'

/** "desktop-answer" in the mode "prompt" */
export const PromptRequest = z.object({
  mode: z.literal('prompt'),
  ask: text,
  /** The id of the coding tool that the prompt is for. */
  target: text.optional(),
  answer: z.string().optional(),
  surface: text,
  recentConversation: z.array(z.object({ ask: z.string(), outcome: z.string(), agoMin: z.int().min(0) })),
  personalContext: z
    .object({ memory: z.string(), skills: z.array(z.object({ name: z.string(), content: z.string() })) })
    .partial(),
  /** The coding-agent session that the prompt continues. */
  session: z.object({ subject: z.string(), history: z.string() }).optional(),
  clientTime: text,
  clientTimezone: z.string(),
})
export type PromptRequest = z.input<typeof PromptRequest>

/** Either `prompt` or `question` is empty. */
export interface PromptReply {
  mode: 'prompt'
  title: string
  say: string
  prompt: string
  question: string
  target: string
  targetLabel: string
  alternatives: { id: string; label: string }[]
  openUrl: string
}
