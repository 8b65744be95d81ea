/*
 * Gathers the played vendors in one list. Every call runs the play functions again, so the
 * invoices of QuickBooks or the transfers of Wise belong to one list alone.
 */
import { playAppStore } from './app-store.ts'
import { playGoogle } from './google.ts'
import { playGumroad } from './gumroad.ts'
import { playLemonSqueezy } from './lemon-squeezy.ts'
import { playMicrosoft } from './microsoft.ts'
import { playQuickBooks } from './quickbooks.ts'
import type { PlayedVendor } from './vendor.ts'
import { playVercel } from './vercel.ts'
import { playWise } from './wise.ts'

export const playVendors = (): PlayedVendor[] => [
  ...[playGoogle(), playMicrosoft(), playVercel()],
  ...[playLemonSqueezy(), playGumroad(), playWise(), playAppStore(), playQuickBooks()],
]
