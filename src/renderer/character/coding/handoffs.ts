import type { AgentSession } from '../../../shared/coding/live-work.ts'
import { HANDOFF_CAP } from './delegated-task.ts'

const AGENT = String.raw`(?:claude(?: ?code)?|codex|(?:the|a|an|my|another|that|other) (?:\w+ )?(?:coding )?(?:agent|session))`
const DELEGATION = new RegExp(
  String.raw`\b(?:have|get|ask|tell|let|make|start|run|use|launch)\s+(?:\w+ )?${AGENT}\b|\b(?:with|in|to|through) (?:claude code|codex)\b`,
  'i',
)

/** Whether the ask hands work to a coding agent. */
export const isDelegationAsk = (ask: string): boolean => DELEGATION.test(ask)

/** The latest prompt of each session, by its id. */
export type Prompts = ReadonlyMap<string, string>

/** The sessions that work on a prompt which they did not have before. The first list only gives the prompts. */
export function detectHandoffs(previous: Prompts | null, sessions: readonly AgentSession[]) {
  const prompts = new Map(
    sessions.map(({ sessionId, lastUserAsk }) => [sessionId, lastUserAsk.slice(0, HANDOFF_CAP)]),
  )
  const handoffs = sessions.filter(({ sessionId, state }) => {
    const prompt = prompts.get(sessionId)
    return previous && state === 'working' && prompt && prompt !== previous.get(sessionId)
  })
  return { prompts, handoffs }
}
