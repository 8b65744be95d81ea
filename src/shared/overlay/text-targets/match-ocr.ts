/*
 * Searches recognised lines for a query text and reports where it stands. Each line is tried from
 * each of its words in turn, and a run of words whose normalised keys join to exactly the query's
 * key becomes one box. Boxes outside the query's region are dropped, and `resultOf` derives the
 * status from those that remain.
 */
import type { Frame } from '../../desktop/frame.ts'
import {
  isInRegion,
  resultOf,
  type TextQuery,
  type TextTargetMatch,
  type TextTargetResult,
} from './result.ts'

export interface OcrWord extends Frame {
  text: string
}

export interface OcrLine extends OcrWord {
  words: OcrWord[]
}

/** OCR often attaches or drops punctuation. */
const wordKey = (word: string) =>
  word
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '')

function unionOf(words: readonly Frame[]): Frame {
  const [x, y] = [Math.min(...words.map((word) => word.x)), Math.min(...words.map((word) => word.y))]
  const right = Math.max(...words.map((word) => word.x + word.w))
  return { x, y, w: right - x, h: Math.max(...words.map((word) => word.y + word.h)) - y }
}

/** The words from `at` on that together have the key, wherever OCR divides them: it often splits Japanese into letters. */
function runWithKey(words: readonly OcrWord[], at: number, key: string): OcrWord[] | null {
  let [end, rest] = [at, key]
  while (rest && end < words.length) {
    const next = wordKey(words[end]!.text)
    // The word must fit wholly into what is left of the key, so "Saved" does not match a search
    // for "save".
    if (!rest.startsWith(next)) return null
    rest = rest.slice(next.length)
    end++
  }
  return rest ? null : words.slice(at, end)
}

/** Finds the text within one line. */
export function matchOcrText(lines: readonly OcrLine[], { pid, text, region }: TextQuery): TextTargetResult {
  const key = wordKey(text)
  // Keyed by the rounded box, so that the same place found twice does not make the result
  // ambiguous.
  const places = new Map<string, TextTargetMatch>()
  for (const line of key ? lines : []) {
    // Words with an empty key, such as a lone "-", must go: they would fit at any point and widen
    // the box.
    const words = (line.words.length > 0 ? line.words : [line]).filter((word) => wordKey(word.text))
    for (const at of words.keys()) {
      const run = runWithKey(words, at, key)
      if (!run) continue
      const bbox = unionOf(run)
      const matchedText = run.map((word) => word.text).join(' ')
      if (isInRegion(bbox, region))
        places.set(Object.values(bbox).map(Math.round).join(), { bbox, matchedText, pid, provenance: 'ocr' })
    }
  }
  return resultOf([...places.values()])
}
