import { z } from 'zod'

const GUIDE_HISTORY_MAX = 60
export const GUIDE_ELEMENTS_MAX = 300

/** "extension-guide". The user is the token's; `distinctId` and `authUserId` in the body are ignored. */
export const GuideRequest = z.object({
  mode: z.enum(['tour', 'plan', 'coach']),
  ask: z.string(),
  elements: z
    .array(z.looseObject({ index: z.int(), tag: z.string(), label: z.string() }))
    .max(GUIDE_ELEMENTS_MAX)
    .default([]),
  /** A Base64 JPEG of the active display. */
  screenshot: z.string().optional(),
  history: z
    .array(z.object({ action: z.string(), result: z.string(), say: z.string(), note: z.string() }).partial())
    .max(GUIDE_HISTORY_MAX)
    .default([]),
  site: z.string().optional(),
  url: z.string().optional(),
  projectContext: z.string().optional(),
  /** What is known of the app and the task beside the screen. */
  notes: z.string().optional(),
})
export type GuideRequest = z.input<typeof GuideRequest>
