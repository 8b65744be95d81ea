import type { AgentSession, LiveDevServer, RunningTool } from '../../shared/coding/live-work.ts'
import type { ConnectorWriteCard, WriteFieldRow } from '../../shared/island/records.ts'
import type { PttHealth } from '../../shared/voice/ptt-notice.ts'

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

    getPttHealth?(): Promise<PttHealth>
    onPttHealth?: Subscribe<PttHealth>
    pttPillToggle?(): unknown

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
  jarnBrowserPage?: {
    enable(app: string): Promise<{ browsers: { app: string; state: string }[] }>
  }
}

export const optionalBridge = () => window as unknown as OptionalBridge
