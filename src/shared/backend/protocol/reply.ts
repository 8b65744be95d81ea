import { z } from 'zod'
import { text } from './common.ts'

/** "desktop-intent" with the mode "reply": reads which of a question's choices the user's words mean. */
export const ReplyRequest = z.object({
  mode: z.literal('reply'),
  /** Without the names and texts that it quotes, which others may have written. */
  question: text.min(1),
  choices: z.array(text).min(1),
  said: text.min(1),
})
export type ReplyRequest = z.input<typeof ReplyRequest>

export interface ReplyReading {
  /** The index of the choice, or null when the words are about something else. */
  choice: number | null
}
export type ReplyReply = { success: true } & ReplyReading
