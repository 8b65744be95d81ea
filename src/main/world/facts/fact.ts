import { cleanAttrs, type RankedFact } from '../../../shared/ranking/facts.ts'

const FACTS_PER_READER_MAX = 500
/** Long enough that the facts outlast a night with the computer asleep. */
const VALIDITY_MULTIPLE = 288
const EPHEMERAL_SOURCES = ['live', 'windows', 'tabs', 'sessions']
const SEMI_STATIC_SOURCES = ['shortcuts', 'local-bin']
const EPHEMERAL_ID = /^(?:live|branch|prs?|window|tab|session):/i

export type TruthTier = 'ephemeral_live' | 'semi_static' | 'durable'

/** One thing in the user's surroundings, as one source reported it. */
export interface WorldFact extends RankedFact {
  valid_until: number
  /** "read", or "said" for what the user's own words taught. */
  confidence: string
  tier?: TruthTier
}

export interface FactDraft {
  id: string
  kind: string
  attrs: Record<string, unknown>
  confidence?: string
}

/** The first draft of each id. */
export function firstOfEachId(drafts: readonly FactDraft[]): FactDraft[] {
  return [...Map.groupBy(drafts, ({ id }) => id).values()].map(([first]) => first!)
}

export function stamp(drafts: readonly FactDraft[], source: string, at: number, ttlMs: number): WorldFact[] {
  return firstOfEachId(drafts.filter(({ id }) => id))
    .slice(0, FACTS_PER_READER_MAX)
    .map(({ id, kind, attrs, confidence = 'read' }) => ({
      id,
      kind,
      attrs: cleanAttrs(attrs),
      source,
      observed_at: at,
      valid_until: at + ttlMs * VALIDITY_MULTIPLE,
      confidence,
    }))
}

export const isEphemeralSource = (source: string): boolean => EPHEMERAL_SOURCES.includes(source)

export function classifyTruthTier(source: string, { id, tier, attrs }: WorldFact): TruthTier {
  const forced = [tier, attrs.tier]
  if (forced.includes('ephemeral_live') || isEphemeralSource(source) || EPHEMERAL_ID.test(id))
    return 'ephemeral_live'
  return forced.includes('semi_static') || SEMI_STATIC_SOURCES.includes(source) ? 'semi_static' : 'durable'
}

export const searchableText = ({ id, kind, attrs }: RankedFact): string =>
  [id, kind, ...Object.values(attrs)].join(' ')

/** The UTC date as YYYY-MM-DD; undefined for an unknown time. */
export const dayOf = (ms: number): string | undefined =>
  ms > 0 ? new Date(ms).toJSON()?.slice(0, 10) : undefined
