/*
 * Turns unknown input into a stock quote or null. The schema checks shape and signs first; then
 * the figures must agree with each other, the date must be near `now`, the page must belong to the
 * symbol and the bars must form an even series. One failed check refuses the whole quote, so
 * callers get no partial data.
 */
import { z } from 'zod'
import { trimmedText } from '../../util/cut-text.ts'

export const BAR_INTERVAL_MINUTES = 5
const BARS_MAX = 120
const SAME_PRICE_TOLERANCE = 0.011
/** Each figure is rounded to two decimals on its own. */
const ROUNDING_TOLERANCE = 0.016
const DAY_MS = 24 * 60 * 60 * 1000
const FUTURE_SKEW_MS = DAY_MS / 2
/** The last close may lie before a long weekend. */
const MAX_AGE_MS = 5 * DAY_MS
const CRYPTO_SYMBOLS = new Set('BTC ETH SOL XRP DOGE ADA BNB USDT USDC LTC DOT AVAX SHIB TRX'.split(' '))
const CRYPTO_NAME = /\b(?:bitcoin|ethereum|solana|dogecoin|litecoin|tether|crypto(?:currency)?)\b/i

/**
 * A figure that quoteOf in found-quote.ts cannot find reads as 0 there, and fails here.
 */
const amount = z.number().positive()
const barsSchema = z
  .array(z.object({ time: z.string().regex(/^(?:[01]\d|2[0-3]):[0-5]\d$/), price: amount }))
  .max(BARS_MAX)
const quoteSchema = z.object({
  symbol: z.string().regex(/^[A-Z]{1,5}(?:[.-][A-Z]{1,2})?$/),
  name: z.unknown().optional(),
  currency: z.literal('USD'),
  price: amount,
  open: amount,
  high: amount,
  low: amount,
  previousClose: amount,
  change: z.number(),
  changePercent: z.number(),
  asOf: z.iso.date(),
  bars: barsSchema,
  source: z.object({ label: z.literal('Exa'), url: z.string() }),
})

export type StockBar = z.output<typeof barsSchema>[number]
export type StockQuote = Omit<z.output<typeof quoteSchema>, 'name'> & { name?: string }

export const minuteOf = ({ time }: StockBar): number => Number(time.slice(0, 2)) * 60 + Number(time.slice(3))

/** Null unless the bars are evenly spaced, lie within the day's range and end at the price. */
function parseBars(raw: unknown, price: number, low: number, high: number): StockBar[] | null {
  const bars = barsSchema.safeParse(raw).data
  // An empty list passes, as quoteOf has no bars to give, but a single bar cannot make a line.
  if (!bars || bars.length === 1) return null
  // Counting from the first bar refuses gaps, repeats and wrong order alike: after 09:35, the bar
  // at index 1 must be 09:40.
  const fits = (bar: StockBar, index: number) =>
    bar.price >= low - SAME_PRICE_TOLERANCE &&
    bar.price <= high + SAME_PRICE_TOLERANCE &&
    minuteOf(bar) === minuteOf(bars[0]!) + index * BAR_INTERVAL_MINUTES
  return bars.every(fits) && Math.abs((bars.at(-1)?.price ?? price) - price) <= SAME_PRICE_TOLERANCE
    ? bars
    : null
}

/**
 * Three figures that are each off by up to 0.005 can miss by 0.015 together, which stays just
 * within the tolerance.
 */
function addsUp({ price, open, high, low, previousClose, change, changePercent }: StockQuote): boolean {
  return (
    low <= Math.min(open, price) &&
    high >= Math.max(open, price) &&
    Math.abs(price - previousClose - change) <= ROUNDING_TOLERANCE &&
    Math.abs((change / previousClose) * 100 - changePercent) <= ROUNDING_TOLERANCE
  )
}

function isQuotePage(address: string, symbol: string): boolean {
  const url = URL.parse(address)
  if (url?.protocol !== 'https:' || !/(?:^|\.)exa\.ai$/.test(url.hostname)) return false
  return url.pathname.split('/').findLast(Boolean)?.toUpperCase() === symbol
}

/** Null unless the quote is recent, consistent in itself and from the expected source. */
export function parseStockToday(raw: unknown, now: number): StockQuote | null {
  const parsed = quoteSchema.safeParse(raw).data
  if (!parsed) return null
  const { name: givenName, ...quote } = parsed
  const name = trimmedText(trimmedText(givenName).replace(/\p{Cc}/gu, ' '), 80)
  // A bare date counts from midnight UTC, so a Friday close still passes on Tuesday at 18:00 UTC,
  // when it is 4.75 days old.
  const age = now - Date.parse(quote.asOf)
  // The last operand is an array or null; an empty array is truthy, so a quote without bars still
  // passes.
  const trustworthy =
    !CRYPTO_SYMBOLS.has(quote.symbol) &&
    !CRYPTO_NAME.test(name) &&
    addsUp(quote) &&
    age >= -FUTURE_SKEW_MS &&
    age <= MAX_AGE_MS &&
    isQuotePage(quote.source.url, quote.symbol) &&
    parseBars(quote.bars, quote.price, quote.low, quote.high)
  return trustworthy ? { ...quote, ...(name && { name }) } : null
}
