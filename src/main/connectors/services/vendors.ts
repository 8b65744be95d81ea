import type { VendorService, VendorServices } from '../contract/vendor-service.ts'
import { AppStoreSourceSession } from './app-store/app-store-session.ts'
import { checkAppStoreKey } from './app-store/check-key.ts'
import { checkChargebeeKey } from './chargebee/check-key.ts'
import { GumroadSession } from './finance/gumroad.ts'
import { LemonSqueezySession } from './finance/lemon-squeezy.ts'
import { WiseSession } from './finance/wise.ts'
import { GoogleSourceSession } from './google/google-session.ts'
import { MsGraphSourceSession } from './microsoft/graph-session.ts'
import { signInMicrosoft } from './microsoft/sign-in.ts'
import { QuickBooksSession } from './quickbooks/quickbooks-session.ts'
import { signInQuickBooks } from './quickbooks/sign-in.ts'
import { VercelSourceSession } from './vercel/vercel-session.ts'

/** The services with a client or a key check of our own, by the id of their catalog entry. */
export const VENDORS: VendorServices = new Map<string, VendorService>([
  ['google', { session: (deps) => new GoogleSourceSession(deps) }],
  ['microsoft', { session: (deps) => new MsGraphSourceSession(deps), signIn: signInMicrosoft }],
  ['vercel', { session: (deps) => new VercelSourceSession(deps) }],
  ['appstoreconnect', { session: (deps) => new AppStoreSourceSession(deps), checkKey: checkAppStoreKey }],
  ['chargebee', { checkKey: checkChargebeeKey }],
  ['lemonsqueezy', { session: (deps) => new LemonSqueezySession(deps) }],
  ['gumroad', { session: (deps) => new GumroadSession(deps) }],
  ['wise', { session: (deps) => new WiseSession(deps) }],
  ['quickbooks', { session: (deps) => new QuickBooksSession(deps), signIn: signInQuickBooks }],
])
