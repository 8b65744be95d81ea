import { type Letters, WORD } from './letters.ts'

/** Runs of this many letters are compared. Of what was read, each fourth one is stored. */
const RUN = 8
const STRIDE = 4
/** The shortest copy that always has a stored run. */
const MIN_COPY = RUN + STRIDE - 1
const BUCKETS = 1 << 16
const FIRST_SIZE = 1 << 15
/** Beyond these, both texts consist of repetitions, and comparing them would take too long. */
const MAX_COMPARED = 1_000_000
const MAX_COPIES = 10_000

/** Letters of a text that also stand in one that was read. */
export interface Copy {
  /** The letters' positions in the text. */
  from: number
  to: number
  /** The position of the first one among all that was read. */
  at: number
}

function bucketOf(codes: Uint16Array, at: number): number {
  let hash = 0
  for (let next = at; next < at + RUN; next++) hash = Math.imul(hash, 0x01000193) ^ codes[next]!
  return (hash ^ (hash >>> 15)) & (BUCKETS - 1)
}

function grown<Numbers extends Uint8Array | Uint16Array | Int32Array>(
  numbers: Numbers,
  size: number,
): Numbers {
  if (size <= numbers.length) return numbers
  const larger = new (numbers.constructor as new (length: number) => Numbers)(2 ** Math.ceil(Math.log2(size)))
  larger.set(numbers)
  return larger
}

/** Finds which parts of a text were copied from those that were added. */
export function createCopyIndex() {
  let codes = new Uint16Array(FIRST_SIZE)
  let words = new Uint8Array(FIRST_SIZE)
  let length = 0
  /** The last stored run of each bucket, and before each run the earlier one of the same bucket; 0 for none. */
  const last = new Int32Array(BUCKETS)
  let earlier = new Int32Array(FIRST_SIZE / STRIDE)

  function isSame(one: Uint16Array, from: number, at: number): boolean {
    for (let next = 0; next < RUN; next++) if (one[from + next] !== codes[at + next]) return false
    return true
  }

  return {
    /** Returns the position of the text's first letter. */
    add({ codes: added, words: addedWords }: Letters): number {
      // A zero before each text ends the copies of the one before it.
      const start = length + 1
      codes = grown(codes, start + added.length + 1)
      codes.set(added, start)
      words = grown(words, codes.length)
      words.set(addedWords, start)
      length = start + added.length
      earlier = grown(earlier, Math.ceil(codes.length / STRIDE))
      for (let at = Math.ceil(start / STRIDE) * STRIDE; at + RUN <= length; at += STRIDE) {
        // A row of equal signs is stored once.
        if (at - STRIDE >= start && isSame(codes, at - STRIDE, at)) continue
        const bucket = bucketOf(codes, at)
        earlier[at / STRIDE] = last[bucket]!
        last[bucket] = at
      }
      return start
    },

    /** Counts the words that begin between two positions, and those among them that begin with a small letter. */
    wordsIn(from: number, to: number): { words: number; smallWords: number } {
      const begun = words.subarray(from, to).filter((word) => word !== WORD.inside)
      return { words: begun.length, smallWords: begun.filter((word) => word === WORD.beginsSmall).length }
    },

    /** Returns nothing when both texts repeat themselves so often that the copies can't be told. */
    copiesIn({ codes: given }: Letters): Copy[] | undefined {
      const copies: Copy[] = []
      /** The end of the last copy, by the distance between the two texts' positions. */
      const ends = new Map<number, number>()
      let compared = 0
      for (let from = 0; from + RUN <= given.length; from++) {
        for (let at = last[bucketOf(given, from)]!; at > 0; at = earlier[at / STRIDE]!) {
          if (++compared > MAX_COMPARED) return undefined
          if (!isSame(given, from, at) || from < (ends.get(at - from) ?? 0)) continue
          let [start, to] = [from, from + RUN]
          while (start > 0 && given[start - 1] === codes[at - from + start - 1]) start--
          while (to < given.length && given[to] === codes[at - from + to]) to++
          compared += to - start
          ends.set(at - from, to)
          if (to - start >= MIN_COPY) copies.push({ from: start, to, at: at - from + start })
          if (copies.length > MAX_COPIES) return undefined
        }
      }
      return copies
    },
  }
}
