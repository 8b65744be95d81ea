import { QUOTE_MARK } from '../../../../shared/speech/markdown.ts'
import { splitSentences } from '../../../../shared/speech/sentences.ts'

export interface ListItem {
  text: string
  /** 0 for an item of the outermost list. */
  depth: number
  /** As written. */
  number?: number
}

export type WideBlock =
  | { kind: 'table'; header: string[]; rows: string[][] }
  | { kind: 'heading' | 'paragraph'; text: string }
  /** LaTeX with its delimiters. */
  | { kind: 'math'; text: string }
  | { kind: 'list'; items: ListItem[] }
  | { kind: 'quote'; blocks: WideBlock[] }

const HEADING = /^#{1,6}\s+(\S.*)$/
const LIST_ITEM = /^(?:[-*•]|(\d+)[.)])\s+(?:\[([ x])\]\s+)?/i
/** A longer run of underscores is a blank to fill in. */
const RULE = /^(?:([-*])(?: ?\1){2,}|___)$/
/** With a colon or a bar before it one hyphen is enough, as in "|:-:|" and "|-|". */
const RULER = /(?::?-{2,}:?|:-:?|-:)/.source
const SEPARATOR = new RegExp(
  String.raw`^(?:\|?\s*${RULER}\s*(?:\|\s*${RULER}\s*)+\|?|\|(?:\s*:?-+:?\s*\|)+)$`,
)
const SEPARATOR_START = new RegExp(String.raw`^(?:\|\s*:?-|${RULER})`)
const MATH_OPENING = /^(?:\$\$|\\\[)/
const MATH_BLOCK = /^(?:\$\$(?:(?!\$\$)[\s\S])+\$\$|\\\[(?:(?!\\\])[\s\S])+\\\])$/

/** Stands for a "|" that belongs to a cell. */
const CELL_BAR = '\uE002'

const cellsOf = (line: string) =>
  line
    .replace(/`[^`]*`|\\\|/g, (span) => span.replaceAll('\\|', '|').replaceAll('|', CELL_BAR))
    .replace(/^\||\|$/g, '')
    .split('|')
    .map((cell) => cell.trim().replaceAll(CELL_BAR, '|'))

const indentOf = (line: string) => line.length - line.trimStart().length

/** Reads the lines of one list. An indented line without a marker continues its item. */
function listItems(lines: string[]): ListItem[] {
  const items: ListItem[] = []
  const indents: number[] = []
  for (const line of lines.filter((each) => each.trim())) {
    const written = line.trim()
    const [marker, number, box] = LIST_ITEM.exec(written) ?? []
    if (marker === undefined) {
      items.at(-1)!.text += `\n${written}`
      continue
    }
    while (indents.length > 0 && indents.at(-1)! > indentOf(line) - 2) indents.pop()
    indents.push(indentOf(line))
    const tick = box && (box === ' ' ? '☐ ' : '☑ ')
    items.push({
      text: `${tick ?? ''}${written.slice(marker.length)}`,
      depth: indents.length - 1,
      ...(number && { number: Number(number) }),
    })
  }
  return items
}

/** The numbers to show at the items of one list. A list whose numbers are all 1 is to be counted. */
export function shownNumbers(items: readonly ListItem[]): (number | undefined)[] {
  const isCounted = items.every(({ number = 1 }) => number === 1)
  let count = 0
  return items.map(({ number }) => {
    if (number !== undefined) count++
    return number !== undefined && isCounted ? count : number
  })
}

/** One line with a clear mark makes a quote of the marked lines around it. */
function quotedLines(lines: readonly string[]): boolean[] {
  const isQuoted = lines.map((line) => QUOTE_MARK.test(line))
  const spread = (at: number, from: number) => {
    isQuoted[at] ||= isQuoted[from]! && lines[at]!.startsWith('>')
  }
  for (let at = 1; at < lines.length; at++) spread(at, at - 1)
  for (let at = lines.length - 2; at >= 0; at--) spread(at, at + 1)
  return isQuoted
}

export function wideBlocks(raw: string): WideBlock[] {
  const written = raw.split(/\r?\n/).map((line) => line.replaceAll('\t', '    ').trimEnd())
  const lines = written.map((line) => line.trim())
  const isQuoted = quotedLines(lines)
  const blocks: WideBlock[] = []
  let at = 0

  function takeWhile(belongs: (line: string) => boolean): string[] {
    const start = at
    while (at < lines.length && belongs(lines[at]!)) at++
    return lines.slice(start, at)
  }
  /** Takes a list over blank lines, as long as another of its lines follows them. */
  function takeList(): string[] {
    const start = at
    let end = at
    for (let next = at; next < lines.length; next++) {
      const isIndented = indentOf(written[next]!) >= 2 && !SEPARATOR_START.test(lines[next + 1] ?? '')
      if (LIST_ITEM.test(lines[next]!) || (lines[next] && isIndented)) end = next + 1
      else if (lines[next]) break
    }
    at = end
    return written.slice(start, end)
  }
  /** Returns the formula that begins at this line; undefined when its end is missing or text follows it. */
  function takeMath(): string | undefined {
    const last = lines.findIndex(
      (line, index) => index >= at && /(?:\$\$|\\\])$/.test(line.slice(index === at ? 2 : 0)),
    )
    const text = lines.slice(at, last + 1).join('\n')
    if (!MATH_BLOCK.test(text)) return undefined
    at = last + 1
    return text
  }
  const continuesParagraph = (line: string) =>
    line !== '' &&
    !HEADING.test(line) &&
    !LIST_ITEM.test(line) &&
    !RULE.test(line) &&
    !isQuoted[at] &&
    !MATH_OPENING.test(line) &&
    !(line.includes('|') && SEPARATOR_START.test(lines[at + 1] ?? ''))

  while (at < lines.length) {
    const line = lines[at]!
    const heading = HEADING.exec(line)?.[1]
    const math = MATH_OPENING.test(line) ? takeMath() : undefined
    if (math) {
      blocks.push({ kind: 'math', text: math })
    } else if (line === '' || RULE.test(line)) {
      at++
    } else if (line.includes('|') && SEPARATOR.test(lines[at + 1] ?? '')) {
      at += 2
      const rows = takeWhile((row) => row.includes('|')).map(cellsOf)
      blocks.push({ kind: 'table', header: cellsOf(line), rows })
    } else if (heading) {
      at++
      blocks.push({ kind: 'heading', text: heading })
    } else if (isQuoted[at]) {
      const quoted = takeWhile((each) => each.startsWith('>')).map((each) => each.replace(/^>\s?/, ''))
      blocks.push({ kind: 'quote', blocks: wideBlocks(quoted.join('\n')) })
    } else if (LIST_ITEM.test(line)) {
      blocks.push({ kind: 'list', items: listItems(takeList()) })
    } else {
      at++
      blocks.push({ kind: 'paragraph', text: [line, ...takeWhile(continuesParagraph)].join('\n') })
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
