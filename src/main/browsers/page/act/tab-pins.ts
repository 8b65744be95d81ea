import { setNewest } from '../../../../shared/util/set-newest.ts'
import type { BrowserTabRef } from '../../apple-events/targets.ts'
import type { TabIdentity } from '../../page-scripts/contract.ts'

const MAX_PINS = 32

interface TabPin {
  tab: BrowserTabRef
  identity: TabIdentity
}

export type TabPins = ReturnType<typeof createTabPins>

/** The tab in which each document was read. Pins need no expiry: the page checks the identity at every action. */
export function createTabPins() {
  const pins = new Map<string, TabPin>()
  return {
    rememberTabPin: (document: string, pin: TabPin): void => setNewest(pins, document, pin, MAX_PINS),
    tabPinFor: (document: string): TabPin | undefined => pins.get(document),
  }
}
