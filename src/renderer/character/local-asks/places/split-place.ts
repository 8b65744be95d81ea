/*
 * Splits a place as the user said it into a name and an optional state or country. A nickname for
 * the whole phrase wins, then a comma, then a US state at the end, so "la, ca" becomes Los Angeles
 * in California.
 */
import { wordsOf } from '../../../../shared/speech/word-count.ts'
import { US_STATES } from '../../../../shared/util/us-states.ts'

export interface PlaceQuery {
  name: string
  /** The state or country that narrows the name. */
  qualifier: string | null
}

const PLACE_ALIASES = new Map(
  Object.entries({
    nyc: 'New York',
    'new york city': 'New York',
    sf: 'San Francisco',
    'san fran': 'San Francisco',
    la: 'Los Angeles',
    'l.a': 'Los Angeles',
    philly: 'Philadelphia',
    vegas: 'Las Vegas',
    dc: 'Washington',
    'd.c': 'Washington',
    'washington dc': 'Washington',
    'washington d.c': 'Washington',
    'washington, d.c': 'Washington',
  }),
)
/** The search knows countries by name and by ISO code, and these are neither. */
const COUNTRY_ALIASES = new Map([
  ['UK', 'GB'],
  ['USA', 'US'],
])
const STATE_NAMES = new Set([...US_STATES.values()].map((name) => name.toLowerCase()))

function splitAtRegion(phrase: string): [name: string, region?: string] {
  const comma = phrase.indexOf(',')
  if (comma >= 0) return [phrase.slice(0, comma), phrase.slice(comma + 1).trim()]
  const words = wordsOf(phrase)
  // Two words are tried first, or "Charleston West Virginia" would become "Charleston West" in
  // Virginia.
  for (const count of [2, 1]) {
    const region = words.slice(-count).join(' ')
    // State codes count only in capitals, so the "or" of "Portland or" is no state. A region needs
    // a word before it.
    if (words.length > count && (STATE_NAMES.has(region.toLowerCase()) || US_STATES.has(region)))
      return [words.slice(0, -count).join(' '), region]
  }
  return [phrase]
}

export function splitPlace(said: string): PlaceQuery {
  const phrase = said.trim().replace(/\.$/, '')
  const alias = PLACE_ALIASES.get(phrase.toLowerCase())
  if (alias) return { name: alias, qualifier: alias === 'Washington' ? 'District of Columbia' : null }
  const [name, region = ''] = splitAtRegion(phrase)
  const code = region.toUpperCase()
  // States go before countries: "CA" is California.
  return {
    name: PLACE_ALIASES.get(name.trim().toLowerCase()) ?? name.trim(),
    qualifier: US_STATES.get(code) ?? COUNTRY_ALIASES.get(code) ?? (region || null),
  }
}
