import type { LiveDevServer, RunningTool } from '../../shared/coding/live-work.ts'

type Subscribe<T> = (callback: (value: T) => void) => () => void

/**
 * Bridge members that the island calls when the bridge offers them. Each area that adds its members to the
 * bridge removes them here and lets the callers read `window`.
 */
export interface OptionalBridge {
  jarn: { getDevServers?(): Promise<LiveDevServer[]> }
  jarnIsland: {
    onRunningTools?: Subscribe<RunningTool[]>
    onDevServers?: Subscribe<LiveDevServer[]>
    onDevServerReady?: Subscribe<{ url: string; port: number }>
    getLiveSiteIcon?(url: string): Promise<string | null>
    openDevServer?(url: string): Promise<unknown>
    suggestPrompt?(prompt: string, sessionId: string): Promise<{ ok: boolean }>
  }
}

export const optionalBridge = () => window as unknown as OptionalBridge
