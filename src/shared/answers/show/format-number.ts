const WORDS: [threshold: number, word: string][] = [
  [1e12, 'trillion'],
  [1e9, 'billion'],
  [1e6, 'million'],
]

const withDecimals = (value: number, most: number) => String(Number(value.toFixed(most)))

function formatSize(size: number): string {
  if (size === Number.POSITIVE_INFINITY) return '∞'
  if (size >= 1e15) {
    const exponent = Math.floor(Math.log10(size))
    return `${withDecimals(size / 10 ** exponent, 1)} × 10^${exponent}`
  }
  const magnitude = WORDS.find(([threshold]) => threshold <= size)
  if (magnitude) {
    const count = size / magnitude[0]
    return `${withDecimals(count, count >= 100 ? 0 : 1)} ${magnitude[1]}`
  }
  if (size >= 100 || Number.isInteger(size)) return Math.round(size).toLocaleString('en-US')
  return size >= 1 ? withDecimals(size, 2) : size.toPrecision(2)
}

/** The display text of a computed figure. */
export function formatNumber(value: number): string {
  if (Number.isNaN(value)) return '—'
  return (value < 0 ? '−' : '') + formatSize(Math.abs(value))
}
