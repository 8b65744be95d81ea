/*
 * Describes the part of a background task that the spoken lines read. The fields declared here are
 * optional, so readers supply their own fallbacks.
 */
import type { StandingFacts } from '../../tasks/standing.ts'
import type { BackgroundTask } from '../../tasks/task.ts'
import type { SignInPrompt } from './sign-in.ts'

/** The fields of a background task that its spoken lines and card lines read. */
export interface SpokenTask extends StandingFacts, Pick<BackgroundTask, 'deliver' | 'delivered'> {
  id?: string
  title?: string
  goal?: string
  /** An ISO time. */
  createdAt?: string
  summary?: string
  /**
   * Comes before `summary` wherever a spoken line reads both.
   */
  spokenSummary?: string
  error?: string
  question?: string
  /**
   * When set, the check-in line uses it in place of the last step and the page.
   */
  activity?: string
  runner?: { provider: string; reason?: string }
  model?: string
  heldCommand?: { host?: string; command: string; reason?: string }
  budgetStop?: { kind: string }
  workspaceContract?: {
    kind: string
    includesUncommitted?: boolean
    skipped?: { path: string; bytes: number }[]
    note?: string
    dependencies?: string
  }
  applyConflict?: { files: { path: string }[] }
  workspacePruned?: boolean | object
  baseNote?: string
  applyNote?: string
  /**
   * Order counts: the last running browser is taken as the current one.
   */
  resources?: { kind: string; status: string; url?: string; title?: string }[]
  /**
   * Oldest first: the last entry is read as what the task is doing now.
   */
  steps?: { command: string; label: string; output?: string }[]
  signIn?: SignInPrompt
}
