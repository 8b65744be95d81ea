import type { SavedNote } from '../../../shared/loop/outcome.ts'
import type { TaskLedger } from './task-ledger.ts'

export const MAX_URLS_PER_SESSION = 15

export interface TurnDetails {
  apps?: string[]
  links?: { label: string; url: string }[]
  actions?: { tool: string; label: string; state?: string; target?: string }[]
  /** What the ask saved to memory. */
  memories?: SavedNote[]
  /** The loop's ask. */
  askId?: string
}

/** One finished ask. */
export interface SessionTurn extends TurnDetails {
  /** The id of the ask, also of one that the page has answered. */
  id: string
  /** The asks that this one has taken over. They have no turn of their own. */
  earlierAskIds?: string[]
  /** The ask replied to a question of the planner's, or changed an ask that ran. */
  follows?: true
  at: number
  prompt: string
  outcome: string
  ok: boolean
  subject: string
  urls: string[]
  app: string
  route: string
}

export interface SessionPage {
  url: string
  label: string
  lastSeenAt: number
}

/** The asks of one stretch of work. */
export interface WorkSession {
  id: string
  title: string
  status: 'active' | 'paused' | 'archived'
  createdAt: number
  updatedAt: number
  /** The oldest first. */
  turns: SessionTurn[]
  /** The subjects of the turns that no longer fit. */
  summary: string
  /** The ids of the asks that no longer fit. */
  foldedAskIds?: string[]
  /** Includes the turns in the summary. */
  turnCount: number
  subject: string
  lastError: string
  lastTarget: string
  /** The most recently seen first. */
  urls: SessionPage[]
  roadmapRef: null
  askId?: string
  taskLedger?: TaskLedger
  /** Unfinished ledgers of other tasks, the oldest first. */
  parkedTaskLedgers?: TaskLedger[]
  completedTaskLedgers?: TaskLedger[]
}

export const askIdsOf = ({ foldedAskIds = [], turns }: WorkSession): string[] => [
  ...foldedAskIds,
  ...turns.flatMap(({ askId, id, earlierAskIds = [] }) => [...earlierAskIds, askId ?? id]),
]
