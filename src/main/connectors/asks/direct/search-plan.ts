/*
 * Turns a plain "find X about Y" ask into a few search words, without a model. The text is split
 * into a head and a tail, the head has to consist of known filler, noun or service words, and the
 * tail is stripped down to the subject. A doubt at any step gives undefined, so the caller can
 * answer in another way.
 */
import type { SearchRead } from '../../../../shared/connectors/catalog-entry.ts'
import { wordSet } from '../../../../shared/util/words.ts'
import { type NamedEntry, nounWords, plainAsk, serviceWords } from './ask-words.ts'

const MAX_SUBJECT_WORDS = 4

/** "Find my page | about | pricing", "where's the doc | called | Launch plan" */
const SUBJECT_AT =
  /^(.+?)\s(?:about|on the topic of|on|regarding|concerning|for|called|named|titled|entitled|that mentions?|mentioning|that says|with the (?:title|name)|covering|describing|related to)\s(.+)$/
/** "Find the packing list in OneDrive" names the item itself. */
const ITEM_AT =
  /^((?:(?:can|could) you |please |hey jarn )?(?:find|locate|look for|pull up|where's|wheres|where is))\s(?:me\s)?((?:the|my|our)\s.+\s(?:in|on|from)\s.+)$/
/** "What's on my roadmap" wants to know what the page says, and not where it is. */
const ASKS_FOR_CONTENT = /\bwhat(?:'?s| is) on\b/
/**
 * The words that may stand before the subject. A single other word there, such as "delete", makes
 * the ask more than a plain find, unless it is one of the entry's nouns or service words.
 */
const SEARCH_HEAD = wordSet(`
  a an any anything bring can could did do dig does fetch find for get give go got grab have hello hey hi i i'd i'm in is
  jarn just keep kept know like locate look looking made me my need notes open our out please pull put remember saved search see
  show some still tell that that's the there this to track up us want was we what's where where's wheres which with wrote you`)
const SUBJECT_STOP = wordSet(`
  a an and any are at by can does for from have i in is it it's its jarn me my now of on or our please pls right some thank
  thanks that the their there this to up us we where with you your`)

/**
 * The query is the words joined by spaces; the search sends the query and then checks titles
 * against the words.
 */
export interface SearchPlan {
  query: string
  words: string[]
}

/** Returns undefined for an ask that wants anything but one item about a subject. */
export function planDirectSearch(
  { nouns, place = '' }: Pick<SearchRead, 'nouns' | 'place'>,
  entry: NamedEntry,
  ask: string,
): SearchPlan | undefined {
  const text = plainAsk(ask)
    .replace(/[?.!,]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
  const ofNouns = nounWords(nouns)
  const ofService = serviceWords(entry)
  // The lazy head splits at the first separator: "find notes on plans for launch" gives "find
  // notes" and "plans for launch". ITEM_AT is tried only when no such separator is found.
  const [, head = '', tail = ''] = SUBJECT_AT.exec(text) ?? ITEM_AT.exec(text) ?? []
  const headWords: string[] = head.match(/[\p{L}']+/gu) ?? []
  const isPlain = headWords.every((word) => SEARCH_HEAD.has(word) || ofNouns.has(word) || ofService.has(word))
  // "What's on my roadmap" passes the head check, since "what's" is a known word, so only the last
  // test turns it down. An empty place matches any text.
  if (!tail || !isPlain || !text.includes(place) || ASKS_FOR_CONTENT.test(text)) return undefined

  // Only letters, digits and apostrophes stay, so the names can go into the pattern below without
  // escaping.
  const names = [...ofService].map((word) => word.replace(/[^\p{L}\p{N}']/gu, '')).join('|')
  // Cuts the service and all that follows it: with "onedrive" as a name, "the packing list in
  // onedrive" becomes "the packing list".
  const subject = tail.replace(
    new RegExp(`(?:^|\\s)(?:in|on|from)\\s+(?:(?:my|our)\\s+)?(?:${names})(?!\\w).*$`, 'u'),
    '',
  )
  const words = (subject.match(/[\p{L}\p{N}][\p{L}\p{N}'-]*/gu) ?? []).filter(
    (word) => !SUBJECT_STOP.has(word) && !ofService.has(word) && !ofNouns.has(word),
  )
  // One to four words make a plan. No words leave nothing to search for, and five or more are
  // turned down instead of cut.
  return words.length > 0 && words.length <= MAX_SUBJECT_WORDS ? { query: words.join(' '), words } : undefined
}
