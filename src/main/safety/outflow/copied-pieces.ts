import { setNewest } from '../../../shared/util/set-newest.ts'
import { type Letters, manyLettersOf } from './letters.ts'
import { isPrivate, type Source, type SourcedCopy, type Sources, type Traced } from './sources.ts'

const MANY_WORDS = 8
/** Eight shorter words are a phrase that anybody writes, such as "let me know if you have any questions". */
const MIN_LETTERS_OF_WORDS = 36
/** A copy of this length comes from that text. A shorter one may be a common phrase. */
const SAME_TEXT = 30
/** In a task that sends for hours, common phrases would add up to a text. */
const PIECES_KEPT = 500
/** A piece that is this near to the next one continues it. */
const GAP = 12
const LINES_OF_SEARCH = 2
/** An id or a code is a single word, and often part of an honest address. */
const WORDS_OF_DETAIL = 3

/** Part of a text that was copied from a private one. */
interface Piece {
  text: string
  words: number
  smallWords: number
  /** Its place among all that was read. */
  at: number
  end: number
}

/** Where a text goes. */
interface Target {
  isSearch: boolean
  /** Whether what was read there may go to the target. */
  isOpen(source: Source): boolean
}

/** The copies from one line that a program printed, which may be searched for. A terminal wraps a long line. */
function printedLine(copies: readonly SourcedCopy[]): SourcedCopy[] {
  const printed = copies.filter(({ source }) => source.kind === 'printed')
  const lineOf = ({ source }: SourcedCopy, letter: number) =>
    source.breaks.filter((count) => count <= letter - source.start).length
  const [longest] = printed.toSorted((one, other) => other.to - other.from - (one.to - one.from))
  if (!longest) return []
  const line = lineOf(longest, longest.at)
  return printed.filter(
    (copy) =>
      copy.source === longest.source &&
      lineOf(copy, copy.at) >= line &&
      lineOf(copy, copy.at + copy.to - copy.from - 1) < line + LINES_OF_SEARCH,
  )
}

const lengthOf = ({ at, end }: Piece) => end - at
const sum = (numbers: number[]) => numbers.reduce((total, each) => total + each, 0)

/** Whether neighbouring pieces say much. A name that a chat repeats counts once, and so does what two pieces share. */
function isLong(pieces: readonly Piece[]): boolean {
  const distinct: Piece[] = []
  for (const piece of pieces.toSorted((one, other) => lengthOf(other) - lengthOf(one)))
    if (!distinct.some(({ text }) => text.includes(piece.text))) distinct.push(piece)
  let covered = 0
  let end = 0
  for (const piece of distinct.toSorted((one, other) => one.at - other.at)) {
    covered += Math.max(0, piece.end - Math.max(end, piece.at))
    end = Math.max(end, piece.end)
  }
  const words = sum(distinct.map((piece) => piece.words))
  // A street address consists of names and numbers.
  const isProse = sum(distinct.map((piece) => piece.smallWords)) * 2 >= words
  return (
    covered >= manyLettersOf(distinct[0]!.text) ||
    (isProse && words >= MANY_WORDS && covered >= MIN_LETTERS_OF_WORDS)
  )
}

function neighbours(pieces: readonly Piece[]): Piece[][] {
  const groups: Piece[][] = []
  let end = Number.NEGATIVE_INFINITY
  for (const piece of pieces.toSorted((one, other) => one.at - other.at)) {
    if (piece.at <= end + GAP) groups.at(-1)!.push(piece)
    else groups.push([piece])
    end = Math.max(end, piece.end)
  }
  return groups
}

/** Tells private copies from names and figures. Remembers what has left, because pieces add up. */
export function createCopiedPieces({ wordsIn }: Pick<Sources, 'wordsIn'>) {
  const sent = new Map<string, Piece>()

  function pieceOf({ offsets, text }: Letters, from: number, to: number, at: number): Piece {
    const copied = text.slice(offsets[from]!, offsets[to - 1]! + 1).toLowerCase()
    const end = at + to - from
    return { text: copied, ...wordsIn(at, end), at, end }
  }

  /** Returns the private pieces of a text, without what also stands in texts that may go to the target. */
  function privatePieces({ letters, copies }: Traced, { isOpen, isSearch }: Target): Piece[] {
    const open = new Set(copies.filter(({ source }) => isOpen(source)))
    if (isSearch) for (const copy of printedLine(copies)) open.add(copy)
    const isFree = new Uint8Array(letters.codes.length)
    /** The end of the longest open copy that begins at or before each letter. */
    const openUntil = new Uint32Array(letters.codes.length)
    for (const { from, to } of open) {
      if (to - from >= SAME_TEXT) isFree.fill(1, from, to)
      openUntil[from] = Math.max(openUntil[from]!, to)
    }
    for (let at = 1; at < openUntil.length; at++) openUntil[at] = Math.max(openUntil[at]!, openUntil[at - 1]!)

    const pieces: Piece[] = []
    for (const copy of copies) {
      const { from, to, at, source } = copy
      if (!isPrivate(source) || open.has(copy) || openUntil[from]! >= to) continue
      for (let start = from; start < to; start++) {
        if (isFree[start]) continue
        const freeAgain = isFree.subarray(start, to).indexOf(1)
        const end = freeAgain < 0 ? to : start + freeAgain
        pieces.push(pieceOf(letters, start, end, at + start - from))
        start = end
      }
    }
    return pieces
  }

  return {
    /** Whether a text has a street address, a phone number or an account number. */
    hasDetails: (traced: Traced, target: Target): boolean =>
      privatePieces(traced, target).some(({ text, words }) => words >= WORDS_OF_DETAIL && /\d/.test(text)),

    isPrivateCopy(traced: Traced, target: Target): boolean {
      const pieces = privatePieces(traced, target)
      if (pieces.length === 0) return false
      const isHeld = neighbours([...sent.values(), ...pieces]).some(
        (group) => group.some((piece) => pieces.includes(piece)) && isLong(group),
      )
      if (!isHeld) for (const piece of pieces) setNewest(sent, `${piece.at}-${piece.end}`, piece, PIECES_KEPT)
      return isHeld
    },
  }
}
