export const QUICK_IPC = { fetchJson: 'jarn:quick:fetchJson' } as const

export interface QuickFetchRequest {
  url: string
  /** How long the answer stays good. Without it the cache is neither read nor written. */
  ttlMs?: number
  timeoutMs?: number
}

export type QuickFetchFailure =
  'bad-request' | 'host-not-allowed' | 'http' | 'bad-response' | 'timeout' | 'network'

export type QuickFetchResult =
  | { ok: true; json: object; ms: number; cached: boolean }
  | { ok: false; reason: QuickFetchFailure; detail?: string; ms: number }

declare module './ipc.ts' {
  interface ConnectorsOps {
    [QUICK_IPC.fetchJson]: (request: QuickFetchRequest) => QuickFetchResult
  }
}
