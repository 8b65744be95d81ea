/*
 * Turns a checked quote into the texts and the drawing of a stock card. stockTodayView words the
 * figures once and reuses them in the summary, so that the card and the screen reader agree, while
 * stockTodayLine scales times and prices into the box. Nothing is validated here: the even bars
 * and the sound price range come from parseStockToday.
 */
import { BAR_INTERVAL_MINUTES, minuteOf, type StockQuote } from './quote.ts'

const OPENING_MINUTE = 9 * 60 + 30
const PADDING = 8
const MARKERS = { up: '▲', down: '▼', flat: '' }

interface Point {
  x: number
  y: number
}

/** Points in a box of 100 by 100, with y growing downwards. */
export interface StockLine {
  open: Point
  points: Point[]
  latest: Point
}

export interface StockTodayView {
  symbol: string
  name: string
  price: string
  trend: keyof typeof MARKERS
  marker: string
  change: string
  openLine: string
  rangeLine: string
  asOfLine: string
  sourceLine: string
  line: StockLine
  /** For screen readers. */
  summary: string
}

const dollars = (amount: number): string =>
  amount.toLocaleString('en-US', { style: 'currency', currency: 'USD' })

function stockTodayLine({ open, price, high, low, bars }: StockQuote): StockLine {
  // With a low of 98 and a high of 102, a price of 100 gives 8 + 0.5 × 84 = 50. A day without a
  // range would divide by zero, so it is drawn in the middle.
  const yOf = (value: number) =>
    high > low ? PADDING + (1 - (value - low) / (high - low)) * (100 - 2 * PADDING) : 50
  const minutes = bars.map(minuteOf)
  // Starting at least one interval before the first bar keeps the bars to the right of the open at
  // x 0 and the span above zero. Without bars the span is -Infinity, but then no point uses it.
  const start = Math.min(OPENING_MINUTE, ...minutes.map((minute) => minute - BAR_INTERVAL_MINUTES))
  const span = Math.max(...minutes) - start
  const points = bars.map((bar) => ({ x: ((minuteOf(bar) - start) / span) * 100, y: yOf(bar.price) }))
  return { open: { x: 0, y: yOf(open) }, points, latest: points.at(-1) ?? { x: 100, y: yOf(price) } }
}

export function stockTodayView(quote: StockQuote): StockTodayView {
  const { symbol, name = '' } = quote
  const trend = quote.change === 0 ? 'flat' : quote.change > 0 ? 'up' : 'down'
  const sign = trend === 'up' ? '+' : '−'
  const price = dollars(quote.price)
  const amount = dollars(Math.abs(quote.change))
  const percent = Math.abs(quote.changePercent).toFixed(2)
  // The date parses as midnight UTC, so a local zone west of it would show the day before.
  const day = new Date(quote.asOf).toLocaleDateString('en-US', {
    month: 'short',
    day: 'numeric',
    timeZone: 'UTC',
  })
  const openLine = `Open ${dollars(quote.open)}`
  const rangeLine = `Day range ${dollars(quote.low)} to ${dollars(quote.high)}`
  const asOfLine = `As of ${day}`
  const movement = trend === 'flat' ? 'unchanged' : `${trend} ${amount}, ${percent} percent`
  return {
    symbol,
    name,
    price,
    trend,
    marker: MARKERS[trend],
    change: trend === 'flat' ? 'Unchanged' : `${sign}${amount} (${sign}${percent}%)`,
    openLine,
    rangeLine,
    asOfLine,
    sourceLine: `Data from ${quote.source.label}`,
    line: stockTodayLine(quote),
    summary: `${name ? `${name} (${symbol})` : symbol}: ${price}, ${movement}. ${openLine}. ${rangeLine}. ${asOfLine}.`,
  }
}
