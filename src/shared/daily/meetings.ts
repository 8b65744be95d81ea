/** A meeting that is about to start. */
export interface HeadsUp {
  /** Identifies one occurrence of the event. */
  key: string
  title: string
  /** What the user is told, such as "Standup starts in 5 minutes." */
  line: string
  /** An ISO 8601 time. */
  startsAt: string
  /** The address of the video call. */
  joinUrl?: string
  attendees?: string[]
}

export type MeetingToPrepare = Pick<HeadsUp, 'title' | 'attendees' | 'startsAt'>

export type JoinResult = { ok: true } | { ok: false; error: string }

/** The ask comes with every answer, so that the page can run it itself. */
export type PrepBriefResult =
  { ok: true; ask: string; taskId: string } | { ok: false; ask: string; error: string }

/** How many minutes before a meeting the user can be told of it. 0 turns this off. */
export const HEADS_UP_MINUTES = [0, 1, 2, 5, 10, 15] as const
export const DEFAULT_HEADS_UP_MINUTES = 5

export interface HeadsUpSetting {
  minutes: number
  /** The system doesn't let Jarn read the calendar. */
  calendarOff: boolean
  /** The user has disconnected the calendar. */
  disconnected?: boolean
}
