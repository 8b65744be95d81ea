import type { ActionTag } from './operations.ts'

export const NOTIFY_KINDS = ['timer', 'reminder', 'job', 'meeting'] as const
type NotifyKind = (typeof NOTIFY_KINDS)[number]

/** A notice that the user opened. */
export interface NotifyOpened {
  kind: NotifyKind
  title: string
  body: string
  /** The id of the operation that the notice is about. */
  sessionId?: string
  /** One sentence on why the user is told. */
  why?: string
  actionTag?: ActionTag
  askId?: string
  /** What the user may answer, as buttons. The body may quote text that others wrote. */
  replies?: string[]
}

/** `start` and `end` are local times of day, written "HH:MM". */
export interface QuietHours {
  enabled: boolean
  start: string
  end: string
}

export interface NotifySettings {
  quietHours: QuietHours
  muted: NotifyKind[]
}

/** An item for the system's Reminders. */
export interface ReminderRequest {
  title: string
  dueAt: number
}

export type ReminderResult =
  { ok: true; title: string; dueAt: number; list?: string } | { ok: false; error: string; spoken: string }
