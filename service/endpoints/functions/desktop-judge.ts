import { signedIn } from '../../http/endpoint.ts'
import { Refusal } from '../../http/refusal.ts'

/** The service has no verdict provider. On this reply the application judges by its own rules. */
export const POST = signedIn(() => {
  throw new Refusal(503, 'unconfigured', 'No verdict provider is set.')
})
