/*
 * Finds the one place that a phrase means. geocode splits the phrase into a name and an optional
 * region, searches by the name alone, turns the reply into places and lets pickPlace choose. The
 * region is used only in that choice. A failed search, an unknown name and an unclear one are
 * returned as fallthrough reasons, not thrown.
 */
import { GEOCODING_HOST } from '../../../../shared/asks/geocoding-host.ts'
import { asObject, numberOr, textOr } from '../../../../shared/util/json.ts'
import { normText } from '../../../../shared/util/norm-text.ts'
import { type PlaceQuery, splitPlace } from './split-place.ts'

export interface GeoPlace {
  name: string
  /** The first-level region, such as a state. */
  admin1?: string
  country?: string
  countryCode?: string
  latitude: number
  longitude: number
  timezone?: string
  population?: number
}

type PlacePick = { place: GeoPlace } | { ambiguous: true } | { none: true }
export type GeocodeResult = { place: GeoPlace } | { fallthrough: string }

export interface GeocodeContext {
  fetchJson(request: {
    url: string
    ttlMs: number
    timeoutMs: number
  }): Promise<{ ok: true; json: unknown } | { ok: false; reason: string }>
  /** The user's IANA time zone. */
  timeZone: string
}

const GEOCODE_TTL_MS = 7 * 24 * 60 * 60_000
const GEOCODE_TIMEOUT_MS = 2500
/** Among places of one name, one that is this many times as populous as the next is the one that is meant. */
const DOMINANT_FACTOR = 3

/**
 * The reply is untyped, so each field is checked. A row without a name or a numeric coordinate is
 * dropped, while other missing fields stay undefined.
 */
function toPlaces(reply: unknown): GeoPlace[] {
  const results = asObject(reply)?.results
  if (!Array.isArray(results)) return []
  return results.flatMap((result) => {
    const row = asObject(result) ?? {}
    const name = textOr(row.name, '')
    const latitude = numberOr(row.latitude, null)
    const longitude = numberOr(row.longitude, null)
    if (!name || latitude === null || longitude === null) return []
    return {
      name,
      admin1: textOr(row.admin1, undefined),
      country: textOr(row.country, undefined),
      countryCode: textOr(row.country_code, undefined),
      latitude,
      longitude,
      timezone: textOr(row.timezone, undefined),
      population: numberOr(row.population, undefined),
    }
  })
}

/**
 * NFD separates accents from their letters and the replacement removes them, so "Zürich" and
 * "Zurich" compare equal.
 */
const folded = (text = '') => normText(text.normalize('NFD').replace(/\p{M}/gu, ''))
const populationOf = (place?: GeoPlace) => place?.population ?? 0

function pickPlace(
  places: readonly GeoPlace[],
  { name, qualifier }: PlaceQuery,
  timeZone: string,
): PlacePick {
  const named = places.filter((place) => folded(place.name) === folded(name))
  const isInRegion = ({ admin1, country, countryCode }: GeoPlace) =>
    !qualifier || [admin1, country, countryCode].some((region) => folded(region) === folded(qualifier))
  // Places with exactly the asked name come first. If there are none, all results stay in play,
  // since the search may know the place under another name.
  const pool = (named.length > 0 ? named : places).filter(isInRegion)
  const [largest, next] = pool.toSorted((one, other) => populationOf(other) - populationOf(one))
  if (!largest) return { none: true }
  // A region settles the matter: the largest place within it is taken without the checks below.
  if (!next || qualifier) return { place: largest }
  // This comes before the comparison of sizes, so a single namesake in the user's own time zone
  // wins even over a far larger one elsewhere.
  const local = pool.filter((place) => place.timezone === timeZone)
  if (local.length === 1) return { place: local[0]! }
  // With 900,000 against 800 people the limit is 2,400 and the larger wins; with 200,000 against
  // 100,000 it is 300,000 and the name is ambiguous. The floor of 1 keeps two places of unknown
  // size ambiguous, as 0 is less than 3.
  const dominates = populationOf(largest) >= DOMINANT_FACTOR * Math.max(1, populationOf(next))
  return dominates ? { place: largest } : { ambiguous: true }
}

/** Turns a phrase such as "Springfield, IL" into one place, or gives the reason why there is none. */
export async function geocode(context: GeocodeContext, phrase: string): Promise<GeocodeResult> {
  const query = splitPlace(phrase)
  const reply = await context.fetchJson({
    url: `https://${GEOCODING_HOST}/v1/search?name=${encodeURIComponent(query.name)}&count=10&language=en&format=json`,
    ttlMs: GEOCODE_TTL_MS,
    timeoutMs: GEOCODE_TIMEOUT_MS,
  })
  if (!reply.ok) return { fallthrough: `geocode-${reply.reason}` }
  const pick = pickPlace(toPlaces(reply.json), query, context.timeZone)
  if ('place' in pick) return pick
  return { fallthrough: 'ambiguous' in pick ? 'ambiguous-place' : 'unknown-place' }
}
