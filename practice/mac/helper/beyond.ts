/** What the practice Mac's helper can do and that of a real Mac can't, with what depends on it. */
export const BEYOND = {
  knock: 'reports knocks on the computer; on a real Mac only root can read the sensor',
  filefind: 'searches Spotlight; elsewhere Jarn uses the tool mdfind',
}

/** Nothing of it works unless the start of the practice Mac names it. */
export type BeyondMac = keyof typeof BEYOND

const isKnown = (word: string): word is BeyondMac => Object.hasOwn(BEYOND, word)

/** Reads the names from the text "knock,filefind". */
export function parseBeyond(text = ''): BeyondMac[] {
  const words = text.split(',').filter(Boolean)
  const unknown = words.find((word) => !isKnown(word))
  if (unknown) throw new Error(`The practice Mac has no "${unknown}": ${Object.keys(BEYOND).join(', ')}`)
  return words.filter(isKnown)
}

/** Whether a helper with these extras answers the word. */
export const hasWord = (beyond: readonly BeyondMac[], word: string): boolean =>
  !isKnown(word) || beyond.includes(word)
