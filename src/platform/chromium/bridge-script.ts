import type { SystemName } from '../operating-system.ts'

/** The host's settings for a page's bridge. The script keeps them in a closure that the page can't reach. */
export interface BridgeSettings {
  secret: string
  port: number
  bootArguments: readonly string[]
  systemName: SystemName
}

/** The page server's address for what the pages have stored, and the messages about its changes. */
export const STORAGE_PATH = '/page-storage'
export const STORAGE = { follow: 'storage-follow', change: 'storage-change' } as const

/** Wraps the built bridge in a script that runs in a window's top-level documents only. */
export function bridgeScript(bundle: string, settings: BridgeSettings): string {
  return `if (parent === top && location.protocol !== 'about:') (function (jarnBridge) {
'use strict'
${bundle}
})(${JSON.stringify(settings)})`
}
