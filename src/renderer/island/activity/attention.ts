/*
 * Reduces sessions and background tasks to one kind of item, so that they can be sorted together
 * by urgency and then by time. A second path picks one session out of a list of ids and words a
 * summons for it. Both paths read a session's state through the same two words, and any state
 * other than awaiting input or working counts as finished.
 */
import { plainSummary } from '../../../shared/answers/results/session-result.ts'
import { type AgentSession, codingAgentName } from '../../../shared/coding/live-work.ts'
import { providerName } from '../../../shared/tasks/provider-name.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import {
  backgroundTaskLive,
  backgroundTaskViews,
  backgroundTaskWaiting,
  timeOf,
} from '../tasks/model/lists.ts'

const SUMMARY_CHARS = 120
/**
 * Lower numbers sort first.
 */
const URGENCY = { waiting: 0, working: 1, finished: 2 }

export interface AttentionItem {
  id: string
  kind: 'session' | 'task'
  name: string
  why: keyof typeof URGENCY
  at: number
  /** The label of the agent's tile. */
  mark: string
  /** A session's sub-agents, or the other tasks of a crew. Absent when there are none. */
  children?: number
}

/** The session that a summons for attention is about. */
export interface AttentionCall {
  sessionId: string
  name: string
  status: 'waiting' | 'finished'
  summary: string
  mark: string
}

export const attentionStateOf = ({ state }: AgentSession): AttentionItem['why'] =>
  state === 'awaiting_input' ? 'waiting' : state === 'working' ? 'working' : 'finished'

/**
 * The sort subtracts times, so a missing one becomes 0 and puts the session last among those of
 * equal urgency.
 */
const sessionItem = (session: AgentSession): AttentionItem => ({
  id: session.sessionId,
  kind: 'session',
  name: session.title?.trim() || session.projectName || 'project',
  why: attentionStateOf(session),
  at: session.updatedAt || 0,
  mark: codingAgentName(session),
  ...(session.subagents.length > 0 && { children: session.subagents.length }),
})

/**
 * The group must hold at least one task. The first gives the id and the name, but one waiting
 * member makes the whole crew wait, and the latest update of any member is its time.
 */
function crewItem([first, ...others]: BackgroundTask[]): AttentionItem {
  const { id, projectName, title } = first!
  const crew = [first!, ...others]
  return {
    id,
    kind: 'task',
    name: projectName || title || 'task',
    why: crew.some(backgroundTaskWaiting) ? 'waiting' : 'working',
    at: Math.max(...crew.map(({ updatedAt }) => timeOf(updatedAt))),
    mark: providerName(first!),
    ...(others.length > 0 && { children: others.length }),
  }
}

/** Lists what runs or waits, most urgent first. A crew counts as one item. */
export function attentionItems(
  sessions: AgentSession[],
  tasks: readonly BackgroundTask[],
  now = Date.now(),
): AttentionItem[] {
  const live = backgroundTaskViews(tasks).active.filter((task) => backgroundTaskLive(task, now))
  // A task without a crew is its own key, and Map compares objects by identity, so it forms a
  // group of one.
  const crews = Map.groupBy(live, (task) => task.crew?.crewId ?? task)
  return [
    ...sessions.filter(({ hostedByJarn }) => !hostedByJarn).map(sessionItem),
    ...[...crews.values()].map(crewItem),
  ].sort((one, other) => URGENCY[one.why] - URGENCY[other.why] || other.at - one.at)
}

export function attentionCallFor(sessionIds: string[], sessions: AgentSession[]): AttentionCall | undefined {
  // The order of the ids decides, not that of the sessions. Ids without a session and sessions
  // still at work are passed over.
  const session = sessionIds
    .map((id) => sessions.find(({ sessionId }) => sessionId === id))
    .find((known) => known && known.state !== 'working')
  if (!session) return undefined
  const { sessionId, question, doneSummary, lastMessage } = session
  const waiting = session.state === 'awaiting_input'
  // A session can wait without a question, and its summary is then empty.
  const asked = question ? plainSummary(question.text, SUMMARY_CHARS) : ''
  return {
    sessionId,
    name: session.title?.trim() || session.projectName || codingAgentName(session),
    status: waiting ? 'waiting' : 'finished',
    summary: waiting ? asked : plainSummary(doneSummary || lastMessage, SUMMARY_CHARS),
    mark: codingAgentName(session),
  }
}
