import { numberOr } from '../../util/json.ts'
import { oneLine } from '../../util/one-line.ts'
import { objectsOf, presentFields } from '../../util/present.ts'
import { cellText, fieldsOf, labelText } from './fields.ts'

export interface BarRow {
  label: string
  value: number
  sub?: string
}

export interface MathBlockView {
  expr: string
  label?: string
  latex?: string
  note?: string
}

const MATH_NOTE_MAX = 80
const ARITHMETIC_CHARACTERS = /^[\d\s.,+−×÷^=%$€£()/*x-]+$/
/** A hyphen or a slash without blanks is a range or a date, as in "2020-2024" and "24/7". */
const OPERATION = /[\d%)](?: ?[+−×÷^=*x] ?| [-/] )[\d$€£(]/

export function barsOf(visual: unknown): BarRow[] | null {
  const { bars } = fieldsOf(visual, 'chart')
  if (!Array.isArray(bars)) return null
  return objectsOf(bars).flatMap((bar) => {
    const label = labelText(bar.label)
    const value = numberOr(cellText(bar.value) ? Number(bar.value) : null, null)
    return label && value !== null ? { label, value, ...presentFields({ sub: labelText(bar.sub) }) } : []
  })
}

/** Also accepts a chart that a model misused to show a calculation. */
export function mathBlockOf(visual: unknown): MathBlockView | null {
  const fields = fieldsOf(visual, 'math', 'chart')
  const title = cellText(fields.title)
  if (fields.kind === 'math') {
    const expr = cellText(fields.expr)
    if (!expr) return null
    return {
      ...presentFields({ label: title !== expr && title }),
      expr,
      ...presentFields({ latex: cellText(fields.latex) }),
    }
  }
  const expression = oneLine(title)
  if (!ARITHMETIC_CHARACTERS.test(expression) || !OPERATION.test(expression)) return null
  const note = (barsOf(visual) ?? []).map(({ label }) => label).join(' · ')
  return {
    expr: expression.replace(/ ?[*x] ?/g, ' × '),
    ...presentFields({ note: note.length <= MATH_NOTE_MAX && note }),
  }
}
