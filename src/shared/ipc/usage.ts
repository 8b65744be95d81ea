import type { UsageDay } from '../backend/protocol/usage.ts'

declare module './ipc.ts' {
  interface MemoryOps {
    /** The signed-in user's use by day. Without `ok`, it could not be read. */
    'jarn:usage:series': (days?: number) => { ok: boolean; days: UsageDay[] }
  }
}
