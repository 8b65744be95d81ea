/*
 * Finds a query in recognised lines by comparing words through `wordKey`, which ignores case and
 * punctuation. A run of words that matches gives one box around them, which is filtered by region
 * and handed to `resultOf`.
 */
import type { Frame } from '../../../../shared/desktop/frame.ts'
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

/** Finds the text as consecutive words within one line. */
export function matchOcrText(lines: readonly OcrLine[], { pid, text, region }: TextQuery): TextTargetResult {
  // `Save as…` becomes the keys `save` and `as`. A text of punctuation alone leaves no keys, and
  // the lines are then skipped.
  const keys = text.split(/\s+/).map(wordKey).filter(Boolean)
  // Keyed by the rounded box, so the same place read twice counts once.
  const places = new Map<string, TextTargetMatch>()
  for (const line of keys.length > 0 ? lines : []) {
    // A line without words stands in as one word.
    const words = (line.words.length > 0 ? line.words : [line]).filter((word) => wordKey(word.text))
    for (let at = 0; at + keys.length <= words.length; at++) {
      const run = words.slice(at, at + keys.length)
      if (!run.every((word, i) => wordKey(word.text) === keys[i])) continue
      const bbox = unionOf(run)
      const matchedText = run.map((word) => word.text).join(' ')
      if (isInRegion(bbox, region))
        places.set(Object.values(bbox).map(Math.round).join(), { bbox, matchedText, pid, provenance: 'ocr' })
    }
  }
  return resultOf([...places.values()])
}
