import type { SurfaceInventory } from '../connectors/surfaces.ts'

declare module './ipc.ts' {
  interface PlainChannels {
    /** Undefined until the first inventory is built. */
    'jarn:surfaceInventory': () => SurfaceInventory | undefined
  }
}
