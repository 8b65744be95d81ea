import { trimmedText } from '../util/cut-text.ts'

export interface PromptGuideRequest {
  ask: string
  /** The user's answer to the question that came in place of a prompt. */
  answer?: string
  /** Earlier asks, oldest first. */
  recentConversation: { ask: string; outcome: string; agoMin: number }[]
  /** What Jarn remembers that fits the ask. */
  memory: string
}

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
