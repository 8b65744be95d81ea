import { z } from 'zod'
import type { AskDetail } from '../../../shared/ipc/diagnostics.ts'
import { asObject } from '../../../shared/util/json.ts'

/** What the character window kept of some asks, by ask. */
export type AskDetails = Readonly<Record<string, AskDetail>>

const Detail: z.ZodType<AskDetail> = z.object({
  askId: z.string(),
  at: z.number().refine((ms) => !Number.isNaN(new Date(ms).getTime())),
  source: z.string(),
  askText: z.string(),
  spoken: z.array(z.object({ kind: z.string(), text: z.string(), viaRealtime: z.boolean() })),
  route: z.string().optional(),
  routeReason: z.string().optional(),
  preActivation: z.unknown().optional(),
  frontmostByTurn: z.array(z.string()),
  trace: z.array(z.unknown()),
  context: z.looseObject({ frontmost: z.string().optional() }).optional(),
  screenshot: z.string().optional(),
})

/** Parses a page's reply. A malformed detail is dropped, so that the report still goes out. */
export function readAskDetails(answer: unknown): AskDetails {
  const details = Object.values(asObject(answer) ?? {}).flatMap((given) => Detail.safeParse(given).data ?? [])
  return Object.fromEntries(details.map((detail) => [detail.askId, detail]))
}
