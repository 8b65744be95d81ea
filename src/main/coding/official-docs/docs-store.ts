/*
 * Serves setup steps by builder and renews them from the builders' pages. `get` answers from
 * memory, with the seed's own steps until a page has yielded accepted ones. `refreshDue` reads the
 * pages that are due and writes the results to the file, from which the next start fills `fetched`
 * again.
 */
import type { OfficialDocEntry, OfficialSeed } from '../../../shared/coding/official-docs.ts'
import { asObject, numberOr } from '../../../shared/util/json.ts'
import { StoredList } from '../../storage/stored-list.ts'
import { pickOfficialSteps } from './official-steps.ts'

const REFRESH_INTERVAL_MS = 7 * 24 * 60 * 60_000
const FAILURE_RETRY_MS = 60 * 60_000

interface OfficialDocsDeps {
  path: string
  seeds: readonly OfficialSeed[]
  /** The text of a page. Rejects when it can't be read. */
  fetchPage(url: string): Promise<string>
  now?(): number
}

/** Keeps the setup steps of app builders as their official pages list them. */
export function openOfficialDocs({ path, seeds, fetchPage, now = Date.now }: OfficialDocsDeps) {
  const file = new StoredList(path, 'official setup steps')
  const fetched = new Map<string, { at: number; steps: string[] }>()
  // Failures are kept in memory only, so a restart allows a new try at once.
  const failedAt = new Map<string, number>()
  for (const row of seeds.length > 0 ? file.read().map(asObject) : []) {
    const steps = Array.isArray(row?.steps) ? row.steps.filter((step) => typeof step === 'string') : []
    if (typeof row?.builderId === 'string') fetched.set(row.builderId, { at: numberOr(row.at, 0), steps })
  }

  // A builder that was never read counts as read at time 0 and is due. After a failure at 10:00 it
  // is due again from 11:00.
  const isDue = ({ builderId }: OfficialSeed): boolean =>
    now() - (fetched.get(builderId)?.at ?? 0) >= REFRESH_INTERVAL_MS &&
    now() - (failedAt.get(builderId) ?? Number.NEGATIVE_INFINITY) >= FAILURE_RETRY_MS

  return {
    get(id: string): OfficialDocEntry | null {
      const seed = seeds.find(({ builderId }) => builderId === id)
      if (!seed) return null
      const { anchors: _anchors, ...entry } = seed
      const latest = fetched.get(id)
      return latest && latest.steps.length > 0
        ? { ...entry, steps: latest.steps, fetchedAt: latest.at }
        : entry
    },

    async refreshDue(): Promise<void> {
      const due = seeds.filter(isDue)
      for (const seed of due) {
        const { builderId } = seed
        try {
          // A page without acceptable steps still gets a new time, so it waits a week and not an
          // hour.
          const steps = pickOfficialSteps(await fetchPage(seed.url), seed)
          // A page that was rewritten leaves the last accepted steps in force.
          fetched.set(builderId, { at: now(), steps: steps ?? fetched.get(builderId)?.steps ?? [] })
        } catch {
          // `fetched` stays as it was, and the loop goes on with the next builder.
          failedAt.set(builderId, now())
        }
      }
      if (due.length > 0) file.write([...fetched].map(([builderId, row]) => ({ builderId, ...row })))
    },
  }
}
