/**
 * Rewrites spelled-out counts from two to ninety-nine as digits where a plural follows. The text
 * is first split into protected and open pieces; the word lists then feed both the pattern that
 * finds a count in an open piece and the map that gives its value.
 */
const ONE_TO_NINE = 'one two three four five six seven eight nine'.split(' ')
const ONES = ONE_TO_NINE.slice(1)
const TEENS = 'ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen'.split(' ')
const TENS = 'twenty thirty forty fifty sixty seventy eighty ninety'.split(' ')

const VALUES = new Map([
  ...[...ONE_TO_NINE, ...TEENS].map((word, at) => [word, at + 1] as const),
  ...TENS.map((word, at) => [word, (at + 2) * 10] as const),
])

const eitherCase = (words: string[]) =>
  words.map((word) => `[${word.charAt(0).toUpperCase()}${word.charAt(0)}]${word.slice(1)}`).join('|')

const NUMBER_WORD = `(?:${eitherCase(TENS)})(?:[- ](?:${ONE_TO_NINE.join('|')}))?|${eitherCase([...TEENS, ...ONES])}`
/**
 * Allows up to two lowercase words before the plural, as in "five big red apples", but neither may
 * be "of".
 */
const BETWEEN = String.raw`(?:(?!of\b)[a-z-]+\s+){0,2}`
const NOT_PLURAL =
  'is|was|has|this|thus|us|yes|its|his|hers|ours|yours|less|unless|across|always|perhaps|plus|minus'
/**
 * The last letter before the final s must not be an s itself, which keeps out words such as
 * "glass".
 */
const PLURAL = String.raw`(?!(?:${NOT_PLURAL})\b)(?:[a-z][a-z'’]*[a-rt-z]s|[A-Z]{2,}s)`
const COUNT_RE = new RegExp(
  String.raw`(?<!-|\b(?:hundred|thousand|million|score)(?: and)? )\b(?:${NUMBER_WORD})(?=\s+${BETWEEN}${PLURAL}\b)`,
  'g',
)

/** Code, quotes, and the lines of a poem or a letter. */
const AS_WRITTEN_RE = /(```[\s\S]*?(?:```|$)|`[^`\n]*`|"[^"\n]*"|“[^”\n]*”|^>.*|(?:^\p{L}.*\n)+^\p{L}.*)/gmu

/**
 * "twenty-one" splits into 20 and 1, which add up to 21.
 */
const numberValueOf = (words: string) =>
  words
    .toLowerCase()
    .split(/[- ]/)
    .reduce((sum, word) => sum + (VALUES.get(word) ?? 0), 0)

/** "three new files" becomes "3 new files"; "one file" and "three of the pages" stay as they are. */
export const digitsForCounts = (text: string): string =>
  text
    .split(AS_WRITTEN_RE)
    .map((piece, at) =>
      at % 2 === 1 ? piece : piece.replace(COUNT_RE, (words) => String(numberValueOf(words))),
    )
    .join('')
