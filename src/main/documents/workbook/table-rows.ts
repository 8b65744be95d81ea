const PIPE_ROW = /^\s*\|.*\|\s*$/
/** How the text of a PDF begins each page, and that of a workbook each sheet. */
const PART_LINE = /^\[(?:page \d+ of \d+|sheet .+)\]$/
const ALIGNMENT_CELL = /^:?-+:?$/
const COMPARED_LINES = 20

type Separator = ',' | ';' | '\t'

function pipeRows(lines: string[]): string[][] {
  const cellsOf = (line: string) =>
    line
      .trim()
      .slice(1, -1)
      .split(/(?<!\\)\|/)
  return lines
    .map((line) => cellsOf(line).map((cell) => cell.trim().replaceAll('\\|', '|')))
    .filter((row) => !row.every((cell) => ALIGNMENT_CELL.test(cell)))
}

function separatedRows(text: string, separator: string): string[][] {
  const rows: string[][] = [[]]
  let cell = ''
  let isQuoted = false
  for (let at = 0; at < text.length; at++) {
    const char = text[at]!
    if (isQuoted) {
      if (char !== '"') cell += char
      else if (text[at + 1] === '"') cell += text[++at]
      else isQuoted = false
    } else if (char === '"' && !cell.trim()) {
      cell = ''
      isQuoted = true
    } else if (char === separator || char === '\n') {
      rows.at(-1)!.push(cell.trim())
      cell = ''
      if (char === '\n') rows.push([])
    } else cell += char
  }
  rows.at(-1)!.push(cell.trim())
  return rows.filter((row) => row.some(Boolean))
}

/** What is outside of quotes decides. A text may hold the other signs, too. */
const countOf = (line: string, sign: string): number => line.replace(/"[^"]*"/g, '').split(sign).length - 1

/** German and French programs write semicolons, because their decimals take the comma. */
function separatorOf(lines: readonly string[]): Separator {
  const [first = ''] = lines
  if (first.includes('\t')) return '\t'
  const semicolons = countOf(first, ';')
  const isEven = () => lines.slice(0, COMPARED_LINES).every((line) => countOf(line, ';') === semicolons)
  return semicolons > 0 && (countOf(first, ',') === 0 || isEven()) ? ';' : ','
}

/** Whether the text has the cells of a PDF's or a workbook's tables, as "2 May | Rent | 850.00". Titles may stand above them. */
function isDocumentText(lines: readonly string[]): boolean {
  const row = lines.find((line) => /[,;\t]| \| /.test(line)) ?? ''
  return PART_LINE.test(lines[0] ?? '') || (row.includes(' | ') && !/[,;\t]/.test(row))
}

/** Reads CSV, tab-separated text, a Markdown table, or the text of a PDF or a workbook. */
export function readTable(text: string): { rows: string[][]; separator: Separator | '|' } {
  const all = text.replace(/^\ufeff/, '').split(/\r\n?|\n/)
  // Only blank lines are trimmed: a leading tab is an empty first cell.
  const hasText = (line: string) => line.trim() !== ''
  const lines = all.slice(all.findIndex(hasText), all.findLastIndex(hasText) + 1)
  if (lines.length >= 2 && lines.every((line) => PIPE_ROW.test(line)))
    return { rows: pipeRows(lines), separator: '|' }
  if (isDocumentText(lines)) {
    const rows = lines.filter((line) => hasText(line) && !PART_LINE.test(line))
    return { rows: rows.map((line) => line.split('|').map((cell) => cell.trim())), separator: '|' }
  }
  const separator = separatorOf(lines)
  return { rows: separatedRows(lines.join('\n'), separator), separator }
}
