import type { BarRow } from '../../../shared/answers/visuals/figures.ts'

const WHOLE_SUB_CHARS = 10
const LEADING_NUMBER = /^[-−–]?[$€£¥]?\d+(?:,\d{3})*(?:\.\d+)?(?:%|[kmbx]\b)?/i

/** Returns the text printed beside a chart's bar. */
export function barFigure({ value, sub = '' }: Pick<BarRow, 'value' | 'sub'>): string {
  const note = sub.trim()
  if (note && note.length <= WHOLE_SUB_CHARS) return note
  return (
    LEADING_NUMBER.exec(note)?.[0] ?? String(Number.isInteger(value) ? value : Number(value.toPrecision(3)))
  )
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
