import type { BarRow } from '../../../shared/answers/visuals/figures.ts'

const WHOLE_SUB_CHARS = 10
const NUMBER = String.raw`[$€£¥]?(?:\d{1,3}(?:[ \u00a0\u202f’]\d{3})+(?!\d)|\d+(?:[.,:/]\d+)*)`
/** With the words and figures without which the number would say something else, as in "2 h 30 min" or "5 million". */
const LEADING_NUMBER = new RegExp(
  [
    `^[-−–]?${NUMBER}(?:[%kmb]?(?: ?[-–] ?| (?:to|of|in|out of) )${NUMBER})?`,
    String.raw`(?: ?%| percent\b|(?:[kmbx]|[bmt]n)\b| (?:thousand|bn|mio|mrd|[mbt]r?illi(?:on|ard)\p{L}*)`,
    String.raw`| ?(?:d|hr?s?|m|min|ft|st|lb|kg) \d+ ?(?:hr?s?|m|min|s|sec|in|lb|oz|g)\b| ?h ?\d\d\b)?`,
  ].join(''),
  'iu',
)
const VALUE_FORMAT = new Intl.NumberFormat('en-US', {
  useGrouping: 'min2',
  maximumFractionDigits: 2,
  maximumSignificantDigits: 3,
  roundingPriority: 'morePrecision',
})

/** Returns the text printed beside a chart's bar. */
export function barFigure({ value, sub = '' }: Pick<BarRow, 'value' | 'sub'>): string {
  const note = sub.trim()
  if (note && note.length <= WHOLE_SUB_CHARS) return note
  return LEADING_NUMBER.exec(note)?.[0] ?? VALUE_FORMAT.format(value)
}

/** Shortens a label, at a word's end where that keeps more than half of it. */
export function wholeWords(text: string, limit: number): string {
  const label = text.trim()
  if (label.length <= limit) return label
  const kept = label.slice(0, limit)
  const lastSpace = kept.lastIndexOf(' ')
  return `${(lastSpace > limit / 2 ? kept.slice(0, lastSpace) : kept).replace(/[\s,;:.-]+$/, '')}…`
}

/** Joins the parts of a meta line that are present. */
export const joined = (...parts: (string | false | undefined)[]): string => parts.filter(Boolean).join(' · ')
