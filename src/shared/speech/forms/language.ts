const ENGLISH = new Set(
  `the an are was were it's it in on at to of and for with from by you your i there that is`.split(' '),
)
/** Small words of German, Dutch, Spanish, French, Italian and Portuguese that an English text rarely has. */
const FOREIGN = new Set(
  `der das und ist sind um Uhr für auf im zum es ein eine nicht de het een om op el los las y una con por para del que
  le les et une est du des au avec il alle di e che non o os uma às da`.split(/\s+/),
)

/**
 * Whether the words of a text, if it has any, look English. A capitalised word counts as a name, as in "Los Angeles"
 * and "with José", except that the first word of a text may be any word.
 */
export function looksEnglish(text: string): boolean {
  const words = text.replaceAll('’', "'").match(/[\p{L}']+/gu) ?? []
  const isForeign = (word: string, at: number) =>
    FOREIGN.has(word) || (/[^a-z']/i.test(word) && (at === 0 || !/^\p{Lu}/u.test(word)))
  const english = words.filter((word) => ENGLISH.has(word.toLowerCase())).length
  return words.filter(isForeign).length <= english
}
