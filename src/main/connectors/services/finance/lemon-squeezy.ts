import { asObject, type JsonObject } from '../../../../shared/util/json.ts'
import { definedFields, objectsOf, presentFields } from '../../../../shared/util/present.ts'
import { readTool, textProperty } from '../session/tool-definition.ts'
import { DAY_MS, DAYS_PROP, daysOf, LIMIT_PROP, limitOf, pick, queryOf, textOf } from './arguments.ts'
import { COUNT_PAGE_SIZE, countedRows, readPages } from './counted-pages.ts'
import {
  type FinanceApi,
  FinanceKeySession,
  type FinanceSessionDeps,
  type FinanceTool,
} from './finance-session.ts'

const ORDER_STATUSES = ['pending', 'failed', 'paid', 'refunded', 'partial_refund', 'fraudulent']
const SUBSCRIPTION_STATUSES = [
  ...['on_trial', 'active', 'paused', 'past_due', 'unpaid', 'cancelled', 'expired'],
]
const ORDER_KEYS =
  `order_number user_name user_email status total_formatted currency total refunded created_at`.split(' ')

const rowsOf = (body: unknown, attributes: string) =>
  objectsOf(asObject(body)?.data).map((row) => ({
    id: row.id,
    ...pick(row.attributes, attributes.split(' ')),
  }))

const listed = async (
  { get }: FinanceApi,
  path: string,
  attributes: string,
  query: Parameters<typeof queryOf>[0],
  signal: AbortSignal | undefined,
) => rowsOf(await get(path + queryOf(query), signal), attributes)

const stores: FinanceTool = {
  listed: readTool('stores', {
    title: 'Lemon Squeezy stores and revenue',
    description:
      'Lemon Squeezy stores with their revenue: total sales and revenue, and sales and revenue over the last 30 days (cents, plus formatted). Use for "how much did I make on Lemon Squeezy".',
  }),
  run: async (api, _args, signal) => ({
    stores: await listed(
      api,
      '/stores',
      'name domain currency total_sales total_revenue thirty_day_sales thirty_day_revenue',
      {},
      signal,
    ),
    note: 'Revenue is in cents of the store currency.',
  }),
}

function orderOf({ id, attributes }: JsonObject) {
  const item = asObject(asObject(attributes)?.first_order_item)
  return {
    id,
    ...pick(attributes, ORDER_KEYS),
    ...presentFields({ product: textOf(item?.product_name), variant: textOf(item?.variant_name) }),
  } as JsonObject
}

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
    const counts = days !== undefined || status !== ''
    const limit = limitOf(args)
    const since = days === undefined ? 0 : now() - days * DAY_MS
    const isInTime = ({ created_at }: JsonObject) => !days || Date.parse(String(created_at)) >= since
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
    const rows = all.filter((order) => isInTime(order) && (!status || order.status === status))
    const counted = counts ? definedFields({ days, status: status || undefined }) : undefined
    return countedRows({ what: 'orders', rows, read: all.length, isCut, limit, counted })
  },
}

const subscriptions: FinanceTool = {
  listed: readTool('subscriptions', {
    title: 'Lemon Squeezy subscriptions',
    description:
      'Lemon Squeezy subscriptions, newest first: customer, product and plan, status, renewal or end date.',
    properties: {
      status: {
        type: 'string',
        enum: SUBSCRIPTION_STATUSES,
        description: 'Only subscriptions with this status.',
      },
      limit: LIMIT_PROP,
    },
  }),
  run: async (api, args, signal) => ({
    subscriptions: await listed(
      api,
      '/subscriptions',
      'product_name variant_name user_name user_email status status_formatted renews_at ends_at trial_ends_at created_at',
      { 'page[size]': limitOf(args), 'filter[status]': textOf(args.status, 20) },
      signal,
    ),
  }),
}

const customers: FinanceTool = {
  listed: readTool('customers', {
    title: 'Lemon Squeezy customers',
    description:
      'Lemon Squeezy customers, newest first: name, email, status, monthly recurring revenue and total revenue.',
    properties: { email: textProperty('Only the customer with this email.'), limit: LIMIT_PROP },
  }),
  run: async (api, args, signal) => ({
    customers: await listed(
      api,
      '/customers',
      'name email status country mrr_formatted total_revenue_currency_formatted created_at',
      { 'page[size]': limitOf(args), 'filter[email]': textOf(args.email, 200) },
      signal,
    ),
  }),
}

const products: FinanceTool = {
  listed: readTool('products', {
    title: 'Lemon Squeezy products',
    description: 'Lemon Squeezy products: name, status and price.',
    properties: { limit: LIMIT_PROP },
  }),
  run: async (api, args, signal) => ({
    products: await listed(
      api,
      '/products',
      'name status price_formatted from_price to_price created_at',
      { 'page[size]': limitOf(args) },
      signal,
    ),
  }),
}

export const LEMONSQUEEZY_TOOLS = [stores, orders, subscriptions, customers, products]

export class LemonSqueezySession extends FinanceKeySession {
  constructor(deps: FinanceSessionDeps) {
    super(deps, {
      name: 'Lemon Squeezy',
      tools: LEMONSQUEEZY_TOOLS,
      accept: 'application/vnd.api+json',
    })
  }
}
