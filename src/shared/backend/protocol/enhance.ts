import { z } from 'zod'
import { text } from './common.ts'

/** "extension-enhance" */
export const EnhanceRequest = z.object({
  /** Where the user asked for it. */
  surface: text.max(40),
  systemPrompt: text.max(20_000),
  userPrompt: text.max(20_000),
  /** The coding tool or site that the prompt is for. */
  site: text.max(100).optional(),
  /** What the user sees, as a JPEG data URL. */
  screenContext: text.optional(),
})
export type EnhanceRequest = z.input<typeof EnhanceRequest>

export interface EnhanceReply {
  text: string
}
