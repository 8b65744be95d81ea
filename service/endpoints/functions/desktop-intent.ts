import { findOrders } from '../../asks/orders.ts'
import { routeAsk } from '../../asks/route.ts'
import { findSetupSteps } from '../../asks/setup-steps.ts'
import { MEGABYTE, signedIn } from '../../http/endpoint.ts'
import { byMode } from '../../http/modes.ts'

export const POST = signedIn(
  byMode({ '': routeAsk, 'setup-steps': findSetupSteps, orders: findOrders }),
  2 * MEGABYTE,
)
