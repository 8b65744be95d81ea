/*
 * Mirrors the list of coding-agent sessions into the hub. For each list it withdraws questions
 * that no longer wait, publishes every session, and last forgets the operations of sessions that
 * are gone. The listener keeps no state of its own: what was known before is read from the hub.
 */
import { type AgentSession, codingAgentName } from '../../../../shared/coding/live-work.ts'
import { type OperationReport, operationId } from '../../../../shared/daily/operations.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { runSteps } from '../../../../shared/util/run-steps.ts'
import type { OperationHub } from '../hub.ts'

const STATUSES = { working: 'running', awaiting_input: 'waiting_for_input', done: 'completed' } as const

export type ReportedSession = Pick<
  AgentSession,
  'sessionId' | 'agent' | 'state' | 'lastUserAsk' | 'projectName' | 'projectPath' | 'doneSummary' | 'question'
>

/**
 * Without a project name the agent's name serves as label. The summary counts only once the
 * session is done, so text from a running one does not reach the record.
 */
function reportOf(session: ReportedSession, announce: boolean): OperationReport {
  const { state, projectName } = session
  const agent = codingAgentName(session)
  const label = projectName || agent
  return {
    id: operationId('delegated', session.sessionId),
    kind: 'delegated-session',
    status: STATUSES[state],
    title: session.lastUserAsk || `${agent} in ${projectName || 'a project'}`,
    label,
    spoken: state === 'awaiting_input' ? `${label} is waiting on you.` : `${label} finished in ${agent}.`,
    voice: 'external',
    announce,
    ...presentFields({
      projectKey: session.projectPath,
      result: state === 'done' && session.doneSummary,
      question: session.question?.text,
    }),
  }
}

/** Returns the listener for the list of coding-agent sessions. Only those that newly need attention are news. */
export function agentSessionOperations(
  hub: Pick<OperationHub, 'acknowledge' | 'forget' | 'get' | 'publish'>,
) {
  return (sessions: readonly ReportedSession[], attentionIds: readonly string[]): void => {
    for (const session of sessions) {
      // This has to come before the publish below, which replaces the waiting status that the
      // check looks for.
      const id = operationId('delegated', session.sessionId)
      // Whoever answered in the terminal needs no card with the question.
      if (session.state !== 'awaiting_input' && hub.get(id)?.status === 'waiting_for_input')
        hub.acknowledge(id)
      runSteps('reporting a session', () =>
        hub.publish(reportOf(session, attentionIds.includes(session.sessionId))),
      )
    }
    const listed = new Set(sessions.map(({ sessionId }) => operationId('delegated', sessionId)))
    // The kind check spares operations from other sources. An empty list forgets every delegated
    // session.
    hub.forget(({ id, kind }) => kind === 'delegated-session' && !listed.has(id))
  }
}
