const NOT_A_LETTER = /[^\p{L}\p{N}]/u
const INSIDE_WORD = /['’\p{M}]/u
const LINE_BREAK = 10

const EAST_ASIAN = /[\u3040-\u30ff\u3400-\u9fff]/

/** 60 characters have some 50 letters and digits. A Chinese or Japanese character says as much as three letters. */
export const manyLettersOf = (text: string): number => (EAST_ASIAN.test(text) ? 17 : 50)

/** Whether a word begins with a letter, and whether that is a small one. */
export const WORD = { inside: 0, begins: 1, beginsSmall: 2 } as const

/** The letters and digits of a text, which stay the same when its case, spacing and punctuation change. */
export interface Letters {
  codes: Uint16Array
  /** One of `WORD` for each letter. */
  words: Uint8Array
  /** The position of each letter in `text`. */
  offsets: Uint32Array
  /** The text with its accents apart from their letters. */
  text: string
  /** How many letters stand before each line break. */
  breaks: number[]
}

export function lettersOf(given: string): Letters {
  const text = given.normalize('NFKD')
  const small = text.toLowerCase()
  const codes = new Uint16Array(small.length)
  const words = new Uint8Array(small.length)
  const offsets = new Uint32Array(small.length)
  const breaks: number[] = []
  let count = 0
  let isInside = false
  for (let at = 0; at < small.length; at++) {
    const code = small.charCodeAt(at)
    if (code === LINE_BREAK) breaks.push(count)
    const isLetter =
      code < 128 ? (code >= 97 && code <= 122) || (code >= 48 && code <= 57) : !NOT_A_LETTER.test(small[at]!)
    if (!isLetter) {
      isInside &&= INSIDE_WORD.test(small[at]!)
      continue
    }
    if (!isInside) words[count] = code > 57 && code === text.charCodeAt(at) ? WORD.beginsSmall : WORD.begins
    isInside = true
    codes[count] = code
    offsets[count++] = at
  }
  return {
    codes: codes.subarray(0, count),
    words: words.subarray(0, count),
    offsets: offsets.subarray(0, count),
    text,
    breaks,
  }
}
