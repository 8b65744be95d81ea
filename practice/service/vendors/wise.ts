/*
 * Answers by path with profiles, a rate or balances, and with a page of transfers for any other
 * path. The transfers are not stored: `account` holds only their number, and the rows are made up
 * for each request, so raising that number makes more of them appear.
 */
import type { PlayedVendor } from './vendor.ts'

/** Wise's interface to a person and a business with some transfers. */
export function playWise() {
  const account = { transfers: 4 }

  function answer(_request: Request, { pathname, searchParams: query }: URL): Response {
    if (pathname === '/v2/profiles')
      return Response.json([
        { id: 11, type: 'PERSONAL', firstName: 'Ann', lastName: 'Lee' },
        { id: 12, type: 'BUSINESS', businessName: 'Harbour prints' },
      ])
    if (pathname === '/v1/rates')
      return Response.json([{ source: query.get('source'), target: query.get('target'), rate: 0.92 }])
    // The business, profile 12, has 5400.5 and any other profile has 80.
    if (pathname.endsWith('/balances'))
      return Response.json([
        {
          currency: 'EUR',
          amount: { value: pathname.includes('/12/') ? 5400.5 : 80 },
          reservedAmount: { value: 0 },
        },
      ])
    const from = Number(query.get('offset'))
    // With 4 transfers, offset 3 and limit 10 give one row, whose id is 3. From offset 4 on the
    // page is empty, because `max` stops the length from going below 0.
    const length = Math.max(0, Math.min(Number(query.get('limit')), account.transfers - from))
    return Response.json(
      Array.from({ length }, (_, row) => ({
        id: from + row,
        status: 'outgoing_payment_sent',
        sourceCurrency: 'EUR',
        sourceValue: 40,
      })),
    )
  }

  return { contents: { account }, account, hosts: { 'api.wise.com': answer } satisfies PlayedVendor['hosts'] }
}
