export interface PrioritizedTask {
  id: string
  title: string
  subtitle?: string
  bucket: 'work' | 'personal'
  urgency: 'overdue' | 'today' | 'upcoming'
  /** Something else waits for it. */
  blocking: boolean
  quickWin: boolean
  /** The ask that handles it. */
  ask: string
  source: 'plan-day' | 'calendar' | 'job'
  score: number
}

export interface PrioritizeResult {
  ok: boolean
  /** When the list was made, in epoch milliseconds. */
  generatedAt: number
  headline: string
  /** The most urgent first. */
  items: PrioritizedTask[]
  error?: string
}
