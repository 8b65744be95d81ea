/*
 * Exposes the Chromium page endpoint to the contract's checks.
 */
import { createChromiumPage } from '../chromium/page.ts'
import { installContractBridge } from './bridge.ts'

installContractBridge(createChromiumPage())
