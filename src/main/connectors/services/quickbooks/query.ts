/*
 * Builds the one select statement that the QuickBooks query tool sends. The kind must come from a
 * fixed list, while the filter and the sort field are free text that is checked and then put in
 * unchanged. An argument that is given but can't be used throws, so a filter is never dropped
 * silently.
 */
import { clamp } from '../../../../shared/util/clamp.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { oneOf } from '../../../../shared/util/json.ts'
import { ToolFailure } from '../session/failures.ts'

/** Lists without a date of their own. All other kinds are transactions. */
const LIST_KINDS = ['Customer', 'Vendor', 'Item', 'Account'] as const

export const QUICKBOOKS_ENTITIES = [
  ...LIST_KINDS,
  ...(['Invoice', 'Payment', 'Estimate', 'SalesReceipt', 'CreditMemo', 'RefundReceipt'] as const),
  ...(['Bill', 'BillPayment', 'Purchase', 'PurchaseOrder', 'VendorCredit'] as const),
  ...(['Deposit', 'Transfer', 'JournalEntry', 'TimeActivity'] as const),
]

export const DEFAULT_ROWS = 25
export const MAX_ROWS = 100
const MAX_FRAGMENT_CHARS = 300
/** Could end the condition and begin another part of the statement. */
const UNSAFE = /[;\\`"]|--|\/\*|\b(?:select|from|startposition|maxresults|orderby|where|order\s+by)\b/i
/**
 * One field name, with a direction if wanted. `TxnDate DESC` passes, and `TxnDate DESC, Id` fails
 * at the comma.
 */
const ORDER = /^[a-z][\w.]{0,60}(?:\s+(?:asc|desc))?$/i

/** Returns the text when it can stand in a statement as it is. */
export function safeQueryFragment(value: unknown, kind: 'where' | 'order'): string | undefined {
  const text = typeof value === 'string' ? value.trim() : ''
  if (!text || text.length > MAX_FRAGMENT_CHARS || UNSAFE.test(text)) return undefined
  // An even number of pieces means an odd number of quotes, so a text is left open. `Name = 'a`
  // splits into 2 and is refused; `Balance > '0'` splits into 3 and passes.
  if (text.split("'").length % 2 === 0) return undefined
  return kind === 'where' || ORDER.test(text) ? text : undefined
}

/**
 * Tells an argument left out from one that was refused, as both give undefined above.
 */
const isGiven = (value: unknown) => value !== undefined && value !== null && value !== ''

/** Throws a sentence for the model when an argument can't be used. */
export function buildQuickBooksQuery({ entity: asked, where, order_by, max }: JsonObject): string {
  const entity = oneOf(QUICKBOOKS_ENTITIES, asked)
  if (!entity) throw new ToolFailure(`Pick one of: ${QUICKBOOKS_ENTITIES.join(', ')}.`)
  const filter = safeQueryFragment(where, 'where')
  if (isGiven(where) && !filter)
    throw new ToolFailure(
      "That filter is not one Jarn can pass to QuickBooks. Use a simple condition like Balance > '0'.",
    )
  const order = safeQueryFragment(order_by, 'order')
  if (isGiven(order_by) && !order) throw new ToolFailure('Sort by one field, like TxnDate DESC.')
  const isList = (LIST_KINDS as readonly string[]).includes(entity)
  const newestFirst = isList ? 'MetaData.LastUpdatedTime DESC' : 'TxnDate DESC'
  return [
    `select * from ${entity}`,
    filter && `where ${filter}`,
    `orderby ${order ?? newestFirst}`,
    `maxresults ${rowsOf(max)}`,
  ]
    .filter(Boolean)
    .join(' ')
}

export function rowsOf(max: unknown): number {
  // Text is accepted too: '30' gives 30, 500 gives 100, 0 gives 1, and 'ten' gives the default of
  // 25.
  const wanted = isGiven(max) ? Number(max) : DEFAULT_ROWS
  return Number.isFinite(wanted) ? clamp(Math.floor(wanted), 1, MAX_ROWS) : DEFAULT_ROWS
}
