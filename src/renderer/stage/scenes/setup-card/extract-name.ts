const WORD = "[\\p{L}][\\p{L}'’-]*"
const PHRASE = new RegExp(
  `\\b(?:call me|my name is|my name['’]s|name['’]s|i['’]m|i am|it['’]s|this is)\\s+(${WORD}(?:\\s+${WORD})?)`,
  'iu',
)
const FIRST_NAME = /^\p{L}[\p{L}'’-]{0,30}$/u
const NO_NAMES = new Set('um uh hi hey hello yes no okay ok jarn the a just'.split(' '))

/** Finds the first name in what the user said. Returns an empty text when there is none. */
export function extractName(said: string): string {
  const text = said.trim().replace(/[.!?,]+$/, '')
  const phrase = PHRASE.exec(text)?.[1]
  const words = (phrase ?? text).split(/\s+/)
  const [first = ''] = words
  if (!phrase && words.length > 2) return ''
  if (!FIRST_NAME.test(first) || NO_NAMES.has(first.toLowerCase())) return ''
  return first.charAt(0).toUpperCase() + first.slice(1).toLowerCase()
}
