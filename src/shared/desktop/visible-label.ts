const INVISIBLE =
  /[\u00ad\u180e\u200b\u200e\u200f\u202a-\u202e\u2060-\u2064\u2066-\u2069\ufeff]|(?<=[a-z])[\u200c\u200d](?=[a-z])/gi
/** Full-width and mathematical letters. */
const STYLED = /[\uff21-\uff5a\u{1d400}-\u{1d7ff}]/gu
const [CYRILLIC, LATIN] = ['аеорсухіјѕһԁԛԝАВЕКМНОРСТХУІЈЅ', 'aeopcyxijshdqwABEKMHOPCTXYIJS']
const LOOKALIKE = new RegExp(`[${CYRILLIC}]`, 'g')

const inLatin = (text: string) => text.replace(LOOKALIKE, (letter) => LATIN[CYRILLIC.indexOf(letter)]!)

/**
 * Writes a label with the letters that the user sees. A page can put an invisible sign into "Delete", or a Cyrillic "е",
 * which no pattern would match.
 */
export function visibleLabel(label: string): string {
  const plain = label
    .replace(INVISIBLE, '')
    .replace(STYLED, (letter) => letter.normalize('NFKC'))
    .replace(/\s+/g, ' ')
    .trim()
  // A word of both alphabets is a disguised one, whatever stands beside it.
  const unmixed = plain.replace(/\S+/g, (word) => (/[a-z]/i.test(word) ? inLatin(word) : word))
  const latin = inLatin(unmixed)
  // What still has Cyrillic letters is a word of such a language.
  return /\p{Script=Cyrillic}/u.test(latin) ? unmixed : latin
}
