const WORDS: [threshold: number, word: string][] = [
  [1e12, 'trillion'],
  [1e9, 'billion'],
  [1e6, 'million'],
]
const MOST_DIGITS = 1e15

/** Separates thousands in a way that reads the same in every language: "2,044" € is little more than two euros in German. */
export const NEUTRAL_GROUP = '\u202f'

/** How the figures of a column are written, as in "1.240,50". */
export interface Notation {
  group: string
  point: string
  decimals: number
}

const withDecimals = (value: number, most: number) => String(Number(value.toFixed(most)))

const signed = (value: number, format: (size: number) => string): string =>
  Number.isNaN(value) ? '—' : (value < 0 ? '−' : '') + format(Math.abs(value))

/** With at most two decimals. A fraction has at least `decimals` of them. */
function formatExact(size: number, decimals: number): string {
  if (size > 0 && size < 1) return size.toPrecision(2)
  const isWhole = Number.isInteger(Number(size.toFixed(2)))
  const least = isWhole ? 0 : Math.min(decimals, 2)
  return size.toLocaleString('en-US', { minimumFractionDigits: least, maximumFractionDigits: 2 })
}

function formatSize(size: number, decimals: number): string {
  if (size === Number.POSITIVE_INFINITY) return '∞'
  if (size >= MOST_DIGITS) {
    const exponent = Math.floor(Math.log10(size))
    return `${withDecimals(size / 10 ** exponent, 1)} × 10^${exponent}`
  }
  const magnitude = WORDS.find(([threshold]) => threshold <= size)
  if (!magnitude) return formatExact(size, decimals)
  const count = size / magnitude[0]
  return `${withDecimals(count, count >= 100 ? 0 : 1)} ${magnitude[1]}`
}

/** The display text of a figure on a plot. */
export const formatNumber = (value: number): string =>
  signed(value, (size) =>
    size >= 100 && size < 1e6 ? Math.round(size).toLocaleString('en-US') : formatSize(size, 0),
  )

/** The display text of a computed result, which may be an amount of money. */
export const formatResult = (value: number, decimals = 0): string =>
  signed(value, (size) => formatSize(size, decimals))

/** The display text of a result among the figures of a column. */
export const formatInColumn = (value: number, { group, point, decimals }: Notation): string =>
  signed(value, (size) =>
    size < MOST_DIGITS
      ? formatExact(size, decimals).replace(/[.,]/g, (mark) => (mark === ',' ? group : point))
      : formatSize(size, decimals),
  )
