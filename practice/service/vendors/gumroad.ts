/*
 * Answers with two products, the subscribers of the membership, and pages of sales. The sales are
 * made up at each request from the count in books, which is returned too, so changing that count
 * changes the pages that follow.
 */
import type { PlayedVendor } from './vendor.ts'

const PAGE_SIZE = 10

/** Gumroad's interface to a course and a membership. */
export function playGumroad() {
  const books = { sales: 12 }
  const products = [
    { id: 'A-m3C==', name: 'Sailing club', price: 500, is_tiered_membership: true, sales_count: '3' },
    { id: 'B-x9F==', name: 'Video course on knots', price: 2500, sales_count: '12' },
  ]

  function answer(_request: Request, { pathname, searchParams: query }: URL): Response {
    if (pathname === '/v2/products') return Response.json({ success: true, products })
    if (pathname.endsWith('/subscribers')) {
      // The product id contains '=', which may arrive percent-encoded, hence the decoding. Other
      // products get success: false with an ordinary 200 status.
      if (decodeURIComponent(pathname) !== `/v2/products/${products[0]!.id}/subscribers`)
        return Response.json({ success: false, message: 'The product was not found.' })
      const subscribers = ['mara@example.com', 'ben@example.com'].map((user_email) => ({
        user_email,
        status: 'alive',
      }))
      return Response.json({ success: true, subscribers })
    }
    // The key is the index of the first row. With 12 sales the first page holds rows 0 to 9 and
    // the key '10'; the second holds two rows and no key, which ends the paging.
    const from = Number(query.get('page_key') ?? 0)
    const rows = Array.from({ length: Math.min(PAGE_SIZE, books.sales - from) }, (_, row) => ({
      id: String(from + row),
      product_name: products[1]!.name,
      price: 2500,
      email: 'ben@example.com',
    }))
    const next = from + PAGE_SIZE
    return Response.json({
      success: true,
      sales: rows,
      ...(next < books.sales && { next_page_key: String(next) }),
    })
  }

  return { contents: { books }, books, hosts: { 'api.gumroad.com': answer } satisfies PlayedVendor['hosts'] }
}
