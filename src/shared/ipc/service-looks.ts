import type { LookResult, SurfaceInventory } from '../connectors/surfaces.ts'

declare module './ipc.ts' {
  interface PlainChannels {
    /** Undefined until the first inventory is built. */
    'jarn:surfaceInventory': () => SurfaceInventory | undefined
    'jarn:serviceLook': (request: { service: string; projects?: string[] }) => LookResult
    'jarn:mcpLook': (request: { service: string; ask: string }) => LookResult
  }
}
