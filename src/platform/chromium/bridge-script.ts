import type { SystemName } from '../operating-system.ts'

/** What the bridge in a page is told by the host. The script holds it in a closure, which the page can't reach. */
export interface BridgeSettings {
  secret: string
  port: number
  bootArguments: readonly string[]
  systemName: SystemName
}

/** The built bridge as a script for one window's own documents, not for the frames within them. */
export function bridgeScript(bundle: string, settings: BridgeSettings): string {
  return `if (parent === top && location.protocol !== 'about:') (function (jarnBridge) {
'use strict'
${bundle}
})(${JSON.stringify(settings)})`
}
