import { trimmedText } from '../util/cut-text.ts'

/** The coding-agent session that a prompt continues. Its texts come from the agent and are untrusted. */
export interface PromptSession {
  /** The agent and its project: "Claude Code in shop". */
  subject: string
  history: string
}

export interface PromptGuideRequest {
  ask: string
  /** The id of the coding tool that the prompt is for, when it is known. */
  target?: string
  /** The user's answer to the question that came in place of a prompt. */
  answer?: string
  /** Earlier asks, oldest first. */
  recentConversation: { ask: string; outcome: string; agoMin: number }[]
  /** What Jarn remembers that fits the ask. */
  memory: string
  /** The user's skills that fit the ask. */
  skills: { name: string; content: string }[]
  session?: PromptSession
}

/** What is known of a prompt that continues a session. */
export type NextPrompt = Required<Pick<PromptGuideRequest, 'target' | 'session'>>

export interface PromptGuideResult {
  title: string
  /** Spoken when the prompt is shown. */
  say: string
  /** Empty when there is a question instead. */
  prompt: string
  question: string
  /** The id of the coding tool that the prompt is for, or "". */
  target: string
  targetLabel: string
  alternatives: { id: string; label: string }[]
  /** Where the prompt is to be used. */
  openUrl?: string
}

export type PromptGuideOutcome =
  { ok: true; result: PromptGuideResult; copied: boolean } | { ok: false; message: string }

/** The id of a coding tool, or "" for anything else. */
export function cleanTargetId(value: unknown): string {
  const id = trimmedText(value).toLowerCase()
  return /^[a-z\d][\w-]{0,39}$/.test(id) ? id : ''
}
