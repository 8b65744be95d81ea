import { z } from 'zod'
import { text } from './common.ts'
import type { OrderKind } from './order-kinds.ts'

/** "desktop-intent" with the mode "orders": names what the user's own words order. */
export const OrdersRequest = z.object({
  mode: z.literal('orders'),
  /** The ask, those that it continues, and replies, oldest first. Nothing that was read goes along. */
  said: z.array(text).min(1),
  /** What the user said in earlier asks, oldest first. "The second one too" refers to them. */
  before: z.array(text).optional(),
})
export type OrdersRequest = z.input<typeof OrdersRequest>

export interface OrdersReading {
  orders: OrderKind[]
  /** The user's words for single things that they mean, such as "lease" or "letter.txt". */
  names: string[]
  /** Where a text that the user has may go: a `SendPlace`, or the user's word for a site or service, such as "Notion". */
  sends: string[]
}
export type OrdersReply = { success: true } & OrdersReading
