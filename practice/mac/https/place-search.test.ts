/*
 * Runs `geocode` against the practice place search without a network, by handing the query of each
 * requested URL straight to `searchPlaces`. An expectation names either the region of the chosen
 * place or the reason that none was chosen.
 */
import { expect, test } from 'vitest'
import { geocode } from '../../../src/renderer/character/local-asks/places/geocode.ts'
import { searchPlaces } from './place-search.ts'

async function placeOf(phrase: string, timeZone = 'Asia/Tokyo') {
  async function fetchJson(request: { url: string }) {
    return { ok: true as const, json: searchPlaces(new URL(request.url).searchParams) }
  }
  const result = await geocode({ fetchJson, timeZone }, phrase)
  return 'place' in result ? result.place.admin1 : result.fallthrough
}

test('the region, the time zone or a much larger population decides between places of one name', async () => {
  expect(await placeOf('Springfield, IL')).toBe('Illinois')
  expect(await placeOf('London, UK', 'America/Toronto')).toBe('England')
  expect(await placeOf('Portland', 'America/New_York')).toBe('Maine')
  // Tokyo matches neither Portland, so population decides: 652,503 against 68,408.
  expect(await placeOf('Portland')).toBe('Oregon')
  expect(await placeOf('zurich')).toBe('Zurich')
  // Two Springfields share this time zone, and 169,176 against 114,394 is too close to decide.
  expect(await placeOf('Springfield', 'America/Chicago')).toBe('ambiguous-place')
  expect(await placeOf('Paris, Ohio')).toBe('unknown-place')
  expect(await placeOf('Atlantis')).toBe('unknown-place')
})
