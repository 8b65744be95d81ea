/** One state of the screen. Repeated observations of it are merged. */
export interface ScreenTimelineEntry {
  id: string
  /** When it was first seen. */
  at: number
  lastSeen: number
  /** How many observations it merges. */
  seen: number
  app: string
  bundle?: string
  /** The window's title. */
  window?: string
  url?: string
  /** Short texts of what the screen showed. */
  digest: string[]
  /** How many rows the first observation had. */
  count: number
  key: string
  /** The smallest hashes of the rows, for comparing states. */
  sketch: number[]
  /** How it differs from the state before. */
  change?: string
  observationIds?: string[]
  /** A thumbnail is stored. */
  thumb?: true
}

/** The start or the end of a task. */
export interface TimelineMark {
  kind: 'start' | 'end'
  taskId: string
  at: number
  /** The newest entry at that time. */
  entryId?: string
}

export interface TimelineSettings {
  enabled: boolean
  /** Lower-case app names and bundle ids that are never recorded. */
  denylist: string[]
}

export interface TimelineQuery {
  /** A time, a number of seconds ago, or a text such as "15 min ago". */
  since?: number | string
  /** Words that must all appear. */
  query?: string
  last_n?: number
}
