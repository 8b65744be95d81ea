import { z } from 'zod'
import { WEB_QUERY_MAX } from './lookups.ts'

/** "desktop-answer" in the mode "search": finds the documentation pages of an application. */
export const DocsSearchRequest = z.object({
  mode: z.literal('search'),
  ask: z.string().trim().min(1).max(WEB_QUERY_MAX),
  surface: z.literal('desktop-web-search'),
  /** The work that it is for. */
  background: z.literal('atlas-docs').optional(),
})
export type DocsSearchRequest = z.input<typeof DocsSearchRequest>

export const DocsSearchReply = z.object({
  success: z.literal(true),
  searched: z.literal(true),
  sources: z.array(z.object({ label: z.string(), url: z.string() })),
})
export type DocsSearchReply = z.input<typeof DocsSearchReply>
