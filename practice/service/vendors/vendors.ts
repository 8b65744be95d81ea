import { playGoogle } from './google.ts'
import { playMicrosoft } from './microsoft.ts'
import type { PlayedVendor } from './vendor.ts'
import { playVercel } from './vercel.ts'

export const playVendors = (): PlayedVendor[] => [playGoogle(), playMicrosoft(), playVercel()]
