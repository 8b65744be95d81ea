/*
 * Answers with one store and with pages of its orders. The orders are worked out at each request
 * from the count in shop, which is returned too, so a changed count shows in the next page.
 */
import type { PlayedVendor } from './vendor.ts'

const DAY_MS = 86_400_000
const HOURS_BETWEEN_ORDERS = 6

/** Lemon Squeezy's interface to one store, which sells something every six hours. */
export function playLemonSqueezy() {
  const shop = { orders: 130 }

  function answer(_request: Request, { pathname, searchParams: query }: URL): Response {
    if (pathname === '/v1/stores') {
      // Revenue is in cents: 304 sales at €30.00 make 912,000. These totals are fixed and do not
      // follow shop.orders.
      const attributes = {
        ...{ name: 'Harbour prints', currency: 'EUR', total_revenue: 912_000, total_sales: 304 },
        ...{ thirty_day_revenue: 324_000, thirty_day_sales: 108 },
      }
      return Response.json({ data: [{ id: '1', attributes }] })
    }
    if (pathname !== '/v1/orders') return Response.json({ data: [] })
    const size = Number(query.get('page[size]') ?? 10)
    const page = Number(query.get('page[number]') ?? 1)
    const from = (page - 1) * size
    // The newest order has the highest number and comes first. With 130 orders and a size of 50,
    // page 2 runs from 80 down to 31, page 3 has the last 30, and page 4 is empty. The newest is
    // three hours old, the next nine, and positions 3, 13, 23 and so on are refunded.
    const rows = Array.from({ length: Math.max(0, Math.min(size, shop.orders - from)) }, (_, row) => ({
      id: String(shop.orders - from - row),
      attributes: {
        order_number: shop.orders - from - row,
        user_name: 'Ben Okoro',
        total_formatted: '€30.00',
        status: (from + row) % 10 === 3 ? 'refunded' : 'paid',
        created_at: new Date(
          Date.now() - (from + row + 0.5) * (HOURS_BETWEEN_ORDERS / 24) * DAY_MS,
        ).toISOString(),
        first_order_item: { product_name: 'Lighthouse print', variant_name: 'A3' },
      },
    }))
    const lastPage = Math.ceil(shop.orders / size)
    return Response.json({ meta: { page: { currentPage: page, lastPage } }, data: rows })
  }

  return {
    contents: { shop },
    shop,
    hosts: { 'api.lemonsqueezy.com': answer } satisfies PlayedVendor['hosts'],
  }
}
