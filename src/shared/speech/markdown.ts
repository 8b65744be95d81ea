/** A fenced code block with both of its fences. */
export const FENCED_BLOCK_RE = /```[\s\S]*?```/g
/** A row of a table. Read aloud in a row, its cells make no sense. */
export const TABLE_ROW_RE = /^[ \t]*\|.*\|[ \t]*$/gm
/** A line that only divides: below the header of a table, or between two parts of a text. */
const DIVIDER_RE = /^[ \t|:]*-[ \t|:-]*(?:\n|$)/gm
/** Groups: the "!" of an image, the text, the target. */
export const MARKDOWN_LINK_RE = /(!?)\[([^[\]\n]*)\]\(((?:[^()\n]|\([^()\n]*\))*)\)/g

const FENCE_OPENING = String.raw`\`\`\`(?:[\w+-]*[ \t]*\n)?`
const FENCED_BODY_RE = new RegExp(String.raw`${FENCE_OPENING}([\s\S]*?)\`\`\`\n?`, 'g')
const LONE_FENCE_RE = /```[\w+-]*[ \t]*\n?/g

/** A star before a comma or point is a footnote's sign or a wildcard, as in "5 €*, 6 €*" and "src/*.ts". */
const STAR_EMPHASIS_RE =
  /(?<![\w*/])(\*{1,3})(?![,;:)]|\.(?:\s|$))([^\s*](?:[^*\n]*[^\s*])?)\1(?![\w*]|\.\w)/g
const UNDERSCORE_EMPHASIS_RE = /(?<!\w)(_{1,3})([^\s_](?:[^_\n]*[^\s_])?)\1(?!\w)/g
const UNPAIRED_RUN_RE = /(?<![\w*])[*_]{2,}|(?<![*_])[*_]{2,}(?![\w*])/g

/** Removes backticks and emphasis marks. A mark that is part of the text stays, as in "2*3" or "user_id". */
export function stripEmphasis(text: string): string {
  return text
    .replaceAll('`', '')
    .replace(STAR_EMPHASIS_RE, '$2')
    .replace(UNDERSCORE_EMPHASIS_RE, '$2')
    .replace(UNPAIRED_RUN_RE, '')
}

/** Removes the marks of a short label. Its underscores stay, because they can belong to a name such as __init__. */
export const stripLabelMarks = (label: string): string =>
  label.replaceAll('`', '').replace(MARKDOWN_LINK_RE, '$2').replace(STAR_EMPHASIS_RE, '$2')

/** The mark of a quoted line. In "> 50% agree" and ">= 5" it compares, unless a line beside it is quoted. */
export const QUOTE_MARK = /^[ \t]*>(?! ?(?:=|[$€£¥]?\d(?!\d*[.)] )))/

export function stripHeadingAndQuoteMarks(text: string): string {
  return text
    .replace(/^ {0,3}#{1,6}[ \t]+/gm, '')
    .replace(/^[ \t]*>.*(?:\n[ \t]*>.*)*/gm, (lines) =>
      lines.split('\n').some((line) => QUOTE_MARK.test(line)) ? lines.replace(/^[ \t]*> ?/gm, '') : lines,
    )
}

const LIST_MARK_RE = /^[ \t]*(?:[-*+•]|(\d{1,2})[.)])[ \t]+/gm

/** A number is a list's mark only after another item or before a second one: "24. Dezember" is a date. */
function stripListMarks(text: string): string {
  const [first, ...others] = [...text.matchAll(LIST_MARK_RE)].map(([, number]) => number)
  const isList = first === undefined || (first === '1' && others.length > 0)
  return text.replace(LIST_MARK_RE, (mark, number) => (number === undefined || isList ? '' : mark))
}

/** Writes each row of a table as a line of its cells, separated by commas, and drops the lines that only divide. */
export const tablesToLines = (text: string): string =>
  text.replace(DIVIDER_RE, '').replace(TABLE_ROW_RE, (row) =>
    row
      .split('|')
      .map((cell) => cell.trim())
      .filter(Boolean)
      .join(', '),
  )

/** Removes the fences of code blocks and keeps the code. */
export const stripFences = (text: string): string =>
  text.replace(/\r\n?/g, '\n').replace(FENCED_BODY_RE, '$1').replace(LONE_FENCE_RE, '')

export function stripMarkdown(text: string | null | undefined): string {
  const unfenced = stripFences(text ?? '')
  const unmarked = stripListMarks(stripHeadingAndQuoteMarks(unfenced)).replace(MARKDOWN_LINK_RE, '$2')
  return stripEmphasis(unmarked).replace(/~{2,}/g, '')
}
