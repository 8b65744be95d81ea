import type { AskVia, LoopPlace, PendingConfirm } from './request.ts'

export const SITUATION_PARTS = [
  'front',
  'screen_text',
  'frame',
  'inventory',
  'sessions',
  'calendar',
  'meeting',
  'thread',
  'memory',
  'services',
] as const
type SituationPart = (typeof SITUATION_PARTS)[number]

/** The short id of a window, tab or session: w1, t12, s3. */
export const SITUATION_ID = /^[wts]\d+$/

export interface ManifestEntry {
  part: SituationPart
  ok: boolean
  ms: number
  why?: 'unavailable' | 'error' | 'timeout'
}

export interface WindowRow {
  id: string
  app: string
  title: string
  on_screen: boolean
  front?: true
  screen_top?: true
  vis?: 'front' | 'visible' | 'partial'
}

export interface TabRow {
  id: string
  app: string
  window: number
  title: string
  active: boolean
  url?: string
}

export interface SessionRow {
  id: string
  /** "shell", or the coding agent's kind. */
  kind: string
  app: string
  state: string
  title?: string
  cwd?: string
  project?: string
  front?: true
  window?: string
  left?: string
  right?: string
  doing?: string
  /** What the coding agent wants to know from the user. */
  asks?: string
  title_stale?: true
  model?: string
  cli?: string
  age_min?: number
}

export interface EventRow {
  id: string
  title: string
  start: string
  end: string
  attendees?: string[]
  video?: { provider: string; url: string }
}

export interface ServiceRow {
  id: string
  name: string
  write: boolean
  /** The service's tools that fit the ask. */
  hot: string[]
  inputs?: Record<string, string>
}

export interface MemoryRow {
  id: string
  text: string
}

export interface SkillRow {
  app: string
  id: string
  verbs: string[]
  open: boolean
}

export interface ThreadStep {
  tool: string
  target?: string
  state: string
  sent?: string
  /**
   * What a command, a service, a fetched page or a file returned, and what any step read for an ask that waits for the
   * user.
   */
  read?: string
  /** The same of a change, such as both paths of a move. */
  did?: string
}

/** An earlier ask, as later planners see it. */
export interface ThreadEntry {
  ask_id: string
  at: string
  said: string
  /** What of it the user typed or accepted themselves, where that isn't all. */
  own?: string
  /** The id of the ask that this one followed. */
  follows?: string
  status: string
  steps: ThreadStep[]
  outputs: { id: string; kind: string; title: string; chars: number }[]
  spoken?: string
  answer?: string
  /** What the answer showed beside its text, in JSON. */
  visuals?: string
  links?: string[]
  question?: string
  /** The question came before the planner had planned all of the ask. */
  unfinished?: true
  offered?: string[]
  focus?: { id: string; phrase?: string }[]
}

/** Something that the conversation is about. */
export interface FocusItem {
  id: string
  ask_id: string
  phrase?: string
  about?: string
  recency: number
  latest?: true
  order?: number
  earlier?: true
}

export interface SituationAsk {
  said: string
  own?: string
  via: AskVia
  reading?: string
  pointing?: true
  follows?: string
  pending_confirm?: PendingConfirm
}

export type TrimmedList = 'thread' | 'tabs' | 'windows' | 'sessions' | 'services' | 'apps' | 'memory'

/** What the planner is told about the user's surroundings when an ask starts. */
export interface Situation {
  v: 1
  ask_id: string
  now: string
  tz?: string
  /** Missing only in the reduced situations of the quick lanes. */
  today?: string
  ask: SituationAsk
  front: { app: string; window?: string; title?: string; url?: string }
  windows: WindowRow[]
  tabs: TabRow[]
  sessions: SessionRow[]
  apps: string[]
  bg_apps?: string[]
  /** Installed apps that are not running: those that the ask names, or all when it names none. */
  installed_apps?: string[]
  recent_links?: { url: string; title?: string }[]
  calendar: { now?: EventRow; next?: EventRow }
  in_meeting?: true
  thread: ThreadEntry[]
  /** What the user wants with every ask, such as rules, a diet and how to answer. No size limit cuts it. */
  always?: string[]
  memory: MemoryRow[]
  services: ServiceRow[]
  tools: string[]
  manifest: ManifestEntry[]
  os?: string
  means?: { read: string[]; act: string[]; budget_s: number }
  /** How many rows were dropped from each list. */
  more?: Partial<Record<TrimmedList, number>>
  /** The user's saved workspaces, scheduled jobs, timers and reminders, a line for each. */
  saved?: string[]
  habits?: string
  threads?: string
  skills?: SkillRow[]
  user_skills?: { name: string; content: string }[]
  knowledge?: string
  ai_env?: string
  near_names?: { heard: string; candidates: { name: string; kind?: string }[] }[]
  focus?: FocusItem[]
  places?: LoopPlace[]
  git?: { branch: string; dirty: boolean; repo?: string }
  terminal_tail?: string
  meta?: { tz?: string; locale?: string; city?: string }
  location?: { city?: string; region?: string; country?: string }
  screen_text?: string
  frame?: string
}
