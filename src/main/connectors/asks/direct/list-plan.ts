import type { ListRead } from '../../../../shared/connectors/catalog-entry.ts'
import { wordSet } from '../../../../shared/util/words.ts'
import { askWords, type NamedEntry, nounWords, plainAsk, serviceWords } from './ask-words.ts'

/**
 * What people say around the noun when they want a list or a count. A word that narrows the list ("closed", "today",
 * "by", "about", "not") must not be here, or the answer would be about another list.
 */
const PLAIN_WORDS = wordSet(`
  a account actually again all also altogether am an any anything app are around as asap assigned at available be been being
  bring can check could count counts current currently dashboard do does exactly exist existing fetch find for from get give
  go good got grab has have hello hey hi how how's hows i i'd i'll i'm i've id ill im in inside is it it's its ive jarn just
  kindly know left let let's lets like list listed listing look lot many may me mine moment much my need now number of off ok
  okay on open our ours out outstanding over overall own owned plate please plz pull quick quickly read really recap remain
  remaining remind right run say see should show sitting so some still tell thank thanks that that's thats the their them
  there there's theres these they they're this those through to total totals tracker unfinished unpaid unresolved up us view
  wanna want we we'd we've were what what're what's whats which will within workspace would yet you`)

const ASSIGNED_TO_ME =
  /\bassigned to me\b|\b(?:i'?m|i am|am i|i'?ve been|have i been) assigned\b|\bmine\b|\bon (?:me|my plate)\b|^(?:any|what|which|how many|are there|got|is there)\b.* for me\b/
/** What may follow "my" when it speaks of the items, and not of the service ("in my Tracker"). */
const OF_MY_ITEMS = wordSet(
  'open unresolved outstanding unfinished unpaid remaining current total own list count number existing',
)
const HAVE =
  /\b(?:do i|i) (?:(?:still|currently|now) )?have\b|\bi(?:'?ve| have) (?:still )?got\b|\b(?:have i|i) got\b/
export const OPEN_ASK = /\b(?:open|unresolved|outstanding|unfinished|unpaid|remain|remaining|left|still)\b/i
/** The ask wants a page opened, or the items that the user created. */
const NOT_A_LIST =
  /^(?:please |jarn |hey jarn |can you |could you )*open (?:up )?(?:a|an|the|my|our|this|that|it|them)\b|\bfrom me\b/

export interface ListPlan {
  /** The user's own items. */
  mine: boolean
  /** "How many do I have": the user's own, where the service can tell them apart, and else all of them. */
  has: boolean
  /** Only what is open. */
  open: boolean
}

/** Returns undefined for an ask that wants anything but a plain list or count. */
export function planDirectList(
  { nouns }: Pick<ListRead, 'nouns'>,
  entry: NamedEntry,
  ask: string,
): ListPlan | undefined {
  const text = plainAsk(ask).trim()
  const words = askWords(text)
  const ofNouns = nounWords(nouns)
  const ofService = serviceWords(entry)
  const isPlain = words.every((word) => PLAIN_WORDS.has(word) || ofNouns.has(word) || ofService.has(word))
  if (!isPlain || !words.some((word) => ofNouns.has(word)) || NOT_A_LIST.test(text)) return undefined

  const ofMyItems = words.some((word, at) => {
    const next = words.slice(at + 1).find((each) => ofNouns.has(each) || !ofService.has(each)) ?? ''
    return word === 'my' && (ofNouns.has(next) || OF_MY_ITEMS.has(next))
  })
  const isAssigned = ofMyItems || ASSIGNED_TO_ME.test(text)
  if (!isAssigned && (words.includes('assigned') || words.includes('owned'))) return undefined
  return { mine: isAssigned, has: HAVE.test(text), open: OPEN_ASK.test(text) }
}
