/*
 * Has a fast model read which kinds of order the user's words contain, together with names and
 * things to send. findOrders checks the request and opens the model; readOrders does the reading
 * and can also be called with a model that is already open.
 */
import { z } from 'zod'
import { ORDER_KINDS } from '../../src/shared/backend/protocol/order-kinds.ts'
import { type OrdersReading, OrdersRequest } from '../../src/shared/backend/protocol/orders.ts'
import { check, json } from '../http/endpoint.ts'
import type { ModeHandler } from '../http/modes.ts'
import { finished } from '../http/streamed-reply.ts'
import { section } from '../model/blocks.ts'
import { type Model, openModel } from '../model/model.ts'
import type { ModelChoice } from '../model/models.ts'
import { outputFormat, readWith, writeStructured } from '../model/structured.ts'
import { ORDERS_PROMPT } from '../prompts/orders.ts'

/**
 * The enum limits orders to the known kinds. All three lists are required, and are empty when the
 * words hold nothing of the sort.
 */
const Orders = z
  .object({ orders: z.array(z.enum(ORDER_KINDS)), names: z.array(z.string()), sends: z.array(z.string()) })
  .meta({ title: 'orders' })
const format = outputFormat(Orders)

/** Users wait for these readings, whichever model they chose for their answers. */
export const READING_MODEL: ModelChoice = { tier: 'fast', ignoreUserTier: true, thinking: 'least' }

type Words = Pick<OrdersRequest, 'said' | 'before'>

/**
 * Earlier words get a section of their own only when there are some: a missing and an empty
 * "before" lead to the same message.
 */
export async function readOrders(model: Model, { said, before = [] }: Words): Promise<OrdersReading> {
  // Nothing is streamed here; the caller gets the value once it is complete.
  const { value } = await finished(
    writeStructured(model, {
      system: [ORDERS_PROMPT],
      messages: [
        {
          role: 'user',
          content: [...(before.length > 0 ? [section('before', before)] : []), section('said', said)],
        },
      ],
      format,
      maxTokens: 500,
      read: readWith(Orders),
    }),
  )
  return value
}

/** Names what the user's own words order. */
export const findOrders: ModeHandler = async (body, call, service) => {
  const words = check(OrdersRequest, body)
  return json({ success: true, ...(await readOrders(openModel(call, service, READING_MODEL), words)) })
}
