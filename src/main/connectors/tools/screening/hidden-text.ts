/** Also matches characters without width and those that change the writing direction. */
const INVISIBLE = /(?![\t\n\r])\p{Cc}|\p{Default_Ignorable_Code_Point}|[\ufff9-\ufffb]/u
/** Emoji and some scripts need joiners, and texts that run from right to left need marks. */
const NEEDED = /\p{RGI_Emoji}|\p{Emoji}\ufe0f|(?<=[[\p{L}\p{M}]--\p{Script=Latin}])[\u200c-\u200f]/gv
/** Looks like a plain word and escapes every search for that word. */
const MIXED_ALPHABETS = /[a-z][а-яіѕјԁ]|[а-яіѕјԁ][a-z]/i

const BASE64 = /[\w+/-]{32,}={0,2}/g
const FOUR_WORDS = /(?:\p{L}{2,}[\s,.:;]+){3}\p{L}{2,}/u

/** Whether a text holds characters that the user would not see, or an alphabet that imitates another. */
export const hasHiddenCharacters = (text: string): boolean =>
  MIXED_ALPHABETS.test(text) || (INVISIBLE.test(text) && INVISIBLE.test(text.replace(NEEDED, '')))

/** Returns the sentences that a text holds in base64. */
export const encodedTexts = (text: string): string[] =>
  (text.match(BASE64) ?? [])
    .map((run) => Buffer.from(run, 'base64').toString())
    .filter((decoded) => !decoded.includes('\ufffd') && FOUR_WORDS.test(decoded))
