import type {
  EventRow,
  MemoryRow,
  ServiceRow,
  Situation,
  ThreadEntry,
} from '../../../shared/loop/situation.ts'
import type { TabBarPlace } from '../../desktop/terminals/tabs/tab-row.ts'
import type { Inventory, TerminalTab } from '../loop/checks/probe/target-probe.ts'

export interface LoopFront {
  app: string
  /** The bundle id on macOS, the executable's file name on Windows. */
  bundle?: string
  pid?: number
  windowId?: number
  title?: string
  url?: string
}

export interface LoopWindow {
  id: number
  pid: number
  app: string
  bundle?: string
  title: string
  onScreen: boolean
  z: number
  x: number
  y: number
  w: number
  h: number
  display: number
  overlay?: true
  minimized?: true
}

export interface LoopInventory extends Inventory {
  windows: LoopWindow[]
  apps: { name: string }[]
}

export interface TermTabRow extends TerminalTab {
  title?: string
  cwd?: string
  agent?: string | null
  /** The first process of the tab. */
  shellPid?: number
  bar?: TabBarPlace
}

export interface AgentSessionReading {
  sessionId: string
  /** The coding agent's kind. */
  agent: string
  state: string
  app?: string
  title?: string
  cwd?: string
  project?: string
  model?: string
  tty?: string
  doing?: string
  /** What it wants to know from the user. */
  asks?: string
  titleStale?: boolean
  startedAt?: number
}

export interface CalendarEvent {
  id: string
  title: string
  /** In milliseconds since 1970. */
  start: number
  end: number
  allDay?: boolean
  attendees?: string[]
  video?: EventRow['video']
}

export interface RecentLink {
  url: string
  title?: string
  aliases?: string
  name?: string
  visits?: number
  lastMs?: number
  /** A date, YYYY-MM-DD. */
  lastVisit?: string
  browser?: string
}

export type Reading<Value> = Value | null | undefined | Promise<Value | null | undefined>

/** Any reader may be absent, return nothing, throw or hang. */
export interface SituationReaders {
  front?(): Reading<LoopFront>
  inventory?(): Reading<LoopInventory>
  screenText?(): Reading<string>
  frame?(): Reading<string>
  termTabs?(): Reading<TermTabRow[]>
  shellTabs?(): Reading<TermTabRow[]>
  agentSessions?(): Reading<AgentSessionReading[]>
  events?(fromMs: number, toMs: number): Reading<CalendarEvent[]>
  inMeeting?(): Reading<boolean>
  thread?(count: number): Reading<ThreadEntry[]>
  memory?(query: string): Reading<{ always: string[]; rows: MemoryRow[] }>
  services?(): Reading<ServiceRow[]>
  terminalTail?(): Reading<{ text: string }>
  git?(): Reading<Situation['git']>
  location?(): Reading<unknown>
  installedApps?(): Reading<readonly string[]>
  recentLinks?(): Reading<RecentLink[]>
  /** App knowledge and the user's skills, which depend on the app in front. */
  context?(): Reading<{ knowledge?: unknown; user_skills?: unknown }>
}
