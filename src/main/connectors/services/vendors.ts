import type { VendorService, VendorServices } from '../contract/vendor-service.ts'
import { GoogleSourceSession } from './google/google-session.ts'
import { MsGraphSourceSession } from './microsoft/graph-session.ts'
import { signInMicrosoft } from './microsoft/sign-in.ts'
import { VercelSourceSession } from './vercel/vercel-session.ts'

/** The services with a client of our own, by the id of their catalog entry. */
export const VENDORS: VendorServices = new Map<string, VendorService>([
  ['google', { session: (deps) => new GoogleSourceSession(deps) }],
  ['microsoft', { session: (deps) => new MsGraphSourceSession(deps), signIn: signInMicrosoft }],
  ['vercel', { session: (deps) => new VercelSourceSession(deps) }],
])
