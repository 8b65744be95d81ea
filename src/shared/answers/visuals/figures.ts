/*
 * Reads bar charts and calculations from a visual. barsOf turns amounts into numbers and drops
 * bars without a label or a value; mathBlockOf takes a math visual as it is, or recognises a sum
 * in a chart's title and then uses the bars' labels as its note.
 */
import { trimmedText } from '../../util/cut-text.ts'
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

/**
 * A longer note is left out whole rather than cut.
 */
const MATH_NOTE_MAX = 80
const ARITHMETIC_CHARACTERS = /^[\d\s.,+−×÷^=%$€£()/*x-]+$/
/** A hyphen or a slash without blanks is a range or a date, as in "2020-2024" and "24/7". */
const OPERATION = /[\d%)](?: ?[+−×÷^=*x] ?| [-/] )[\d$€£(]/

/** Models also write an amount as it is shown, such as "$1,200" or "45%". */
function amountOf(written: string): number | null {
  // "$1,200" gives 1200 and ".5" gives 0.5, but "$1.2M" does not match and yields null. An empty
  // text does match, without digits, hence the check before the conversion.
  const [, sign, digits] = /^([-+]?)[$€£¥]?((?:\d{1,3}(?:,\d{3})+|\d*)(?:\.\d+)?) ?%?$/.exec(written) ?? []
  return digits ? Number(`${sign}${digits.replaceAll(',', '')}`) : null
}

export function barsOf(visual: unknown): BarRow[] | null {
  const { bars } = fieldsOf(visual, 'chart')
  if (!Array.isArray(bars)) return null
  return objectsOf(bars).flatMap((bar) => {
    const label = labelText(bar.label)
    const written = trimmedText(bar.value)
    const value = numberOr(bar.value, null) ?? amountOf(written)
    // The written form is kept when the number alone loses something: "$1,200" becomes 1200 with
    // "$1,200" as its sub.
    const sub = labelText(bar.sub) || (written === `${value}` ? '' : written)
    return label && value !== null ? { label, value, ...presentFields({ sub }) } : []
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
  // "12 x 4 = 48" passes both tests. "2020-2024" has only allowed characters but no operation, so
  // it stays a chart.
  if (!ARITHMETIC_CHARACTERS.test(expression) || !OPERATION.test(expression)) return null
  const note = (barsOf(visual) ?? []).map(({ label }) => label).join(' · ')
  return {
    expr: expression.replace(/ ?[*x] ?/g, ' × '),
    ...presentFields({ note: note.length <= MATH_NOTE_MAX && note }),
  }
}
