/**
 * Bridge members that the island calls when the bridge offers them. Each area that adds its members to the
 * bridge removes them here and lets the callers read `window`.
 */
export interface OptionalBridge {
  jarnIsland: {
    suggestPrompt?(prompt: string, sessionId: string): Promise<{ ok: boolean }>
  }
}

export const optionalBridge = () => window as unknown as OptionalBridge
