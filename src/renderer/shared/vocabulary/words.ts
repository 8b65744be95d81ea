/** Function words and everyday verbs, which are never a name. */
const COMMON = new Set(
  `a about after again all also am an and any are as ask at back be because been before but by call can close could
  did do does don't down each email find for from get give go good had has have he hello her here hey hi him his how
  i i'd i'll i'm i've if in into is it it's its just launch let let's like look make may me message more my need new
  next no not now of off ok okay on one open or our out over play please put read remember run said say search see
  send set she should show so some something start stop take tell text than thank thanks that that's the their them
  then there these they this those to today tomorrow tonight too turn up us use want was we well were what what's when
  where which who why will with would write yeah yes yesterday you your`.split(/\s+/),
)

/** These are no name on their own, but a longer name may contain one: Apple Pay, Black Friday. */
const ASK_WORDS = new Set(
  `add book buy check create delete draft move order pay rename reply schedule watch
  monday tuesday wednesday thursday friday saturday sunday`.split(/\s+/),
)

export const isCommonWord = (word: string): boolean => COMMON.has(word.toLowerCase().replace('’', "'"))
export const isAskWord = (word: string): boolean => isCommonWord(word) || ASK_WORDS.has(word.toLowerCase())

/** Lower case without accents. */
export const fold = (text: string): string => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()

/** Equal for texts that differ only in case, accents, spaces and punctuation. */
export const normKey = (text: string): string => fold(text).replace(/[^\p{L}\p{N}]/gu, '')

/** The words of a text, without the punctuation around them. */
export const tokensOf = (text: string): string[] => text.match(/[\p{L}\p{N}](?:\S*[\p{L}\p{N}])?/gu) ?? []

/** Splits a word into leading punctuation, its core, a possessive and trailing punctuation. */
export function splitWord(word: string) {
  const [, lead = '', core, possessive = '', trail = ''] =
    /^([^\p{L}\p{N}]*)([\p{L}\p{N}](?:.*?[\p{L}\p{N}])??)(['’][sS])?([^\p{L}\p{N}]*)$/u.exec(word) ?? []
  return core ? { lead, core, possessive, trail } : null
}

export const sentenceCase = (text: string): string => text.replace(/\p{L}/u, (first) => first.toUpperCase())

/** Keeps the first of the items whose names are equal in lower case. */
export function firstOfEach<T>(items: readonly T[], nameOf: (item: T) => string = String): T[] {
  const byName = new Map<string, T>()
  for (const item of items) {
    const name = nameOf(item).toLowerCase()
    if (!byName.has(name)) byName.set(name, item)
  }
  return [...byName.values()]
}
