import type { CrewRole, CrewSurface } from '../tasks/task.ts'
import type { CrewPlan } from './plan.ts'

const ACTIVE_CREW_STATUSES = ['planning', 'running', 'waiting_for_input', 'paused', 'synthesizing'] as const
const ENDED_CREW_STATUSES = ['completed', 'partial', 'failed', 'canceled'] as const
export type CrewStatus = (typeof ACTIVE_CREW_STATUSES)[number] | (typeof ENDED_CREW_STATUSES)[number]

export const isCrewActive = ({ status }: { status: CrewStatus }): boolean =>
  (ACTIVE_CREW_STATUSES as readonly string[]).includes(status)

/** "waiting" has not started, "blocked" never will. The others are the statuses of the worker's task. */
export type CrewWorkerState =
  | 'waiting'
  | 'blocked'
  | 'queued'
  | 'running'
  | 'paused'
  | 'waiting_for_input'
  | 'completed'
  | 'failed'
  | 'canceled'

const SETTLED: readonly CrewWorkerState[] = ['completed', 'failed', 'canceled', 'blocked']

/** Whether the worker's state can change no more. */
export const isSettled = ({ state }: { state: CrewWorkerState }): boolean => SETTLED.includes(state)

/** Why a worker could not get a window in the user's own browser. */
const BROWSER_FALLBACKS = [
  'no-browser',
  'unsupported-browser',
  'automation-denied',
  'js-off',
  'window-failed',
] as const
export type BrowserFallback = (typeof BROWSER_FALLBACKS)[number]

/** Why the workers' windows are not shown: the user shares the screen or is on a call. */
export type CrewUnshown = 'share' | 'call'

/** In screen points. */
export interface ScreenFrame {
  x: number
  y: number
  w: number
  h: number
}

/** The place beside the user's window in which a worker shows one of its windows. */
export interface ScreenTile {
  displayId: number
  rect: ScreenFrame
  kind: 'browser-window' | 'terminal-view' | 'simulator-window'
}

export interface CrewWorker {
  /** Names the worker's artifact folder and its `@crew/ID/` paths. */
  id: string
  label: string
  role: CrewRole
  surfaces: CrewSurface[]
  state: CrewWorkerState
  /** Its background task, once it has started. */
  taskId?: string
  costUsd: number
  /** Its current line, at most 300 characters. */
  progress?: string
  /** What it left, as paths in its artifact folder. Listed when its task has ended. */
  artifacts: string[]
  /** The steps that it skipped because they need the user's mouse. */
  skipped: string[]
  /** Why it never ran. */
  blockedReason?: string
  /** Set for a worker that may use a browser. */
  browserMode?: 'user' | 'headless'
  fallbackReason?: BrowserFallback
  /** Why some of its windows are not shown beside the user's. */
  notShown?: string[]
  tile?: ScreenTile
}

/** What the crew's copy changes in the user's project. */
export interface CrewChanges {
  /** The number of changed files. */
  files: number
  state: 'unapplied' | 'applied' | 'undone'
  /** The ISO time of the latest apply or undo. */
  at?: string
  /** One line about it. */
  note?: string
  /** Saved before the project is written, and removed when the outcome is known. */
  pending?: 'apply' | 'undo'
}

/** One goal that several workers share. Pages get it as it is stored. Optional fields are absent, never null. */
export interface CrewRun {
  id: string
  goal: string
  projectPath: string
  projectName: string
  status: CrewStatus
  /** ISO times. */
  createdAt: string
  updatedAt: string
  source: 'phrase' | 'composer'
  /** In the order of the plan. Empty while the crew plans. */
  workers: CrewWorker[]
  /** In US dollars, for all workers and the lead. */
  costUsd: number
  leadCostUsd?: number
  /** The safety net: the crew pauses before it costs more. */
  budgetUsd: number
  /** Set once the cost has come close to the safety net. The user is asked whether to go on. */
  budgetAsk?: { at: string; answered?: 'continue' }
  plan?: CrewPlan
  unshown?: CrewUnshown
  /** The worker whose changes of the project count. Without one nothing can be applied. */
  writerId?: string
  /** What Jarn says when the crew starts. */
  ackLine?: string
  /** The account that started it. */
  account?: string
  /** The copy of the project that all workers share. */
  workspacePath?: string
  artifactsRoot?: string
  /** The single background task that does the work of a goal that did not split. */
  taskId?: string
  outcome?: string
  /** The outcome in words that can be said aloud. */
  spokenOutcome?: string
  /** Why the crew failed before it ran. */
  error?: string
  changes?: CrewChanges
  /** Whether the ended crew left something to look at. */
  doneCard?: boolean
  /** The user removed the card. */
  dismissedAt?: string
}

/** How long a crew's copy of the project stays while its changes can be applied or undone, and its card with it. */
export const CREW_UNAPPLIED_KEEP_MS = 7 * 86_400_000
