/*
 * Sends the user's words and what came before them to a service, and turns its reply into a
 * reading of orders, names and sends. A failed reply gives null, which differs from a reading that
 * found no orders.
 */
import { ORDER_KINDS } from '../../../shared/backend/protocol/order-kinds.ts'
import type { OrdersRequest } from '../../../shared/backend/protocol/orders.ts'
import { asObject } from '../../../shared/util/json.ts'
import type { CallAsUser } from '../../backend/call-as-user.ts'
import type { ReadOrders } from './reading.ts'

const TIMEOUT_MS = 10_000
/**
 * A missing or malformed field becomes an empty list.
 */
const textsIn = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((each) => typeof each === 'string' && each.trim() !== '') : []

/** Returns the function that has the service read what the user's own words order. */
export const createOrdersReader =
  (callAsUser: CallAsUser): ReadOrders =>
  async (said, before) => {
    const request: OrdersRequest = { mode: 'orders', said: [...said], before: [...before] }
    const { ok, body } = await callAsUser('desktop-intent', request, { timeoutMs: TIMEOUT_MS })
    const { success, orders, names, sends } = asObject(body) ?? {}
    if (!ok || success !== true) return null
    const found = textsIn(orders)
    // Filtering the known kinds drops unknown and repeated ones: "run", "xyz", "run" gives just
    // "run".
    return {
      orders: ORDER_KINDS.filter((kind) => found.includes(kind)),
      names: textsIn(names),
      sends: textsIn(sends),
    }
  }
