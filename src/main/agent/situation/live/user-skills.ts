import { settledWithin } from '../../../../shared/util/settled-within.ts'

const FRESH_MS = 60_000
const WAIT_MS = 150

interface UserSkillsSource<Skill> {
  userSkills(): Promise<Skill[]>
  /** The listener runs after each change of a skill and of the account. */
  onUserSkillsChange(listener: () => void): void
}

/** Caches the user's skills. A failed fetch keeps the earlier rows. */
export function createUserSkillsCache<Skill>(source: UserSkillsSource<Skill>, now = Date.now) {
  let rows: Skill[] = []
  let fetchedAt = Number.NEGATIVE_INFINITY
  let pending: Promise<void> | undefined

  function refresh(): Promise<void> {
    const own = source
      .userSkills()
      .then(
        (fetched) => {
          // A change during the fetch has begun another one.
          if (pending !== own) return
          rows = fetched
          fetchedAt = now()
        },
        () => {},
      )
      .finally(() => {
        if (pending === own) pending = undefined
      })
    pending = own
    return own
  }

  source.onUserSkillsChange(() => {
    rows = []
    fetchedAt = Number.NEGATIVE_INFINITY
    void refresh()
  })

  /** Waits only briefly for a fetch, and then returns what the cache holds. */
  return async function userSkillsNow(): Promise<Skill[]> {
    if (now() - fetchedAt >= FRESH_MS) await settledWithin(pending ?? refresh(), WAIT_MS, undefined)
    return rows
  }
}
