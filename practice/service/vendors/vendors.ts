import { playGoogle } from './google.ts'
import type { PlayedVendor } from './vendor.ts'

export const playVendors = (): PlayedVendor[] => [playGoogle()]
