import type { EdgeCallRequest } from '../../../../shared/ipc/backend.ts'
import { asObject } from '../../../../shared/util/json.ts'

const STAGING_GRANT_TTL_MS = 120_000

interface StagingGrant {
  ask: string
  until: number
  /** How many answer calls with this ask arrived while the grant lived. */
  seen: number
  taken: boolean
}

export type StagingGrants = ReturnType<typeof createStagingGrants>

/** Lets an answer dry run send one answer call to the staging function. The call is recognised by its ask. */
export function createStagingGrants() {
  const grants = new Set<StagingGrant>()

  function dropExpired(now: number): void {
    for (const grant of grants) if (grant.until <= now) grants.delete(grant)
  }

  return {
    grantStagingAnswer(ask: string, now = Date.now()) {
      dropExpired(now)
      const grant = { ask, until: now + STAGING_GRANT_TTL_MS, seen: 0, taken: false }
      grants.add(grant)
      return {
        revoke: () => void grants.delete(grant),
        /** After two calls with the same ask, nobody can tell which of them was the dry run's. */
        outcome: () => (grant.seen > 1 ? 'ambiguous' : grant.taken ? 'staged' : 'production'),
      }
    },

    /** Called for every answer call. Returns true when the staging function is to answer it. */
    takeStagingGrant(request: EdgeCallRequest, now = Date.now()): boolean {
      dropExpired(now)
      const ask = asObject(request.body)?.ask
      const matching = [...grants].filter((grant) => grant.ask === ask)
      for (const grant of matching) grant.seen += 1
      const free = matching.find(({ taken }) => !taken)
      if (free) free.taken = true
      return free !== undefined
    },
  }
}
