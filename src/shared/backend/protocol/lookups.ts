import { z } from 'zod'
import { text } from './common.ts'

export const WEB_QUERY_MAX = 400

/** "desktop-web-search" */
export const WebSearchRequest = z.object({ query: z.string().trim().min(1).max(WEB_QUERY_MAX) })
export const WebSearchReply = z.object({
  results: z.array(
    z.object({
      url: z.string(),
      title: z.string().nullish(),
      publishedDate: z.string().nullish(),
      /** The passages of the page that fit the query. */
      highlights: z.array(z.string()).nullish(),
      image: z.string().nullish(),
      favicon: z.string().nullish(),
    }),
  ),
})
export type WebSearchReply = z.infer<typeof WebSearchReply>

/** "desktop-answer" in the mode "geo" replies with this under `location`. At least one member is present. */
export interface CoarseLocation {
  city?: string
  region?: string
  country?: string
}

/** "desktop-answer" in the mode "lookup". It replies like "desktop-web-search". */
export const LookupRequest = z.object({
  mode: z.literal('lookup'),
  ask: z.string().trim().min(1).max(WEB_QUERY_MAX),
  surface: text,
  clientTime: text,
})
export type LookupRequest = z.input<typeof LookupRequest>
