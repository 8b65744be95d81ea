import { routeAsk } from '../../asks/route.ts'
import { MEGABYTE, signedIn } from '../../http/endpoint.ts'
import { byMode } from '../../http/modes.ts'

export const POST = signedIn(byMode({ '': routeAsk }), 2 * MEGABYTE)
