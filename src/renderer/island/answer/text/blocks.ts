import { splitSentences } from '../../../../shared/speech/sentences.ts'

export type WideBlock =
  | { kind: 'table'; header: string[]; rows: string[][] }
  | { kind: 'heading' | 'paragraph'; text: string }
  | { kind: 'list'; items: string[] }

const HEADING = /^#{1,4}\s+(\S.*)$/
const LIST_MARKER = /^(?:[-*•]|\d+[.)])\s+/
const SEPARATOR = /^\|?\s*:?-{2,}:?\s*(?:\|\s*:?-{2,}:?\s*)+\|?$/
const SEPARATOR_START = /^\|?\s*:?-{2,}/

const cellsOf = (line: string) =>
  line
    .replace(/^\||\|$/g, '')
    .split('|')
    .map((cell) => cell.trim())

export function wideBlocks(raw: string): WideBlock[] {
  const lines = raw.split(/\r?\n/).map((line) => line.trim())
  const blocks: WideBlock[] = []
  let at = 0

  function takeWhile(belongs: (line: string) => boolean): string[] {
    const start = at
    while (at < lines.length && belongs(lines[at]!)) at++
    return lines.slice(start, at)
  }
  const continuesParagraph = (line: string) =>
    line !== '' &&
    !HEADING.test(line) &&
    !LIST_MARKER.test(line) &&
    !(line.includes('|') && SEPARATOR_START.test(lines[at + 1] ?? ''))

  while (at < lines.length) {
    const line = lines[at]!
    const heading = HEADING.exec(line)?.[1]
    if (line === '') {
      at++
    } else if (line.includes('|') && SEPARATOR.test(lines[at + 1] ?? '')) {
      at += 2
      const rows = takeWhile((row) => row.includes('|')).map(cellsOf)
      blocks.push({ kind: 'table', header: cellsOf(line), rows })
    } else if (heading) {
      at++
      blocks.push({ kind: 'heading', text: heading })
    } else if (LIST_MARKER.test(line)) {
      const items = takeWhile((item) => LIST_MARKER.test(item))
      blocks.push({ kind: 'list', items: items.map((item) => item.replace(LIST_MARKER, '')) })
    } else {
      at++
      blocks.push({ kind: 'paragraph', text: [line, ...takeWhile(continuesParagraph)].join(' ') })
    }
  }
  return blocks
}

export function isWideRealtimeAnswer(text: string): boolean {
  const answer = text.trim()
  return /\n|\|.+\||```/.test(answer) || answer.length > 260 || splitSentences(answer).length > 3
}

/** Groups a text's sentences, `size` at a time. */
export function chunkSentences(text: string, size: number): string[] {
  const sentences = splitSentences(text)
  if (sentences.length === 0) return text.trim() ? [text.trim()] : []
  return Array.from({ length: Math.ceil(sentences.length / size) }, (_, index) =>
    sentences.slice(index * size, (index + 1) * size).join(' '),
  )
}
