import { parseStockToday, type StockQuote } from './quote.ts'

/** "Apple Inc (AAPL) | Currently at $335.58 (-0.42%) | Sep 18, 2026" */
const TITLE =
  /^\[\d+\] (.+?) \(([A-Z.-]+)\) \| [^|]*?\$([\d,.]+) \(([+-]?[\d.]+)%\) \| ([A-Z][a-z]{2} \d{1,2}, \d{4})$/
const QUOTE_PATH = /\/markets\/stock\/[^/]+$/

const numberOf = (text = ''): number => Number(text.replaceAll(',', ''))

/** The day that a title names, since the date in the address is that of the search. */
function dayOf(text: string): string {
  const at = Date.parse(`${text} UTC`)
  return Number.isNaN(at) ? '' : new Date(at).toISOString().slice(0, 10)
}

/** Reads one result of the web search, as `tools/service/web-search.ts` writes it. */
function quoteOf(result: string, now: number): StockQuote | null {
  const [heading = '', address = '', ...rest] = result.split('\n')
  const [, name, symbol, price, changePercent, day = ''] = TITLE.exec(heading) ?? []
  const url = URL.parse(address.replace(/^URL: /, ''))
  // Another view of the page has the prices of several days.
  if (!symbol || !url || !QUOTE_PATH.test(url.pathname) || url.searchParams.has('view')) return null
  const [today = '', before = ''] = rest.join(' ').split(/Previous Close/i)
  const amountIn = (text: string, label: string) =>
    numberOf(new RegExp(String.raw`\b${label}\b[^\w$]*\$([\d,]+(?:\.\d+)?)`, 'i').exec(text)?.[1])
  const trading = today.slice(today.search(/Today['’]s Trading/i))
  const previousClose = amountIn(before, 'Close')
  return parseStockToday(
    {
      ...{ symbol, name, currency: 'USD', price: numberOf(price), changePercent: Number(changePercent) },
      ...{ open: amountIn(trading, 'Open'), high: amountIn(trading, 'High'), low: amountIn(trading, 'Low') },
      ...{ previousClose, change: Number((numberOf(price) - previousClose).toFixed(2)) },
      ...{ asOf: dayOf(day), bars: [], source: { label: 'Exa', url: url.href } },
    },
    now,
  )
}

/** Whether the answer tells the price, exactly or as a rounded amount: "$335.58", "335,58 $", "about $336". */
function tellsPrice(answer: string, price: number): boolean {
  if (answer.includes(price.toFixed(2).replace('.', ','))) return true
  return [...answer.matchAll(/(\$ ?)?(\d[\d,]*(?:\.\d+)?)/g)].some(([, sign, text = '']) => {
    const decimals = text.split('.')[1]?.length ?? 0
    return (sign || decimals > 1) && numberOf(text) === Number(price.toFixed(decimals))
  })
}

/** The quote in these texts of the web search whose price the answer tells; undefined if it tells several. */
export function quoteToldBy(
  answer: string,
  searches: readonly string[],
  now: number,
): StockQuote | undefined {
  const quotes = searches
    .flatMap((text) => text.split(/\n(?=\[\d+\] )/))
    .flatMap((result) => quoteOf(result, now) ?? [])
    .filter(({ price }) => tellsPrice(answer, price))
    .sort((a, b) => b.asOf.localeCompare(a.asOf))
  return new Set(quotes.map(({ symbol }) => symbol)).size === 1 ? quotes[0] : undefined
}
