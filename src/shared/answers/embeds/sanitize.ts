import { listOf } from '../../util/present.ts'
import { type NotchEmbed, notchEmbedSchema } from './schemas.ts'
import { writtenEmbed } from './written-embed.ts'

/** The first `limit` usable mini apps of what a model wrote. Never throws. */
export function sanitizeNotchEmbeds(raw: unknown, limit: number): NotchEmbed[] {
  const embeds = listOf(raw)
    .flatMap((entry) => notchEmbedSchema.safeParse(writtenEmbed(entry)).data ?? [])
    .slice(0, limit)
  // The round trip removes the keys of refused values, which the schemas leave as undefined.
  return JSON.parse(JSON.stringify(embeds))
}
