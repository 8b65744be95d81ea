/*
 * Checks that parseStockToday hands a consistent quote on to stockTodayView, and that it turns the
 * same quote down once a single detail is spoiled.
 */
import { expect, test } from 'vitest'
import { parseStockToday } from './quote.ts'
import { stockTodayView } from './view.ts'

const NOW = Date.parse('2026-03-02T18:00:00Z')
const source = { label: 'Exa', url: 'https://exa.ai/markets/stock/ACME' }
const first = { time: '09:35', price: 102 }
const quote = {
  symbol: 'ACME',
  name: 'Acme\nInc',
  currency: 'USD',
  price: 98,
  open: 100,
  high: 102,
  low: 98,
  previousClose: 100,
  change: -2,
  changePercent: -2,
  asOf: '2026-03-02',
  bars: [first, { time: '09:40', price: 98 }],
  source,
}

test('words and draws a consistent quote', () => {
  // The time axis starts at 09:30, so bars at 09:35 and 09:40 land at x 50 and 100. Prices keep 8
  // free at both edges, so 102 gives y 8 and 98 gives 92. The line break in the name has become a
  // blank.
  expect(stockTodayView(parseStockToday(quote, NOW)!)).toMatchObject({
    change: '−$2.00 (−2.00%)',
    line: {
      open: { x: 0, y: 50 },
      points: [
        { x: 50, y: 8 },
        { x: 100, y: 92 },
      ],
    },
    summary:
      'Acme Inc (ACME): $98.00, down $2.00, 2.00 percent. Open $100.00. Day range $98.00 to $102.00. As of Mar 2.',
  })
})

// Each change breaks one rule and leaves the others intact: the lone bar still ends at the price,
// and 2026-03-04 lies 30 hours ahead of NOW where 12 are allowed.
test.each([
  ['one bar', { bars: [{ ...first, price: 98 }] }],
  ['a gap between bars', { bars: [first, { time: '09:45', price: 98 }] }],
  ['a last bar away from the price', { bars: [first, { time: '09:40', price: 99 }] }],
  ['a change that does not add up', { change: -3 }],
  ['an open outside the range', { open: 103 }],
  ['a day that does not exist', { asOf: '2026-02-30' }],
  ['an old date', { asOf: '2026-02-20' }],
  ['a future date', { asOf: '2026-03-04' }],
  ['a crypto name', { name: 'Bitcoin' }],
  ['the page of another symbol', { symbol: 'OTHR' }],
  ['a page on another host', { source: { ...source, url: 'https://notexa.ai/ACME' } }],
])('refuses a quote with %s', (_, change) => {
  expect(parseStockToday({ ...quote, ...change }, NOW)).toBeNull()
})
