/** What a worker did shortly before the front application or the pointer changed. */
export interface WorkerAction {
  workerId: string
  tool: string
  action?: string
  /** In ms since the epoch. */
  at: number
}

export interface FocusChange {
  at: number
  kind: 'frontmost' | 'cursor'
  from: string
  to: string
  nearAction?: WorkerAction
  verdict: 'user' | 'restored' | 'suspect' | 'unexplained'
}

/** Whether a crew took the user's focus or moved the pointer while it worked. */
export interface CrewFocusReport {
  crewId: string
  startedAt: number
  endedAt?: number
  samples: number
  events: FocusChange[]
  suspectFrontmost: number
  suspectCursor: number
  unexplainedFrontmost: number
  unexplainedCursor: number
  /** The file with every event. */
  path: string
}
