/*
 * Checks which stock quote, if any, quoteToldBy takes from web search results for a given answer.
 * Page fixtures are wrapped into one result text by `found`, and the clock is fixed, so the age of
 * a quote does not depend on the day of the run. One test compares the whole quote, and the table
 * compares just the symbol.
 */
import { expect, test } from 'vitest'
import { quoteToldBy } from './found-quote.ts'

const NOW = Date.parse('2026-09-20T15:00:00Z')
/**
 * "Close" occurs twice, for the day and for the day before, and the two must not be mixed up. The
 * "…" marks where one case cuts off the previous close.
 */
const PAGE = {
  title: 'Apple Inc (AAPL) | Currently at $335.58 (-0.42%) | Sep 18, 2026',
  url: 'https://exa.ai/library/markets/stock/AAPL?date=2026-09-20',
  text: "# AAPL Apple Inc AAPL is at $335.58, down 0.42%. ## Today's Trading - **Open:** $336.90 - **High:** $338.10 - **Low:** $334.02 - **Close:** $335.58 - **Volume:** 41,234,567 … ## Previous Close - **Close:** $337.00",
}
/**
 * This text has no bold marks, and its prices have a thousands separator.
 */
const LARGE = {
  title: 'Booking Holdings Inc (BKNG) | Currently at $5,317.25 (+1.00%) | Sep 18, 2026',
  url: 'https://exa.ai/library/markets/stock/BKNG',
  text: "## Today's Trading - Open: $5,270.00 - High: $5,320.50 - Low: $5,260.00 - Close: $5,317.25 ## Previous Close - Close: $5,264.60",
}
/**
 * Here the labels have no colons, and the price equals the previous close, so a change of zero
 * must still give a quote.
 */
const FUND = {
  title: 'SPDR S&P 500 ETF Trust (SPY) | Currently at $650.00 (0.00%) | Sep 18, 2026',
  url: 'https://exa.ai/library/markets/stock/SPY',
  text: 'Today’s Trading Open $650.00 High $651.00 Low $649.00 Previous Close Close $650.00',
}
const found = (...pages: (typeof PAGE)[]) =>
  `<untrusted_data-00000000 source="web_search">\n${pages
    .map(({ title, url, text }, at) => `[${at + 1}] ${title}\nURL: ${url}\nPublished: 2026-09-20\n${text}`)
    .join('\n\n')}\n</untrusted_data-00000000>`

test('reads the quote of the day whose price the answer tells', () => {
  const other = { title: 'Apple Newsroom', url: 'https://apple.com/newsroom', text: 'Open $1 Close $2' }
  // The expected day comes from the title, not from the later date in the URL and the "Published"
  // line. The change is 335.58 − 337 = −1.42, which is −0.42% of 337.
  expect(quoteToldBy('Apple is at $335.58.', [found(other, PAGE, LARGE)], NOW)).toEqual({
    symbol: 'AAPL',
    name: 'Apple Inc',
    currency: 'USD',
    price: 335.58,
    open: 336.9,
    high: 338.1,
    low: 334.02,
    previousClose: 337,
    change: -1.42,
    changePercent: -0.42,
    asOf: '2026-09-18',
    bars: [],
    source: { label: 'Exa', url: PAGE.url },
  })
})

// A rounded price counts, as "$5,317" does for 5,317.25, but the bare 336 in "336 stores" does
// not, though 335.58 rounds to it. With `NOW` on September 20, a quote two days old is accepted
// and one twelve days old is not.
test.each([
  ['a price over a thousand', 'Booking costs about $5,317 a share.', [LARGE], 'BKNG'],
  ['a fund that has not moved', 'SPY: **$650.00**', [FUND], 'SPY'],
  ['an answer in German', 'Apple steht bei 335,58 $.', [PAGE], 'AAPL'],
  ['an answer that tells no price', 'Tim Cook leads Apple, with 336 stores in the west.', [PAGE], undefined],
  ['an answer that tells two prices', 'Apple is at $335.58, Booking at $5,317.25.', [PAGE, LARGE], undefined],
  ['no day in the title', '$335.58', [{ ...PAGE, title: PAGE.title.replace(/ \| Sep.*/, '') }], undefined],
  ['an old day', '$335.58', [{ ...PAGE, title: PAGE.title.replace('Sep 18', 'Sep 8') }], undefined],
  ['several days', '$335.58', [{ ...PAGE, url: `${PAGE.url}&view=series` }], undefined],
  ['a company’s profile', '$335.58', [{ ...PAGE, url: PAGE.url.replace('stock/', 'stocks/') }], undefined],
  ['another site', '$335.58', [{ ...PAGE, url: PAGE.url.replace('exa.ai', 'example.com') }], undefined],
  ['no previous close', '$335.58', [{ ...PAGE, text: PAGE.text.replace(/ … .*/, '') }], undefined],
])('%s', (_, answer, pages, symbol) => {
  expect(quoteToldBy(answer, [found(...pages)], NOW)?.symbol).toBe(symbol)
})
