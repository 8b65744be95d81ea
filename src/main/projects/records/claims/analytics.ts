/*
 * Merges analytics providers by their lowercased name, so "Plausible" and "plausible" share one
 * entry.
 */
import type { ProjectProvenance } from '../../../../shared/ipc/registry.ts'
import { definedFields } from '../../../../shared/util/present.ts'
import type { AnalyticsEntry } from '../project-record.ts'
import { incomingWins } from './ranking.ts'

/** Adds the providers that are new. A provider that is there changes only with a dashboard that outranks its own. */
export function mergeAnalytics(
  current: readonly AnalyticsEntry[],
  incoming: readonly AnalyticsEntry[] = [],
  claim?: ProjectProvenance,
): AnalyticsEntry[] {
  const entries = new Map(current.map((entry) => [entry.provider.toLowerCase(), entry]))
  for (const sent of incoming) {
    const key = sent.provider.toLowerCase()
    if (!key) continue
    const { dashboardUrl, source = claim?.source, at = claim?.at } = sent
    // Only an entry with a dashboard takes the claim's source and time where it has none of its
    // own.
    const entry = dashboardUrl ? definedFields({ ...sent, source, at }) : sent
    const known = entries.get(key)
    if (!known) entries.set(key, entry)
    else if (dashboardUrl) {
      // A known dashboard without a source is passed on as no claim at all.
      const set = known.dashboardUrl && known.source ? { source: known.source, at: known.at ?? 0 } : undefined
      if (incomingWins(set, { source: source ?? 'static', at: at ?? 0 }))
        entries.set(key, { ...known, ...entry })
    }
  }
  return [...entries.values()]
}
