const SESSION = '(?:session|terminal|tab|agent|claude(?: code)?|codex)'
const WORD = "[\\p{L}\\p{N}_.'’-]+"
const BEFORE = new RegExp(`\\b(?:the|my|our|to|in)\\s+((?:${WORD}\\s+){1,3}?)${SESSION}\\b`, 'iu')
const AFTER = new RegExp(`\\b${SESSION}\\s+(?:of|for|in|on|working on)\\s+((?:${WORD}\\s*){1,3})`, 'iu')
const NOT_NAMES = new Set(
  'the a an my our your this that these those other one another new open front current first last next same right left terminal session tab window agent claude code codex project folder repo repository and to in on of for with it please then'.split(
    ' ',
  ),
)

const isName = (word: string) => !NOT_NAMES.has(word.toLowerCase())

/** A project's name as an ask gives it, without the words and punctuation around it. */
function trimName(raw: string): string {
  const words = raw
    .replace(/[.,;:!?]+/g, ' ')
    .trim()
    .split(/\s+/)
  const [first = '', second = ''] = words
  const kept = second && !isName(second.split(/['’]/)[0]!) ? [first] : words
  const from = kept.findIndex(isName)
  const name = from < 0 ? '' : kept.slice(from, kept.findLastIndex(isName) + 1).join(' ')
  return name.replace(/['’]s$/, '')
}

/** The project whose session an ask means, as in "tell the shop session to go on". Empty when it names none. */
export const projectInAsk = (ask: string): string =>
  [BEFORE, AFTER].map((pattern) => trimName(pattern.exec(ask)?.[1] ?? '')).find(Boolean) ?? ''
