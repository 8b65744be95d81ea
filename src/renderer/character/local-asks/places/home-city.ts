/*
 * Answers local asks about the user's home city and keeps that city in memory. An ask to get, set
 * or clear it goes through `resolve`, and a spoken turn that names a home goes through
 * `learnHomeFromTurn` into the same `set`. Setting looks the place up, turns it into a label such
 * as "Paris, France" and tries to save it. A label that can't be saved stays in `runOnly`, which
 * `homeCity` reads before memory. A `fallthrough` result carries the reason why no local answer
 * was given.
 */
import { isCurrent, type MemoryItem } from '../../../../shared/memory/item.ts'
import { tracesOf } from '../../../../shared/memory/statements.ts'
import { normText } from '../../../../shared/util/norm-text.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { withoutAccents } from '../../../../shared/util/without-accents.ts'
import type { PageMemory } from '../../../shared/memory/page-memory.ts'
import { type GeocodeContext, type GeoPlace, geocode } from './geocode.ts'
import { AFTER_PLACE, cleanPlace, type HomeAsk, isNotAHome, matchHome } from './home-asks.ts'
import { splitPlace } from './split-place.ts'

const HOME_CITY_CLAIM = 'home-city'
const POPULATION_MIN = 1000
/**
 * Must match the text that `setHomeCity` writes. If the two drift apart, `cityIn` gives null for a
 * saved row and the home seems unset.
 */
const HOME_ROW_RE = /^Your home city is (.+)\.$/
const LIVES_IN_RE = phrase`^(?:(?:i|we|you|the user) lives? in|(?:my|your|the user's) home(?: city| ?town)? is(?: in)?) (.+?)(?: now|,? ${AFTER_PLACE}.*)?[.!]?$`

type HomeMemory = Pick<
  PageMemory,
  'memoryEnabled' | 'readMemory' | 'rememberDurably' | 'forgetDurably' | 'memoryMutationOwnership'
>
type HomeResult = { answer: string; say: string } | { fallthrough: string }

const said = (line: string): HomeResult => ({ answer: line, say: line })

function labelOf({ name, admin1, country, countryCode }: GeoPlace): string {
  // Portland becomes "Portland, Oregon" and Paris "Paris, France". A region that repeats the name
  // is dropped, so Singapore stays "Singapore".
  const region = countryCode === 'US' ? admin1 : country
  return region && region !== name ? `${name}, ${region}` : name
}

/**
 * The last part names the city: "America/Argentina/Buenos_Aires" gives "Buenos Aires". A zone
 * without a slash, such as "UTC", or one under "Etc/" gives "your time zone".
 */
const zoneCity = (timeZone: string) =>
  (/^(?!Etc\/).+\/([^/]+)$/.exec(timeZone)?.[1] ?? 'your time zone').replaceAll('_', ' ')

function cityIn({ kind, claimKey, text }: MemoryItem): string | null {
  if (claimKey === HOME_CITY_CLAIM) return HOME_ROW_RE.exec(text)?.[1] ?? null
  const place = kind === 'fact' ? cleanPlace(LIVES_IN_RE.exec(text)?.[1] ?? '') : null
  return place && !isNotAHome(place) ? place : null
}

/** The saved home that a sentence such as "I live in Paris" would set again. */
export function savedHomeIn(sentence: string, items: readonly MemoryItem[]): MemoryItem | undefined {
  const ask = matchHome(sentence)
  if (ask?.op !== 'set') return undefined
  const { name, qualifier } = splitPlace(ask.place)
  const isSame = (one: string, other: string) =>
    normText(withoutAccents(one)) === normText(withoutAccents(other))
  return items.find((item) => {
    if (item.claimKey !== HOME_CITY_CLAIM || !isCurrent(item)) return false
    // A label without a region uses its city as the region, so "Singapore, Singapore" matches a
    // saved "Singapore". US state codes are full names by now, since `splitPlace` expands them.
    const [city = '', region = city] = (cityIn(item) ?? '').split(', ')
    // A country may be given by its code.
    return isSame(name, city) && (!qualifier || qualifier.length === 2 || isSame(qualifier, region))
  })
}

/** The city for weather and other local answers. */
export function createHomeCity(memory: HomeMemory) {
  /** A home that could not be saved. Held until a reload, an account change or a wipe. */
  let runOnly: { label: string; isOwned(): boolean } | undefined

  /** The items that name the home: the set one first, then facts, newest first. */
  const homeItems = () =>
    memory
      .readMemory()
      .filter((item) => isCurrent(item) && cityIn(item))
      .sort((a, b) => Number(a.kind === 'fact') - Number(b.kind === 'fact') || b.createdAt - a.createdAt)

  function homeCity(): string | null {
    // The held label comes from a save that failed, so memory may still name the older city.
    if (runOnly?.isOwned()) return runOnly.label
    const [item] = homeItems()
    return item ? cityIn(item) : null
  }

  /** Resolves to true once the label is saved, and to false when it is held for this run only. */
  async function setHomeCity(label: string): Promise<boolean> {
    const isOwned = memory.memoryMutationOwnership()
    const [city = ''] = label.split(',')
    // For "Oslo, Norway", a fact that says "Bergen" is superseded and one that says "Oslo" stays.
    // `homeItems` lists only items with a city, hence the `!`.
    const toldElsewhere = homeItems().find(
      (item) => item.kind === 'fact' && !cityIn(item)!.toLowerCase().startsWith(city.toLowerCase()),
    )
    const saved = await memory.rememberDurably({
      kind: 'preference',
      text: `Your home city is ${label}.`,
      source: 'explicit',
      sourceLabel: 'You told Jarn where you live',
      claimKey: HOME_CITY_CLAIM,
      staleAt: null,
      supersedesId: toldElsewhere?.id,
    })
    // A good save must drop the held label, or `homeCity` would go on returning the old one.
    runOnly = saved ? undefined : { label, isOwned }
    return saved !== null
  }

  function tell(timeZone: string): HomeResult {
    const home = homeCity()
    if (home) return said(`Your home city is ${home}.`)
    const head = `You haven't set a home city, so I use ${zoneCity(timeZone)}.`
    return {
      answer: `${head} Just say 'my home is <city>' to set one.`,
      say: `${head} Just say my home is, and then the city.`,
    }
  }

  async function clear(): Promise<HomeResult> {
    if (!homeCity()) return said("You don't have a home city saved.")
    // The held label is in no memory row, so the forgetting below would not reach it.
    runOnly = undefined
    // The items behind the first one go too. Otherwise the next in line, such as an older fact,
    // would become the home.
    const homes = homeItems().flatMap((item) => [item, ...tracesOf(item, memory.readMemory())])
    const ids = new Set(homes.map(({ id }) => id))
    const saved = await Promise.all([...ids].map(memory.forgetDurably))
    // One failed removal is enough for this answer, even if others went through. With only a held
    // label there are no ids, and the clear succeeds.
    if (saved.includes(false)) return said("I couldn't save that, so your home city is still set.")
    return said("Done, I forgot your home city. I'll use your time zone's city until you set a new one.")
  }

  async function set(spoken: string, context: GeocodeContext): Promise<HomeResult> {
    if (isNotAHome(spoken)) return { fallthrough: 'not-a-place' }
    const isOwned = memory.memoryMutationOwnership()
    const found = await geocode(context, spoken)
    // The lookup takes time. If the memory changed hands meanwhile, the city must not be saved
    // into it.
    if (!isOwned()) return { fallthrough: 'memory-changed' }
    if ('fallthrough' in found) return found
    // A bare name with 800 people, or with no known population, falls through. The same place said
    // with its state or country is accepted.
    if (!splitPlace(spoken).qualifier && (found.place.population ?? 0) < POPULATION_MIN)
      return { fallthrough: 'unlikely-place' }
    const label = labelOf(found.place)
    const reason = memory.memoryEnabled() ? "I couldn't save it" : 'Memory is off'
    const say = (await setHomeCity(label))
      ? `Got it, your home city is ${label}. I'll use it for weather and other local answers.`
      : `Got it, I'll use ${label} as your home city for now. ${reason}, so I won't keep it after you quit.`
    return { answer: `${say}\nSay 'forget my home city' to clear it.`, say }
  }

  return {
    homeCity,

    async resolve(ask: HomeAsk, context: GeocodeContext): Promise<HomeResult> {
      if (ask.op === 'get') return tell(context.timeZone)
      return ask.op === 'clear' ? clear() : set(ask.place, context)
    },

    /** Sets the home from a spoken turn. Resolves to a line for the live voice line's context, or to null. */
    async learnHomeFromTurn(text: string, fetchJson: GeocodeContext['fetchJson']): Promise<string | null> {
      const ask = matchHome(text)
      if (ask?.op !== 'set') return null
      const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
      const result = await set(ask.place, { fetchJson, timeZone }).catch(() => null)
      if (!result || 'fallthrough' in result) return null
      const state = runOnly ? 'It is kept only until Jarn quits' : 'It is SAVED'
      return `The user's home city is ${homeCity()}. ${state}; weather and local answers now use it. Never say Chicago or another guessed city for them.`
    },
  }
}
