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
const CURRENCY = '[$€£¥₹₽₩]|EUR|USD|GBP|CHF'
const AMOUNTS: Readonly<Record<DecimalSign, RegExp>> = {
  '.': amountPattern(',', '\\.'),
  ',': amountPattern('\\.', ','),
}

function amountPattern(group: string, decimal: string): RegExp {
  const whole = `(?<whole>0|[1-9]\\d{0,2}(?:${group}\\d{3})+|[1-9]\\d*)`
  const before = `(?<sign>-?)(?<before>(?:${CURRENCY})\\s?)?(?<inner>-?)`
  return new RegExp(`^${before}${whole}(?:${decimal}(?<part>\\d+))?(?<after>\\s?(?:${CURRENCY}|%))?$`)
}

/** The sign before the decimals of a table, from the amounts that allow only one. In "1,200" it can be either. */
export function decimalSignOf(cells: readonly string[], isSemicolonTable: boolean): DecimalSign {
  const has = (pattern: RegExp) => cells.some((cell) => pattern.test(cell))
  const hasComma = has(/^\D*\d+(?:\.\d{3})*,(?:\d{1,2}|\d{4,})\D*$/)
  const hasPoint = has(/^\D*\d+(?:,\d{3})*\.(?:\d{1,2}|\d{4,})\D*$/)
  return hasComma === hasPoint ? (isSemicolonTable ? ',' : '.') : hasComma ? ',' : '.'
}

const quoted = (text = ''): string => (text ? `"${text}"` : '')

/** Null for a text that is no amount. The format keeps its decimals, its groups of digits and its currency. */
export function amountOf(text: string, decimal: DecimalSign): Amount | null {
  const parts = AMOUNTS[decimal].exec(text)?.groups
  if (!parts || (parts.sign && parts.inner)) return null
  const { whole = '', part = '', before, after } = parts
  const digits = whole.replace(/\D/g, '')
  if (digits.length + part.length > DIGITS_MAX) return null
  const isPercent = after?.endsWith('%') ?? false
  const size = Number(`${digits}.${part || 0}`)
  const signed = parts.sign || parts.inner ? -size : size
  const value = isPercent ? Number((signed / 100).toPrecision(DIGITS_MAX)) : signed
  const isGrouped = digits !== whole
  const fixesDecimals = part !== '' && (part.length <= MONEY_DECIMALS || part.endsWith('0'))
  if (!isGrouped && !before && !after && !fixesDecimals) return { value, format: '' }
  const number = `${isGrouped ? '#,##0' : '0'}${part && `.${'0'.repeat(part.length)}`}`
  return { value, format: `${quoted(before)}${number}${isPercent ? after!.trim() : quoted(after)}` }
}
