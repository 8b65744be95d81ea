/*
 * Bounds the texts from which a coding session gets its name. Only the summary is required, and a
 * text over its shared cap fails the parse, so a sender must shorten it first.
 */
import { z } from 'zod'
import { SESSION_NAME_BODY_CAPS as caps } from '../../coding/session-name-caps.ts'
import { text } from './common.ts'

/** "desktop-session-name" */
export const SessionNameRequest = z.object({
  doneSummary: text.max(caps.doneSummary),
  projectName: text.max(caps.projectName).optional(),
  firstUserAsk: text.max(caps.firstUserAsk).optional(),
  lastUserAsk: text.max(caps.lastUserAsk).optional(),
  recentSteps: z.array(text.max(caps.recentStep)).max(caps.recentSteps).optional(),
})
export type SessionNameRequest = z.input<typeof SessionNameRequest>

export interface SessionNameReply {
  name: string
}
