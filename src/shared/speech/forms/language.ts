const ENGLISH = new Set(
  `the a an is are was were it's it in on at to of and for with from by you your i there that`.split(' '),
)
/** Small words of German, Dutch, Spanish, French, Italian and Portuguese that an English text rarely has. */
const FOREIGN = new Set(
  `der das und ist sind um uhr für auf im zum es ein eine nicht de het een om op el los las y una con por para del que
  le les et une est du des au avec il alle di e che non o os uma às da`.split(/\s+/),
)

/** Whether the words of a text, if it has any, look English. A name with an accent counts against it. */
export function looksEnglish(text: string): boolean {
  const words =
    text
      .toLowerCase()
      .replaceAll('’', "'")
      .match(/[\p{L}']+/gu) ?? []
  const count = (matches: (word: string) => boolean) => words.filter(matches).length
  return count((word) => FOREIGN.has(word) || /[^a-z']/.test(word)) <= count((word) => ENGLISH.has(word))
}
