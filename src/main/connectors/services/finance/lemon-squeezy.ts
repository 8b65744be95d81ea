/*
 * Gives tools for Lemon Squeezy's stores, orders, subscriptions, customers and products. The
 * replies nest a row's fields under `attributes`, and `rowsOf` or `orderOf` flattens them into
 * plain objects. Lists that need one request and no further work are built by `listTool` from a
 * short description. Orders have their own code because the period and the status are checked
 * here, on rows gathered over several pages.
 */
import { asObject, type JsonObject } from '../../../../shared/util/json.ts'
import { definedFields, objectsOf, presentFields } from '../../../../shared/util/present.ts'
import { readTool, textProperty } from '../session/tool-definition.ts'
import { DAY_MS, DAYS_PROP, daysOf, LIMIT_PROP, limitOf, pick, queryOf, textOf } from './arguments.ts'
import { COUNT_PAGE_SIZE, countedRows, readPages } from './counted-pages.ts'
import { FinanceKeySession, type FinanceSessionDeps, type FinanceTool } from './finance-session.ts'

const ORDER_STATUSES = ['pending', 'failed', 'paid', 'refunded', 'partial_refund', 'fraudulent']
const SUBSCRIPTION_STATUSES = [
  ...['on_trial', 'active', 'paused', 'past_due', 'unpaid', 'cancelled', 'expired'],
]
const ORDER_KEYS =
  `order_number user_name user_email status total_formatted currency total refunded created_at`.split(' ')

/**
 * Lifts the chosen attributes up beside the id: with 'name', a row { id: '1', attributes: { name:
 * 'A', slug: 'a' } } becomes { id: '1', name: 'A' }. A body that is no object has no `data` to
 * read.
 */
const rowsOf = (body: unknown, attributes: string) =>
  objectsOf(asObject(body)?.data).map((row) => ({
    id: row.id,
    ...pick(row.attributes, attributes.split(' ')),
  }))

interface List {
  title: string
  description: string
  /** The arguments beside the limit. */
  properties?: JsonObject
  /** The members of a row that are returned. */
  attributes: string
  /**
   * Turns the arguments into query parameters. An argument that was not given yields an empty
   * text, which is left to `queryOf`.
   */
  filters?(args: JsonObject): Record<string, string>
}

/** A tool that returns the newest rows of the list with its name. */
const listTool = (
  name: string,
  { title, description, properties, attributes, filters }: List,
): FinanceTool => ({
  listed: readTool(name, { title, description, properties: { ...properties, limit: LIMIT_PROP } }),
  // The name does three jobs: 'customers' is the tool's name, the path `/customers` and the key of
  // the result. Renaming a tool here would therefore also change the address it calls.
  async run({ get }, args, signal) {
    // The limit is sent as the page size, so the reply needs no cutting afterwards and no second
    // page is read.
    const query = queryOf({ 'page[size]': limitOf(args), ...filters?.(args) })
    return { [name]: rowsOf(await get(`/${name}${query}`, signal), attributes) }
  },
})

const stores: FinanceTool = {
  listed: readTool('stores', {
    title: 'Lemon Squeezy stores and revenue',
    description:
      'Lemon Squeezy stores with their revenue: total sales and revenue, and sales and revenue over the last 30 days (cents, plus formatted). Use for "how much did I make on Lemon Squeezy".',
  }),
  run: async ({ get }, _args, signal) => ({
    stores: rowsOf(
      await get('/stores', signal),
      'name domain currency total_sales total_revenue thirty_day_sales thirty_day_revenue',
    ),
    note: 'Revenue is in cents of the store currency.',
  }),
}

/**
 * Product and variant sit one level deeper, in `first_order_item`, where `pick` on the attributes
 * does not reach. An order is thus described by its first item only.
 */
function orderOf({ id, attributes }: JsonObject) {
  const item = asObject(asObject(attributes)?.first_order_item)
  return {
    id,
    ...pick(attributes, ORDER_KEYS),
    ...presentFields({ product: textOf(item?.product_name), variant: textOf(item?.variant_name) }),
  } as JsonObject
}

/**
 * Either sign is enough: a `next` link, or a last page beyond this one. With `lastPage` 3, page 2
 * goes on and page 3 does not. A reply with neither sign ends the paging.
 */
function hasNextPage(body: JsonObject, page: number): boolean {
  const { lastPage } = asObject(asObject(body.meta)?.page) ?? {}
  return Boolean(asObject(body.links)?.next) || (typeof lastPage === 'number' && page < lastPage)
}

const orders: FinanceTool = {
  listed: readTool('orders', {
    title: 'Lemon Squeezy orders',
    description:
      'Recent Lemon Squeezy orders, newest first: order number, customer, product, total, status (paid, refunded, ...) and date.',
    properties: {
      days: DAYS_PROP,
      status: { type: 'string', enum: ORDER_STATUSES, description: 'Only orders with this status.' },
      email: textProperty('Only orders from this customer email.'),
      limit: LIMIT_PROP,
    },
  }),
  async run({ get, now }, args, signal) {
    const [days, status, email] = [daysOf(args), textOf(args.status, 20), textOf(args.email, 200)]
    // An email alone does not start a count, since Lemon Squeezy filters by it. Days and status
    // are checked on the rows after they arrive, so they call for full pages rather than pages of
    // the limit's size.
    const counts = days !== undefined || status !== ''
    const limit = limitOf(args)
    const since = days === undefined ? 0 : now() - days * DAY_MS
    // Without days every order passes. With days, a date that cannot be parsed gives NaN, which
    // fails the comparison, so such an order is left out and also ends the paging.
    const isInTime = ({ created_at }: JsonObject) => !days || Date.parse(String(created_at)) >= since
    // Reading stops at the first page with an order outside the period, since the pages after it
    // hold only older ones. With 7 days, a page that has one order from 8 days ago is the last one
    // read. An empty page ends it too. Status plays no part here: a page without any match may be
    // followed by one with several.
    const { rows: all, isCut } = await readPages(1, counts, async (page) => {
      const query = queryOf({
        'page[size]': counts ? COUNT_PAGE_SIZE : limit,
        'filter[user_email]': email,
        'page[number]': page > 1 ? page : undefined,
      })
      const body = asObject(await get(`/orders${query}`, signal)) ?? {}
      const rows = objectsOf(body.data).map(orderOf)
      // The list comes newest first.
      const goesOn = rows.length > 0 && rows.every(isInTime) && hasNextPage(body, page)
      return { rows, next: goesOn ? page + 1 : undefined }
    })
    // The last page read can mix orders inside and outside the period, so the time is checked
    // again for each row.
    const rows = all.filter((order) => isInTime(order) && (!status || order.status === status))
    // An empty status becomes undefined, so that `definedFields` can leave it out of what the
    // count is said to cover.
    const counted = counts ? definedFields({ days, status: status || undefined }) : undefined
    // `read` is the number of orders looked at, before filtering, and can be larger than the
    // number of `rows`.
    return countedRows({ what: 'orders', rows, read: all.length, isCut, limit, counted })
  },
}

const subscriptions = listTool('subscriptions', {
  title: 'Lemon Squeezy subscriptions',
  description:
    'Lemon Squeezy subscriptions, newest first: customer, product and plan, status, renewal or end date.',
  properties: {
    status: {
      type: 'string',
      enum: SUBSCRIPTION_STATUSES,
      description: 'Only subscriptions with this status.',
    },
  },
  attributes:
    'product_name variant_name user_name user_email status status_formatted renews_at ends_at trial_ends_at created_at',
  // The status goes to Lemon Squeezy as a filter, unlike in `orders`, so the limit counts matching
  // rows only.
  filters: ({ status }) => ({ 'filter[status]': textOf(status, 20) }),
})

const customers = listTool('customers', {
  title: 'Lemon Squeezy customers',
  description:
    'Lemon Squeezy customers, newest first: name, email, status, monthly recurring revenue and total revenue.',
  properties: { email: textProperty('Only the customer with this email.') },
  attributes: 'name email status country mrr_formatted total_revenue_currency_formatted created_at',
  filters: ({ email }) => ({ 'filter[email]': textOf(email, 200) }),
})

const products = listTool('products', {
  title: 'Lemon Squeezy products',
  description: 'Lemon Squeezy products: name, status and price.',
  attributes: 'name status price_formatted from_price to_price created_at',
})

export const LEMONSQUEEZY_TOOLS = [stores, orders, subscriptions, customers, products]

export class LemonSqueezySession extends FinanceKeySession {
  constructor(deps: FinanceSessionDeps) {
    // The replies follow JSON:API, which has its own media type; the session is told to ask for
    // that one.
    super(deps, {
      name: 'Lemon Squeezy',
      tools: LEMONSQUEEZY_TOOLS,
      accept: 'application/vnd.api+json',
    })
  }
}
