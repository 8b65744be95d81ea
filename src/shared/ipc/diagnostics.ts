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

/** A failure reported by a page. The main process adds what else the error service needs. */
export interface PageFailure {
  surface: string
  /** The failure site; absent for uncaught errors. */
  where?: string
  level: 'fatal' | 'error' | 'warning' | 'log' | 'info' | 'debug'
  /** The error's name; absent when a plain message was reported. */
  name?: string
  message: string
  stack?: string
  data?: Record<string, unknown>
  breadcrumbs: PageBreadcrumb[]
}

export interface PageBreadcrumb {
  message: string
  level: PageFailure['level']
  /** In seconds since the epoch. */
  timestamp: number
  data?: Record<string, unknown>
}

export interface SpokenLine {
  kind: string
  text: string
  /** Whether the live voice line said it. */
  viaRealtime: boolean
}

/** The raw values of an ask. They leave the page only in a report for which the user selects them. */
export interface AskDetail {
  askId: string
  /** In ms since the epoch. */
  at: number
  source: string
  askText: string
  spoken: SpokenLine[]
  route?: string
  routeReason?: string
  /** What was known before the ask began. */
  preActivation?: unknown
  /** The app in front at each turn. */
  frontmostByTurn: string[]
  /** What was clicked and typed. */
  trace: unknown[]
  context?: { frontmost?: string; [field: string]: unknown }
  /** A JPEG data URI. */
  screenshot?: string
}

/** An optional item of a report, which the user can select. */
export interface DiagReportItem {
  id: string
  kind: 'ask-text' | 'spoken' | 'trace' | 'screenshot' | 'user-said'
  label: string
  /** ISO time. */
  at: string
  askId: string
  defaultOn: boolean
  thumbnail?: string
}

/** What the user sees before they send a report. */
export interface DiagReportPreview {
  summary: string
  events: number
  windowMinutes: number
  /** What no report ever carries. */
  excluded: readonly string[]
  contents: DiagReportItem[]
  /** The data that is always sent. */
  bundle: unknown
}

export interface DiagReportOptions {
  note: string
  userSaidInstead: string
  /** The items that the user selected. Nothing else of an ask is sent. */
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
  /** It was not sent: its file is in the logs folder, and was shown to the user. */
  saved?: boolean
  error?: 'not-configured' | 'no-identity' | 'not-saved' | 'too-large' | 'http' | 'network'
  reason?: string
}

declare module './ipc.ts' {
  interface PlainChannels {
    'jarn:trace:clock': (probe: ClockProbe) => ClockReply
    'jarn:trace:clockAlign': (report: ClockAlignment) => unknown
    'jarn:trace:spans': (batch: unknown) => { accepted: number; dropped: number }
  }
  interface MemoryOps {
    'jarn:track': (request: TrackRequest) => void
    'jarn:track:person': (properties: Record<string, unknown>) => void
    'jarn:failure': (failure: PageFailure) => void
    'jarn:diag:collect:reply': (reply: { reqId: string; detail: unknown }) => void
    'jarn:diag:prepare': () => DiagReportPreview
    'jarn:diag:submit': (options: DiagReportOptions) => DiagReportResult
  }
  interface MemoryEvents {
    /** Asks the page for the raw values behind these asks. */
    'jarn:diag:collect': (request: { reqId: string; askIds: string[] }) => void
  }
}
