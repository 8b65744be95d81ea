/** How far the main process's clock is ahead of the page's. */
export interface ClockAlignment {
  offsetMs: number
  uncertaintyMs: number
  rttMs: number
  /** The pings that were answered. */
  samples: number
}

export interface ClockProbe {
  t0: number
}

export interface ClockReply {
  mainMs?: number
  /** False when the main process is not tracing. */
  enabled?: boolean
}

/** A page's analytics event. */
export interface TrackRequest {
  event: string
  props?: Record<string, unknown>
}

export interface DiagReportOptions {
  note: string
  userSaidInstead: string
  /** The items that the user left ticked; nothing else of an ask goes with the report. */
  include: string[]
}

export interface DiagReportResult {
  ok: boolean
  events: number
  bytes: number
  status?: number
  dropped?: number
  id?: string
  expiresAt?: string
  error?: 'not-configured' | 'no-identity' | 'too-large' | 'http' | 'network'
  reason?: string
}

declare module './ipc.ts' {
  interface IpcOps {
    'jarn:trace:clock': (probe: ClockProbe) => ClockReply
    'jarn:trace:clockAlign': (report: ClockAlignment) => unknown
    'jarn:trace:spans': (batch: unknown) => { accepted: number; dropped: number }
    'jarn:track': (request: TrackRequest) => void
    'jarn:diag:collect:reply': (reply: { reqId: string; detail: unknown }) => void
    'jarn:diag:submit': (options: DiagReportOptions) => DiagReportResult
  }
  interface IpcEvents {
    /** Asks the page for the raw values behind these asks. */
    'jarn:diag:collect': (request: { reqId: string; askIds: string[] }) => void
  }
}
