import type { BridgeObjects } from '../../../preload/bridge.ts'

declare global {
  /** The bridge is there before any script of a page of Jarn's own. */
  interface Window extends Readonly<BridgeObjects> {}
}
