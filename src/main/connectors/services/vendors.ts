import type { VendorServices } from '../contract/vendor-service.ts'
import { GoogleSourceSession } from './google/google-session.ts'

/** The services with a client of our own, by the id of their catalog entry. */
export const VENDORS: VendorServices = new Map([
  ['google', { session: (deps) => new GoogleSourceSession(deps) }],
])
