/*
 * Routes an ask, finds setup steps or orders, or reads a reply, by the request's mode, for
 * signed-in users.
 */
import { findOrders } from '../../asks/orders.ts'
import { readReply } from '../../asks/reply.ts'
import { routeAsk } from '../../asks/route.ts'
import { findSetupSteps } from '../../asks/setup-steps.ts'
import { MEGABYTE, signedIn } from '../../http/endpoint.ts'
import { byMode } from '../../http/modes.ts'

export const POST = signedIn(
  byMode({ '': routeAsk, 'setup-steps': findSetupSteps, orders: findOrders, reply: readReply }),
  2 * MEGABYTE,
)
