import type { BridgeObjects } from '../../../preload/bridge.ts'

declare global {
  /** The bridge is installed before any script of Jarn's pages runs. */
  interface Window extends Readonly<BridgeObjects> {}
}
