/*
 * Starts the bridge on a Chromium page as soon as it loads.
 */
import { createChromiumPage } from '../platform/chromium/page.ts'
import { installBridge } from './bridge.ts'

installBridge(createChromiumPage())
