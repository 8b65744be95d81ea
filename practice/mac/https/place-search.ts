/**
 * Answers place searches from a fixed table. The rows are short tuples, turned once at load into
 * records with the field names of the reply. `searchPlaces` filters those records by the start of
 * their name and keeps the table's order, so it leaves the choice between places of one name to
 * its caller.
 */
const US = ['United States', 'US'] as const

/** Several share a name, so that a region, a time zone or a population must decide between them. */
const PLACES = (
  [
    ['Springfield', 'Missouri', ...US, 37.215, -93.298, 'America/Chicago', 169_176],
    ['Springfield', 'Massachusetts', ...US, 42.101, -72.59, 'America/New_York', 155_929],
    ['Springfield', 'Illinois', ...US, 39.802, -89.644, 'America/Chicago', 114_394],
    ['Portland', 'Oregon', ...US, 45.523, -122.676, 'America/Los_Angeles', 652_503],
    ['Portland', 'Maine', ...US, 43.657, -70.259, 'America/New_York', 68_408],
    ['Paris', 'Île-de-France', 'France', 'FR', 48.853, 2.349, 'Europe/Paris', 2_138_551],
    ['Paris', 'Texas', ...US, 33.661, -95.556, 'America/Chicago', 24_476],
    ['London', 'England', 'United Kingdom', 'GB', 51.509, -0.126, 'Europe/London', 8_961_989],
    ['London', 'Ontario', 'Canada', 'CA', 42.983, -81.233, 'America/Toronto', 422_324],
    ['New York', 'New York', ...US, 40.714, -74.006, 'America/New_York', 8_804_190],
    ['Washington', 'District of Columbia', ...US, 38.895, -77.036, 'America/New_York', 689_545],
    ['San Francisco', 'California', ...US, 37.775, -122.419, 'America/Los_Angeles', 873_965],
    ['Zürich', 'Zurich', 'Switzerland', 'CH', 47.367, 8.55, 'Europe/Zurich', 415_367],
  ] as const
).map(([name, admin1, country, country_code, latitude, longitude, timezone, population]) => ({
  name,
  latitude,
  longitude,
  admin1,
  country,
  country_code,
  timezone,
  population,
}))

/**
 * NFD splits an accented letter into its base and a mark, and the marks are then dropped: "Zürich"
 * and "zurich" both become "zurich".
 */
const folded = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').trim().toLowerCase()

/** Stands in for the public place search, which leaves out `results` when it finds nothing. */
export function searchPlaces(query: URLSearchParams) {
  const wanted = folded(query.get('name') ?? '')
  // Every string starts with the empty one, so without the minimum of two characters a missing
  // name would match the whole table.
  const results = PLACES.filter((place) => wanted.length >= 2 && folded(place.name).startsWith(wanted))
  // A missing, zero or non-numeric count falls back to 10. With a count of 1, "springfield" gives
  // only the Missouri row, the first in the table.
  return results.length > 0 ? { results: results.slice(0, Number(query.get('count')) || 10) } : {}
}
