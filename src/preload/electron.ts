/*
 * Builds the Electron page and installs the bridge with it.
 */
import { createElectronPage } from '../platform/electron/page.ts'
import { installBridge } from './bridge.ts'

installBridge(createElectronPage())
