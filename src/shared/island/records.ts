/** The run that waits for the user. */
export interface PausedRun {
  text: string
  reason?: string
  /** The ask that tells Jarn that the user has done their part. */
  doneAsk?: string
  /** Set while the run waits for a yes or no. */
  confirmRunId?: string
}

export interface RealtimeTurn {
  role: 'user' | 'assistant'
  text: string
}

/** The live voice line. */
export interface RealtimeLineState {
  status: 'connecting' | 'live' | 'ended' | 'error'
  muted?: boolean
  error?: string | null
  userPartial?: string
  turns?: RealtimeTurn[]
  sessionId?: string | null
  /** Jarn opened the line, not the user. */
  ambient?: boolean
  capturing?: boolean
  pttTurnOpen?: boolean
  answering?: boolean
  notice?: string | null
  handsFree?: boolean
  micLive?: boolean
  /** The line listens for a reply without the talk keys. */
  replyWindow?: boolean
  /** The line dropped, and Jarn is trying to bring it back. */
  reconnecting?: boolean
  /** The caption of what the voice says now. */
  spokenLine?: string
}

/** The step that a held yes-or-no question is about. */
export interface ConfirmDetail {
  title: string
  summary: string
  /** Answers what the user has asked about the card. The summary begins with it. */
  note?: string
  effect: string
  channel?: string
  target?: string
  recipient?: string
  body?: string
  items?: string[]
  /** The step came up after outside content was read, and the ask names no such act. */
  untrusted?: true
}

/** A memory or a skill that an ask uses. */
export interface ContextChip {
  id: string
  kind: 'memory' | 'skill'
  text: string
  detail: string
  source: string
  occurredAt?: number
  project?: string
}

export interface AnswerTimelineEntry {
  id: string
  kind: 'memory' | 'correction' | 'audit' | 'decision' | 'commit' | 'pull-request'
  title: string
  detail?: string
  timestamp: number
  project?: string
  revision?: string
  status?: string
  url?: string
  source: string
}

/** An advisor note shown below an answer. */
export interface CtoNote {
  /** Set for a prepared note. */
  id?: string
  kind: 'optimal-setup' | 'best-practice' | 'open-question' | 'decision'
  badge: string
  insight: string
  question?: string
  tryAsk?: string
  tryLabel?: string
}

export interface WriteFieldRow {
  key: string
  path: (string | number)[]
  label: string
  value: string
  editable: boolean
  /** The uncut text of an editable row. */
  full?: string
  multiline?: boolean
}

/** A write to a connected service that waits for the user's yes or no. */
export interface ConnectorWriteCard {
  id: string
  taskId: string
  service: string
  action: string
  summary: string
  details: { label: string; value: string }[]
  moreFields: number
  fields: WriteFieldRow[]
  moreEditable: number
  destination?: string
  account?: string
  edited?: true
  /** The task read outside content before this write. */
  untrusted: boolean
  expiresAt: number
}

/** A file that the main process holds for the next ask. */
export interface PickedAttachment {
  id: string
  name: string
  size: number
}

/** One line about an ask that acted. Its steps are in the action log. */
export interface TaskReceipt {
  askId: string
  text: string
  ok: boolean
}

/** An app or a site that a task touches. */
export type ToolHint = { kind: 'app'; name: string } | { kind: 'site'; host: string }

/** A picture of the screen behind the island, placed relative to the window. */
export interface IslandBackdrop {
  dataUrl: string
  x: number
  y: number
  width: number
  height: number
}

/** What the user must do before a parked ask can go on: connect a service, or allow an access. */
export interface ParkedAction {
  kind: 'connect' | 'paste-key' | 'allow'
  label: string
  hint?: string
  /** The id of a request for local access begins with `LOCAL_ACCESS_PREFIX`. */
  parkId?: string
  service?: string
}

export const LOCAL_ACCESS_PREFIX = 'local:'

/** Sent when the voice line starts to read an answer in full. */
export interface ReadAlongCue {
  startedAt: number
  /** The length of the spoken line; 0 when unknown. */
  chars: number
  ending?: boolean
}

/** What became of a line for the closed island. */
export interface IslandPeek {
  /** False when the island was open, and so got no line. */
  closed: boolean
  /** The user has a page of the panel open, such as that of a task. */
  showsPage?: boolean
  /** The island has the keyboard, so the user may be typing. */
  hasKeyboard?: boolean
  /** The user has an answer before them. It may report on a background task, or be no more than the receipt of an ask. */
  showsAnswer?: { taskId?: string; receiptOf?: string }
}
