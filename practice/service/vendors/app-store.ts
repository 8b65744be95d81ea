/*
 * Answers report requests with fixed tables, sent as gzipped text with tabs between the columns.
 * The refusals are checked first and come as JSON with a detail; after them the path and the
 * report type choose the table.
 */
import { gzipSync } from 'node:zlib'
import type { PlayedVendor } from './vendor.ts'

/**
 * Two rows have gaps on purpose of the format's reader: one lacks its currency, another its title.
 */
const SALES = [
  'Title\tSKU\tUnits\tDeveloper Proceeds\tCurrency of Proceeds\tBegin Date',
  'Tide times\ttide\t3\t0.7\tEUR\t12/27/2026',
  'Tide times\ttide\t2\t0.8\t\t12/27/2026',
  '\tbuoys\t9\t0\tUSD\t12/27/2026',
]
const SUBSCRIPTIONS = [
  'App Name\tActive Standard Price Subscriptions\tActive Free Trial Introductory Offer Subscriptions\tBilling Retry',
  'Tide times\t40\t2\t7',
]
const FINANCE = [
  'Start Date\tQuantity\tExtended Partner Share\tPartner Share Currency',
  '11/01/2026\t120\t84.00\tEUR',
  'Total_Rows\t1',
]

const refused = (status: number, detail: string) => Response.json({ errors: [{ detail }] }, { status })

/** Apple's reports on two apps. It takes any token, and says so when a date is too new. */
export function playAppStore() {
  function answer(_request: Request, { pathname, searchParams: query }: URL): Response {
    const filter = (name: string) => query.get(`filter[${name}]`)
    if (filter('reportDate') === '2026-12-25')
      return refused(404, 'There were no sales for the date specified.')
    // Dates in this form sort correctly as text: 2026-12-29 is refused and 2026-12-28 is served. A
    // missing date counts as '' and a month such as 2026-12 sorts before its days, so both pass.
    if ((filter('reportDate') ?? '') > '2026-12-28') return refused(404, 'Report is not available yet.')
    if (filter('version') === '1_3') return refused(400, 'The version 1_3 is no longer supported.')
    const isFinance = pathname === '/v1/financeReports'
    const lines = isFinance ? FINANCE : filter('reportType') === 'SUBSCRIPTION' ? SUBSCRIPTIONS : SALES
    return new Response(gzipSync(`${lines.join('\r\n')}\r\n`))
  }
  return { contents: {}, hosts: { 'api.appstoreconnect.apple.com': answer } satisfies PlayedVendor['hosts'] }
}
