/** The least share of their characters that two spellings of one name have in common. */
export const NEAR_SPELL_MIN = 0.6

export const normName = (text: string): string =>
  text
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[^a-z\d]/g, '')

/** The characters of a name without their order. */
export interface LetterBag {
  length: number
  /** One bit for each character that occurs. Some characters share a bit. */
  once: number
  twice: number
  /** The number of third and later occurrences. */
  further: number
}

export function letterBag(name: string): LetterBag {
  const key = normName(name)
  const bag = { length: key.length, once: 0, twice: 0, further: 0 }
  for (const character of key) {
    const bit = 1 << (Number.parseInt(character, 36) % 32)
    if (bag.twice & bit) bag.further++
    bag.twice |= bag.once & bit
    bag.once |= bit
  }
  return bag
}

function bitCount(bits: number): number {
  let count = 0
  for (let rest = bits; rest !== 0; rest &= rest - 1) count++
  return count
}

/** Far cheaper than an edit distance, and true for every pair whose spelling scores `NEAR_SPELL_MIN` or more. */
export function maySoundAlike(a: LetterBag, b: LetterBag): boolean {
  const needed = NEAR_SPELL_MIN * Math.max(a.length, b.length)
  if (Math.min(a.length, b.length) < needed) return false
  return bitCount(a.once & b.once) + bitCount(a.twice & b.twice) + Math.min(a.further, b.further) >= needed
}
