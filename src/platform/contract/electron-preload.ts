/*
 * Gives the suite's pages their bridge, with a crash that ends the page's own process.
 */
import { createElectronPage } from '../electron/page.ts'
import { installContractBridge } from './bridge.ts'

installContractBridge(createElectronPage(), () => process.crash())
