/*
 * Gives three Gumroad tools, for products, subscribers and sales, to a session opened with a key.
 * Their requests all go through `read`, which turns a reply marked as failed into a ToolFailure,
 * so the tools can take what it returns as an answer. Rows are cut down to fixed lists of keys
 * before they are returned. Subscribers and sales accept a product by name or id and resolve it
 * through `productId` first, at the cost of one extra request. Sales alone are read page by page.
 */
import { asObject, type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import { ToolFailure } from '../session/failures.ts'
import { readTool, textProperty } from '../session/tool-definition.ts'
import { DAY_MS, DAYS_PROP, daysOf, isoDay, LIMIT_PROP, limitOf, pick, queryOf, textOf } from './arguments.ts'
import { countedRows, readPages } from './counted-pages.ts'
import {
  type FinanceApi,
  FinanceKeySession,
  type FinanceSessionDeps,
  type FinanceTool,
} from './finance-session.ts'

/**
 * `productId` searches rows already cut down to these keys, so `id` and `name` must stay in the
 * list or no product can be found.
 */
const PRODUCT_KEYS =
  'id name formatted_price price currency published is_tiered_membership sales_count sales_usd_cents'.split(
    ' ',
  )
const SUBSCRIBER_KEYS = 'user_email status created_at cancelled_at ended_at recurrence'.split(' ')
const SALE_KEYS =
  'created_at product_name formatted_display_price price currency_symbol email full_name quantity refunded partially_refunded chargedback subscription_id'.split(
    ' ',
  )
/**
 * The key is sent back to Gumroad in `page_key`, so this limit has to stay above the length of the
 * keys it hands out.
 */
const MAX_PAGE_KEY_CHARS = 400

/** Gumroad also tells of a failure in a reply that looks like a success. */
async function read({ get }: FinanceApi, path: string, signal: AbortSignal | undefined): Promise<JsonObject> {
  // A reply that is no object becomes an empty one and passes the check below, because its
  // `success` is undefined and not false.
  const body = asObject(await get(path, signal)) ?? {}
  if (body.success !== false) return body
  throw new ToolFailure(`Gumroad answered: ${textOf(body.message) || 'that did not work.'}`)
}

const productsOf = async (api: FinanceApi, signal: AbortSignal | undefined) =>
  objectsOf((await read(api, '/products', signal)).products).map((product) => pick(product, PRODUCT_KEYS))

/** Finds a product by its id, its name or a part of its name. */
async function productId(api: FinanceApi, named: string, signal: AbortSignal | undefined): Promise<string> {
  const all = await productsOf(api, signal)
  const wanted = named.toLowerCase()
  const nameOf = ({ name }: JsonObject) => textOr(name, '').toLowerCase()
  // The order matters: with products "Pro Plus" and "Pro", asking for "pro" finds "Pro" by its
  // whole name, though "Pro Plus" comes first and contains it. The id must match in case; names
  // need not. Among several partial matches the first in Gumroad's order wins.
  const found =
    all.find(({ id }) => id === named) ??
    all.find((product) => nameOf(product) === wanted) ??
    all.find((product) => nameOf(product).includes(wanted))
  if (!found) throw new ToolFailure(`Gumroad has no product called ${named}.`)
  return String(found.id)
}

const products: FinanceTool = {
  listed: readTool('products', {
    title: 'Gumroad products',
    description:
      'Gumroad products with their price, and how often and for how much each has sold. Use for "which product sells best".',
  }),
  run: async (api, _args, signal) => ({ products: await productsOf(api, signal) }),
}

const subscribers: FinanceTool = {
  listed: readTool('subscribers', {
    title: 'Gumroad subscribers',
    description: 'The active subscribers of one Gumroad membership product, and how many there are.',
    properties: { product: textProperty("The product's name or id."), limit: LIMIT_PROP },
    required: ['product'],
  }),
  async run(api, args, signal) {
    const product = textOf(args.product)
    if (!product) throw new ToolFailure('Say which Gumroad membership product to read.')
    const id = await productId(api, product, signal)
    const body = await read(api, `/products/${encodeURIComponent(id)}/subscribers`, signal)
    const all = objectsOf(body.subscribers)
    // The limit shortens only the list. With 40 rows in the reply and a limit of 10, `count` is 40
    // and ten rows are returned.
    const shown = all.slice(0, limitOf(args)).map((each) => pick(each, SUBSCRIBER_KEYS))
    return { product, count: all.length, subscribers: shown }
  },
}

const sales: FinanceTool = {
  listed: readTool('sales', {
    title: 'Gumroad sales',
    description:
      'Gumroad sales, newest first: product, price, buyer and date. With `days` it also counts them. Use for "how many sales this week".',
    properties: {
      days: DAYS_PROP,
      email: textProperty('Only sales to this email.'),
      product: textProperty('Only sales of this product, by its name or id.'),
      limit: LIMIT_PROP,
    },
  }),
  async run(api, args, signal) {
    const days = daysOf(args)
    const product = textOf(args.product)
    // Built once before the paging, so the pages share one start date and the product is looked up
    // a single time. Without a product the `&&` stops at the empty text and no lookup is made.
    const filters = {
      after: days ? isoDay(api.now() - days * DAY_MS) : undefined,
      email: textOf(args.email, 200),
      product_id: product && (await productId(api, product, signal)),
    }
    // Paging starts with an empty key, and each reply names the key of the next page. An empty or
    // missing key becomes undefined, which tells `readPages` that there is no further page.
    const { rows, isCut } = await readPages('', days !== undefined, async (pageKey) => {
      const body = await read(api, `/sales${queryOf({ ...filters, page_key: pageKey })}`, signal)
      const next = textOf(body.next_page_key, MAX_PAGE_KEY_CHARS) || undefined
      return { rows: objectsOf(body.sales).map((sale) => pick(sale, SALE_KEYS)), next }
    })
    // Gumroad applies the filters itself, so the rows read and the rows that match are the same
    // number.
    const counted = countedRows({
      what: 'sales',
      rows,
      read: rows.length,
      isCut,
      limit: limitOf(args),
      counted: days ? { days } : undefined,
    })
    // The note comes after the spread so that it replaces the one from `countedRows`, whose text
    // is joined on when there is one.
    return { ...counted, note: ['price is in cents.', counted.note].filter(Boolean).join(' ') }
  },
}

export const GUMROAD_TOOLS = [products, subscribers, sales]

export class GumroadSession extends FinanceKeySession {
  constructor(deps: FinanceSessionDeps) {
    super(deps, { name: 'Gumroad', tools: GUMROAD_TOOLS })
  }
}
