/*
 * Finds places and travel times by running one script with two commands, "search" and
 * "travelTime". Each operation trims its texts and refuses missing ones before the script starts,
 * then shapes what comes back for the reader.
 */
import { numberOr, oneOf, textOr } from '../../../shared/util/json.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { Refusal } from '../../program/commands/command.ts'
import type { Op } from './op.ts'
import type { RunScript } from './run-script.ts'
import { MAPS_SCRIPT } from './scripts/maps.ts'

const MAX_PLACES = 10

/**
 * The results of the script are cast to this without a check, so it has to change together with
 * what the script returns.
 */
interface Place {
  name: string
  address: string
}

/** Apple's name of a place without one is its address. */
const shown = ({ name, address }: Place) => (address.startsWith(name) ? address : `${name}, ${address}`)

export const createMapOps = (runScript: RunScript): Record<string, Op> => ({
  async maps_search({ query, near, limit }) {
    const [words, place] = [textOr(query, '').trim(), textOr(near, '').trim()]
    if (!words) throw new Refusal('bad_input', { detail: 'it needs words to look for' })
    // The area becomes part of the searched words: "coffee" with "Oslo" is looked up as "coffee
    // near Oslo".
    const request = { words: place ? `${words} near ${place}` : words, max: numberOr(limit, MAX_PLACES) }
    const places = (await runScript(MAPS_SCRIPT, 'search', request)) as Place[]
    return { places: places.map(presentFields) }
  },
  async maps_travel_time({ from, to, by }) {
    const places = { from: textOr(from, '').trim(), to: textOr(to, '').trim() }
    if (!places.from || !places.to) throw new Refusal('bad_input', { detail: 'it needs both places' })
    // Falls back to the car, and the result names the kind used, so the caller can see which one
    // the time is for.
    const kind = oneOf(['car', 'walking', 'transit'] as const, by) ?? 'car'
    const way = (await runScript(MAPS_SCRIPT, 'travelTime', { ...places, by: kind })) as {
      from: Place
      to: Place
      seconds: number
      metres: number
    }
    // Times are rounded to whole minutes but never to 0: 754 seconds give 13, and 20 seconds give
    // 1. Distances are rounded to a tenth of a kilometre: 12340 metres become 123 hundreds, then
    // 12.3.
    return {
      from: shown(way.from),
      to: shown(way.to),
      by: kind,
      minutes: Math.max(1, Math.round(way.seconds / 60)),
      ...presentFields({ km: way.metres > 0 && Math.round(way.metres / 100) / 10 }),
    }
  },
})
