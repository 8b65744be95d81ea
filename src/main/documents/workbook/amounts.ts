export type DecimalSign = '.' | ','

export interface Amount {
  value: number
  /** How a spreadsheet shows the number; empty for its own way. */
  format: string
}

/** Leading zeros and more than 15 digits would be lost in a number, so postcodes and card numbers stay text. */
const DIGITS_MAX = 15
/** Longer ones come from calculations. */
const MONEY_DECIMALS = 2
const CURRENCY =
  '[A-Z]{0,2}\\$|\\p{Sc}|EUR|USD|GBP|CHF|PLN|CZK|SEK|NOK|DKK|JPY|CNY|RUB|INR|CAD|AUD|TRY|HUF|RON|TL|Ft|lei|zł|Kč|kr\\.?|руб\\.?|円|元'
/** What stands between groups of digits in countries with either decimal sign. */
const GROUP = "\\s'’"
/** As in "12,34,567". */
const INDIAN = '[1-9]\\d?(?:,\\d{2})+,\\d{3}|'
const AMOUNTS: Readonly<Record<DecimalSign, RegExp>> = {
  '.': amountPattern(`[,${GROUP}]`, '\\.', INDIAN),
  ',': amountPattern(`[.${GROUP}]`, ','),
}

function amountPattern(group: string, decimal: string, others = ''): RegExp {
  const whole = `(?<whole>0|${others}[1-9]\\d{0,2}(?<group>${group})\\d{3}(?:\\k<group>\\d{3})*|[1-9]\\d*)`
  const before = `(?<sign>[-−+(]?)(?<before>(?:${CURRENCY})\\s?)?(?<inner>[-−]?)`
  const after = `(?<after>\\s?(?:${CURRENCY}|%))?(?<end>[-−+)]?)`
  return new RegExp(`^${before}${whole}(?:${decimal}(?<part>\\d+))?${after}$`, 'u')
}

const HAS_COMMA = /^\D*\d+(?:[.\s'’]\d{3})*,(?:\d{1,2}|\d{4,})\D*$/
/** A day such as "03.01." has none. */
const HAS_POINT = /^\D*\d+(?:[,\s'’]\d{2,3})*\.(?:\d{1,2}|\d{4,})[^\d.]*$/

/** The sign before the decimals, from the amounts that allow only one. In "1,200" it can be either, then the usual one. */
export function decimalSignOf(cells: readonly string[], usual: DecimalSign): DecimalSign {
  const has = (pattern: RegExp) => cells.some((cell) => pattern.test(cell))
  const [hasComma, hasPoint] = [has(HAS_COMMA), has(HAS_POINT)]
  return hasComma === hasPoint ? usual : hasComma ? ',' : '.'
}

/** Whether a text can only be an amount. "3.10" can also be a version or a day, and "3,4" two numbers. */
export const isSurelyAmount = (text: string): boolean =>
  (HAS_COMMA.test(text) && /,\d\d(?!\d)/.test(text)) || /\p{Sc}|\d[.,]\d{3}[.,]\d{2}(?!\d)/u.test(text)

const quoted = (text = ''): string => (text ? `"${text}"` : '')

interface AmountPlace {
  decimal: DecimalSign
  /** Whether formulas stand in the same column, so that it holds no phone numbers. */
  isCalculated: boolean
}

/** Null for a text that is no amount. The format keeps its decimals, its groups of digits and its currency. */
export function amountOf(text: string, { decimal, isCalculated }: AmountPlace): Amount | null {
  const parts = AMOUNTS[decimal].exec(text)?.groups
  if (!parts) return null
  const { whole = '', part = '', before, after, sign = '', inner = '', end = '' } = parts
  const signs = sign + inner + end
  if (!/^(?:[-−+]?|\(\))$/.test(signs)) return null
  // Phone numbers have spaces and a plus, too, and "(1)" and "12-" count or number things.
  const isPlain = !isCalculated && part === '' && !before && !after
  if (isPlain && (/[+()]/.test(signs) || end || /[\s'’]/.test(whole))) return null
  const digits = whole.replace(/\D/g, '')
  if (digits.length + part.length > DIGITS_MAX) return null
  const isPercent = after?.endsWith('%') ?? false
  const size = Number(`${digits}.${part || 0}`)
  const signed = signs && signs !== '+' ? -size : size
  const value = isPercent ? Number((signed / 100).toPrecision(DIGITS_MAX)) : signed
  const isGrouped = digits !== whole
  const fixesDecimals = part !== '' && (part.length <= MONEY_DECIMALS || part.endsWith('0'))
  if (!isGrouped && !before && !after && !fixesDecimals) return { value, format: '' }
  const number = `${isGrouped ? '#,##0' : '0'}${part && `.${'0'.repeat(part.length)}`}`
  return { value, format: `${quoted(before)}${number}${isPercent ? after!.trim() : quoted(after)}` }
}
