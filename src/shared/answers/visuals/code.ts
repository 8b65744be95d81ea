/*
 * Reads code and diff visuals as a model wrote them and returns views to draw, or null when
 * nothing usable is left. Both readers take their fields through fieldsOf, so a visual of another
 * kind ends as null too.
 */
import { cutCharsSafe, trimmedText } from '../../util/cut-text.ts'
import { asObject, textOr } from '../../util/json.ts'
import { listOf } from '../../util/present.ts'
import { splitProse } from '../prose.ts'
import { middleTruncate } from '../results/middle-truncate.ts'
import { fieldsOf } from './fields.ts'

export interface CodeView {
  language: string
  code: string
}

export interface DiffLine {
  kind: 'added' | 'removed' | 'context'
  text: string
  oldLine?: number
  newLine?: number
  /** The line is a hunk's header. */
  hunk?: true
}

export interface DiffView {
  filename: string
  additions: number
  deletions: number
  lines: DiffLine[]
}

const DIFF_LINES_MAX = 100

/** Models also write "added", "remove" or the diff's own signs. */
function lineKind(type: unknown): DiffLine['kind'] {
  if (/^(?:add|ins|\+)/i.test(`${type}`)) return 'added'
  return /^(?:del|rem|-)/i.test(`${type}`) ? 'removed' : 'context'
}

export function codeOf(visual: unknown): CodeView | null {
  const fields = fieldsOf(visual, 'code')
  // Only the end is trimmed, since blanks at the start may be indentation.
  const written = textOr(fields.code, '').trimEnd()
  const [only, ...others] = splitProse(written)
  // The inner code is taken only when the whole text is one code block; code mixed with prose
  // stays as written.
  const code = only?.kind === 'code' && others.length === 0 ? only.code : written
  return code ? { language: trimmedText(fields.language, 32).toLowerCase() || 'text', code } : null
}

export function diffOf(visual: unknown): DiffView | null {
  const fields = fieldsOf(visual, 'diff')
  // A bare text carries its sign in front: "-old" becomes type "-" with text "old", while "same"
  // gives type "s", which lineKind reads as context.
  const lines = listOf(fields.lines)
    .map((line) =>
      typeof line === 'string' ? { type: line[0], text: line.replace(/^[-+ ]/, '') } : (asObject(line) ?? {}),
    )
    .filter(({ text }) => typeof text === 'string')
    .map(({ type, text }) => ({ kind: lineKind(type), text: cutCharsSafe(textOr(text, ''), 200) }))
    .slice(0, DIFF_LINES_MAX)
  if (lines.length === 0) return null
  // The counts cover the lines that are kept, not those beyond the maximum.
  return {
    filename: middleTruncate(trimmedText(fields.filename), 48) || 'change',
    additions: lines.filter(({ kind }) => kind === 'added').length,
    deletions: lines.filter(({ kind }) => kind === 'removed').length,
    lines,
  }
}
