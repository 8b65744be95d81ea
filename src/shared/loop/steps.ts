export const STEP_STATES = [
  'verified',
  'unverified',
  'failed',
  'skipped',
  'cancelled',
  'declined',
  'blocked',
] as const
export type StepState = (typeof STEP_STATES)[number]

/** One check of a step after it was read. */
export interface StepCheck {
  kind: string
  target: string
  value: string
  owner: 'tool' | 'plan'
  /** Null when the check could not be read. */
  pass: boolean | null
  observed?: string
}

export interface StepResult {
  id: string
  tool: string
  state: StepState
  ms: number
  checks: StepCheck[]
  out?: string
  error?: string
  /** True when an existing window, tab or session was used, false when one was launched. */
  reused?: boolean
}

/** The tools that never change anything. */
export const READ_TOOLS: readonly string[] = [
  'look',
  'history_search',
  'screen_history',
  'memory_search',
  'docs_fetch',
  'world_search',
  'tools_search',
]

/** Whether a step of this tool counts as work on the user's computer. */
export const isActingTool = (tool: string): boolean => tool !== 'answer' && !READ_TOOLS.includes(tool)
