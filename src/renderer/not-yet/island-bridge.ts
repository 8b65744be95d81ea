import type { AgentSession, LiveDevServer, RunningTool } from '../../shared/coding/live-work.ts'
import type { ConnectorWriteCard, WriteFieldRow } from '../../shared/island/records.ts'

type Subscribe<T> = (callback: (value: T) => void) => () => void
type Outcome = Promise<{ ok: boolean; error?: string }>

/**
 * Bridge members that the island calls when the bridge offers them. Each area that adds its members to the
 * bridge removes them here and lets the callers read `window`.
 */
export interface OptionalBridge {
  jarn: {
    localAccessAllow?(service: string): Outcome
  }
  jarnIsland: {
    mailboxAnswer?(taskId: string, text: string): Promise<{ delivered: boolean; detail?: string }>

    onTour?: Subscribe<string | null>
    onTourDemo?: Subscribe<boolean>

    onBackgroundTasks?: Subscribe<unknown[]>

    onAgentSessions?: Subscribe<AgentSession[]>
    onRunningTools?: Subscribe<RunningTool[]>
    onDevServers?: Subscribe<LiveDevServer[]>
    onDevServerReady?: Subscribe<{ url: string; port: number }>
    getLiveSiteIcon?(url: string): Promise<string | null>
    openDevServer?(url: string): Promise<unknown>
    suggestPrompt?(prompt: string, sessionId: string): Promise<{ ok: boolean }>
  }
  jarnConnectors?: {
    connect?(service: string): Outcome
    allowHold?(parkId: string): Outcome
    dropParked?(parkId: string, reason: 'cancel'): Promise<unknown>
    editWrite?(
      cardId: string,
      edits: { path: WriteFieldRow['path']; value: string }[],
    ): Promise<{ ok: true; card: ConnectorWriteCard } | { ok: false; error: string }>
    openWindow?(): unknown
    closeWindow?(): unknown
    onWindowVisible?: Subscribe<boolean>
  }
}

export const optionalBridge = () => window as unknown as OptionalBridge
