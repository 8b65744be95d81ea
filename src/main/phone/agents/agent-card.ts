import type { AgentSession } from '../../../shared/coding/live-work.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'

const QUESTION_MAX = 240

/** What a phone shows of a coding-agent session. */
export interface PhoneAgentCard {
  id: string
  tool: string
  project: string
  title: string
  state: 'needs_you' | 'working' | 'idle'
  doing?: string
  lastPrompt?: string
  lastSay?: string
  question?: { prompt: string; options: string[] }
  hostApp?: string
  model?: string
  subagents?: number
  at: number
  startedAt?: number
}

const STATES = { awaiting_input: 'needs_you', working: 'working', done: 'idle' } as const

const cut = (text: string, max: number) => cutCharsSafe(text, max) || undefined

/** An agent that ends its turn with a question waits for the user, too. */
function questionIn(said: string): PhoneAgentCard['question'] {
  if (!/\?\s*$/.test(said)) return undefined
  const sentence =
    said
      .trim()
      .split(/[.!]\s+/)
      .at(-1) ?? ''
  return { prompt: cutCharsSafe(sentence, QUESTION_MAX), options: [] }
}

export function agentCard(session: AgentSession): PhoneAgentCard {
  const { question, firstUserAsk, lastUserAsk, projectName } = session
  const state = STATES[session.state]
  const said = session.doneSummary || session.lastMessage
  const asked = question
    ? {
        prompt: cutCharsSafe(question.text, QUESTION_MAX),
        options: question.options.slice(0, 4).map(({ label }) => cutCharsSafe(label, 60)),
      }
    : undefined
  const inferred = state === 'idle' && !asked ? questionIn(said) : undefined
  return {
    id: session.sessionId,
    tool: session.agent,
    project: projectName,
    title: cutCharsSafe(firstUserAsk || lastUserAsk || projectName, 90),
    state: inferred ? 'needs_you' : state,
    doing: state === 'working' ? cut(session.currentTool, 70) : undefined,
    lastPrompt: cut(lastUserAsk, 200),
    lastSay: cut(said, 280),
    question: asked ?? inferred,
    hostApp: session.hostApp || undefined,
    model: session.model || undefined,
    subagents: session.subagents.filter((each) => each.state === 'working').length || undefined,
    at: session.updatedAt,
    startedAt: session.startedAt || undefined,
  }
}
