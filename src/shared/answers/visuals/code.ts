import { cutCharsSafe, trimmedText } from '../../util/cut-text.ts'
import { textOr } from '../../util/json.ts'
import { objectsOf } from '../../util/present.ts'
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

const LINE_KINDS = new Map<unknown, DiffLine['kind']>([
  ['add', 'added'],
  ['del', 'removed'],
  ['ctx', 'context'],
])

export function codeOf(visual: unknown): CodeView | null {
  const fields = fieldsOf(visual, 'code')
  const code = textOr(fields.code, '').trimEnd()
  return code ? { language: trimmedText(fields.language, 32).toLowerCase() || 'text', code } : null
}

export function diffOf(visual: unknown): DiffView | null {
  const fields = fieldsOf(visual, 'diff')
  const lines = objectsOf(fields.lines)
    .flatMap(({ type, text }) => {
      const kind = LINE_KINDS.get(type)
      return kind ? { kind, text: cutCharsSafe(textOr(text, ''), 200) } : []
    })
    .slice(0, 16)
  if (lines.length === 0) return null
  return {
    filename: middleTruncate(trimmedText(fields.filename), 48) || 'change',
    additions: lines.filter(({ kind }) => kind === 'added').length,
    deletions: lines.filter(({ kind }) => kind === 'removed').length,
    lines,
  }
}
