/*
 * Decides whether an ask wants a general look at a service, and prepares what the steps of such a
 * look need. The wording is checked first; then, for each step, the arguments are built from the
 * items picked so far, and an item is picked from the reply to lead the next step. The ids of the
 * picks finally fill the link.
 */
import { secureAddress } from '../../../../shared/answers/addresses.ts'
import type { OverviewRead } from '../../../../shared/connectors/catalog-entry.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { wordSet } from '../../../../shared/util/words.ts'
import { COUNTING, PARTIAL_STOP } from '../answers/partial-answer.ts'
import { titleWords } from '../answers/spoken-item.ts'
import { askWords, type NamedEntry, nounWords, plainAsk, serviceWords } from './ask-words.ts'
import { hasRequired, propertiesOf, rowCount, takesString } from './schema-args.ts'

/**
 * One word outside this list, the recipe's nouns and the service's name makes the ask not plain.
 * `pickFor` also uses the list, to ignore these words when it looks for a name.
 */
const OVERVIEW_WORDS = wordSet(`
  a all an and any at brief bring can check contents could current currently data do does everything for from get give glance go
  going good have hello hey hi how how's i i'd i'm in inside into is it jarn just kept like list look looks me my now of okay on
  open our out over overview please pull quick quickly rundown run s see short show snapshot some stored stuff sum summarise
  summarize summary take tell that that's the there there's things this through to up us walk want we what what's whats with
  would you`)
/**
 * Tested on the ask without the service's words: "what's in my tracker" is matched as "what's in
 * my".
 */
const OVERVIEW_CUE =
  /\b(?:overview|summary|summari[sz]e|rundown|snapshot|glance|contents)\b|\bwhat(?:'?s| is| do (?:i|we) have|(?: data)? is there)\b.*\b(?:in|on|inside|there|have|stored)\b|\bwhat do (?:i|we) have\b|\bshow (?:me |us )?(?:everything|what|all|the data|my data|my|our)\b|\blook (?:at|in|into|inside|through)\b/
/**
 * Written as `letters` leaves them, so "page_size" and "pageSize" both meet "pagesize".
 */
const SIZE_ARGS = wordSet('limit pagesize perpage maxresults maxrecords maxitems count first top size take')
/** No character that could change where a link leads. */
const SAFE_ID = /^[\w-]{1,128}$/

const letters = (name: string) => name.toLowerCase().replace(/[^a-z]/g, '')

/** An item that an earlier step of an overview chose. */
export interface Pick {
  /**
   * Argument names and the slots of the link are matched against this noun.
   */
  noun: string
  id: string
  name: string
}

/** Whether the ask wants to see what the service holds. */
export function planDirectOverview({ steps }: OverviewRead, entry: NamedEntry, ask: string): boolean {
  const text = plainAsk(ask)
  const words = askWords(text)
  const ofService = serviceWords(entry)
  const ofNouns = nounWords([...steps.map(({ noun }) => noun), 'row'])
  const isPlain = words.every((word) => OVERVIEW_WORDS.has(word) || ofNouns.has(word) || ofService.has(word))
  // Fewer words left than before means that the ask named the service, which is required.
  const others = words.filter((word) => !ofService.has(word))
  return (
    !COUNTING.test(text) && isPlain && others.length < words.length && OVERVIEW_CUE.test(others.join(' '))
  )
}

/** Returns undefined when the tool can't be asked about the last pick. */
export function overviewArgs(schema: unknown, picks: readonly Pick[], rows?: number): JsonObject | undefined {
  const args: JsonObject = {}
  // A tool with no argument for the latest pick would list something wider than that item, so such
  // a call is refused below.
  let usesLast = false
  for (const [key, property] of Object.entries(propertiesOf(schema) ?? {})) {
    const name = letters(key)
    for (const pick of picks) {
      const noun = letters(pick.noun)
      // For the noun "project" this accepts `project`, `projectId` and `project_id_or_name`;
      // `project_name` takes the name instead.
      const isId = [noun, `${noun}id`, `${noun}idorname`].includes(name)
      const value = isId ? pick.id : name === `${noun}name` ? pick.name : ''
      // An empty id or name is skipped, as is a value that the property doesn't accept, so neither
      // can count as using the pick.
      if (!value || !takesString(property, value)) continue
      args[key] = value
      if (pick === picks.at(-1)) usesLast = true
    }
    const size = SIZE_ARGS.has(name) ? rowCount(property, rows) : undefined
    if (size !== undefined) args[key] = size
  }
  // The first step has no picks and needs just its required arguments.
  return (picks.length === 0 || usesLast) && hasRequired(schema, args) ? args : undefined
}

const nameOf = ({ name, title }: JsonObject) => textOr(name, textOr(title, ''))

/** The first item that the ask names, or else the first one. */
export function pickFor(items: readonly JsonObject[], ask: string): JsonObject | undefined {
  // The plain words go through `titleWords` too, so that both sides are compared in the same form.
  const stop = new Set([...OVERVIEW_WORDS].flatMap(titleWords))
  const asked = new Set(titleWords(ask).filter((word) => !stop.has(word) && !PARTIAL_STOP.has(word)))
  // One shared word is enough for a match. An empty list gives undefined.
  return items.find((item) => titleWords(nameOf(item)).some((word) => asked.has(word))) ?? items[0]
}

/** Fills the ids into a link. Returns "" without a safe one. */
export function overviewLink(template: string | undefined, ids: Readonly<Record<string, string>>): string {
  if (!template) return ''
  // A replacer can't stop the replacement, so a bad id is remembered here and the whole link is
  // dropped afterwards.
  let isSafe = true
  const link = template.replace(/\{([a-z]+)\}/g, (_whole, key: string) => {
    // The own-property check keeps a slot such as "constructor" from picking up an inherited
    // value. An unknown slot becomes empty and fails the id check.
    const id = Object.hasOwn(ids, key) ? ids[key]! : ''
    if (!SAFE_ID.test(id)) isSafe = false
    return id
  })
  return isSafe ? secureAddress(link) : ''
}
