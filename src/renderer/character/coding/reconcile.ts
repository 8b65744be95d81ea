import type { AgentSession } from '../../../shared/coding/live-work.ts'
import { type DelegatedTask, evict, HANDOFF_CAP, safeSentence, shortPlace } from './delegated-task.ts'
import { awaitingFacts, doneFacts, questionOf } from './facts.ts'

const UNSEEN_TTL_MS = 10 * 60_000
const FINISHED_KEEP_MS = 24 * 60 * 60_000
/** The user still remembers a shorter task. */
const MIN_RUN_MS = 20_000

interface DelegatedAnnouncement {
  kind: 'done' | 'awaiting_input'
  sessionId: string
  facts: string
}

/** Between two steps an agent can look done. Its work is over only when its turn has ended. */
export const turnState = ({ state, turnEnded }: AgentSession): AgentSession['state'] =>
  state === 'done' && !turnEnded ? 'working' : state

/** Undefined when the task is no longer worth keeping. */
function withoutSession(task: DelegatedTask, now: number): DelegatedTask | undefined {
  if (task.lastState === 'unknown') return now - task.startedAt <= UNSEEN_TTL_MS ? task : undefined
  const finishedAt = task.finishedAt || now
  return now - finishedAt <= FINISHED_KEEP_MS ? { ...task, lastState: 'gone', finishedAt } : undefined
}

function withSession(
  task: DelegatedTask,
  session: AgentSession,
  now: number,
): { task: DelegatedTask; announcement?: DelegatedAnnouncement } {
  const { sessionId, updatedAt, lastUserAsk } = session
  const state = turnState(session)
  const place = shortPlace(session)
  const seen: DelegatedTask = {
    ...task,
    lastState: state,
    updatedAt,
    handoff: task.handoff || safeSentence(lastUserAsk, HANDOFF_CAP),
    projectName: task.projectName || place.projectName,
    projectPath: task.projectPath || place.projectPath,
  }
  // An agent that worked on may ask the same again, such as for the same permission.
  if (state === 'working') return { task: { ...seen, askedQuestion: '', finishedAt: 0 } }
  if (state === 'awaiting_input') {
    const askedQuestion = questionOf(session)
    if (!askedQuestion || askedQuestion === task.askedQuestion) return { task: seen }
    const asking = { ...seen, askedQuestion, finishedAt: 0 }
    const facts = awaitingFacts(asking, session, now)
    return { task: asking, announcement: { kind: 'awaiting_input', sessionId, facts } }
  }
  // A short task counts as announced, so that later writes to its transcript do not announce it after all.
  const finished = { ...seen, doneAnnounced: true, finishedAt: seen.finishedAt || now }
  if (task.doneAnnounced || updatedAt - task.startedAt < MIN_RUN_MS) return { task: finished }
  const facts = doneFacts(finished, session)
  return { task: finished, announcement: { kind: 'done', sessionId, facts } }
}

/** Brings the tasks up to date with the sessions, and returns what the user should hear, questions first. */
export function reconcileDelegatedTasks(
  previous: readonly DelegatedTask[],
  sessions: readonly AgentSession[],
  now = Date.now(),
): { tasks: DelegatedTask[]; announce: DelegatedAnnouncement[] } {
  const updated = previous.map((task) => {
    const session = sessions.find(({ sessionId }) => sessionId === task.sessionId)
    return session
      ? withSession(task, session, now)
      : { task: withoutSession(task, now), announcement: undefined }
  })
  const announce = updated.flatMap(({ announcement }) => announcement ?? [])
  return {
    tasks: evict(updated.flatMap(({ task }) => task ?? [])),
    announce: [
      ...announce.filter(({ kind }) => kind === 'awaiting_input'),
      ...announce.filter(({ kind }) => kind === 'done'),
    ],
  }
}
