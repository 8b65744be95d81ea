import { settledWithin } from '../../../../shared/util/settled-within.ts'

const FRESH_MS = 60_000
const WAIT_MS = 150

/** Caches the user's skills. A failed fetch keeps the earlier rows. */
export function createUserSkillsCache<Skill>(fetchSkills: () => Promise<Skill[]>, now = Date.now) {
  let rows: Skill[] = []
  let fetchedAt = Number.NEGATIVE_INFINITY
  let pending: Promise<void> | undefined

  async function refresh(): Promise<void> {
    const fetched = await fetchSkills().catch(() => undefined)
    if (!fetched) return
    rows = fetched
    fetchedAt = now()
  }

  /** Waits only briefly for a fetch, and then returns what the cache holds. */
  return async function userSkillsNow(): Promise<Skill[]> {
    if (now() - fetchedAt >= FRESH_MS) {
      pending ??= refresh().finally(() => {
        pending = undefined
      })
      await settledWithin(pending, WAIT_MS, undefined)
    }
    return rows
  }
}
