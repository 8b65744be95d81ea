// Run by the tests of the native helper for Windows.
import { ensureWine } from './prepare.ts'

ensureWine()
