import type { CoarseLocation } from '../../../../shared/backend/protocol/lookups.ts'
import { asObject, textOr } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import type { CallAsUser } from '../../../backend/call-as-user.ts'

export const COARSE_LOCATION_TTL_MS = 3_600_000
/** Short, because the first request often fails while the network is still connecting after a start or a wake. */
export const COARSE_LOCATION_RETRY_MS = 60_000
/** Long, because asks wait for the location only briefly, whatever the request takes. */
const COARSE_LOCATION_TIMEOUT_MS = 15_000
const FIELD_MAX = 64
const PLACEHOLDER = /^(?:unknown|null|undefined|n\/a|none|-)$/i

const cleanGeoField = (raw: unknown): string => oneLine(textOr(raw, ''), FIELD_MAX).replace(PLACEHOLDER, '')

function sanitizeCoarseLocation(raw: unknown): CoarseLocation | null {
  const given = asObject(raw) ?? {}
  // Address databases write "XX" for an unknown country and "T1" for the Tor network.
  const country = cleanGeoField(given.country).replace(/^(?:xx|t1)$/i, '')
  const location = presentFields({
    city: cleanGeoField(given.city),
    region: cleanGeoField(given.region),
    country: country.length === 2 ? country.toUpperCase() : country,
  })
  return Object.keys(location).length > 0 ? location : null
}

/** Keeps the city that the backend reports for the signed-in user. The system is never asked for a position. */
export function createCoarseLocation(callAsUser: CallAsUser, now = Date.now) {
  let cached: CoarseLocation | null = null
  let nextRefreshAt = 0
  let refreshing: Promise<CoarseLocation | null> | undefined

  async function refresh(): Promise<CoarseLocation | null> {
    const request = { mode: 'geo', surface: 'desktop' }
    const reply = await callAsUser('desktop-answer', request, { timeoutMs: COARSE_LOCATION_TIMEOUT_MS })
    if (reply.error === 'signed-out' || reply.error === 'not-configured') return cached
    const location = reply.ok ? sanitizeCoarseLocation(reply.body?.location) : null
    nextRefreshAt = now() + (location?.city ? COARSE_LOCATION_TTL_MS : COARSE_LOCATION_RETRY_MS)
    cached = location ?? cached
    return cached
  }

  return {
    getCachedCoarseLocation: () => cached,

    /** Never rejects. */
    async refreshCoarseLocationInBackground(): Promise<CoarseLocation | null> {
      if (now() < nextRefreshAt) return cached
      refreshing ??= refresh().finally(() => {
        refreshing = undefined
      })
      return refreshing
    },
  }
}
