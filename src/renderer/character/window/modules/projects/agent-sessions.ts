/*
 * Each report of sessions sets the controller's session project anew, from the session that was
 * updated last. That project is also made the current one, and its tool and stack are learned once
 * for each project, folder and agent. The set of learned keys outlives the single report and is
 * emptied on an account reset, so they are learned again afterwards.
 */
import { type AgentSession, codingAgentName } from '../../../../../shared/coding/live-work.ts'
import { releaseAll } from '../../../../../shared/util/release-all.ts'
import { withoutWaiting } from '../../../../shared/bridge/without-waiting.ts'
import type { ProjectRef } from '../../../../shared/projects/names.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'

/**
 * A session updated exactly 45 minutes ago no longer counts as fresh.
 */
const FRESH_SESSION_MS = 45 * 60_000

interface AgentSessionsDeps {
  controller: Pick<GuideController, 'sessions' | 'onAccountReset'>
  onAgentSessions(callback: (sessions: AgentSession[]) => void): () => void
  setCurrentProject(project: ProjectRef, source: 'coding-session'): void
  learnTool(project: string, tool: string): void
  learnStack(project: ProjectRef): unknown
}

/** Takes the project of the freshest coding-agent session as the one that asks are about. */
export function followAgentSessions(deps: AgentSessionsDeps): () => void {
  const { controller } = deps
  /** Several agents take turns as the freshest, and each saved fact is synced. */
  const learned = new Set<string>()

  function noteAgentSessions(sessions: AgentSession[]): void {
    // The filter returns a new array, so the sort leaves the reported list as it was. Sessions
    // without a project name are passed over, however fresh they are.
    const [fresh] = sessions
      .filter(({ projectName, updatedAt }) => projectName && Date.now() - updatedAt < FRESH_SESSION_MS)
      .sort((a, b) => b.updatedAt - a.updatedAt)
    const project = fresh ? { name: fresh.projectName, path: fresh.projectPath } : null
    controller.sessions.sessionProject = project
    // Without a fresh session, sessionProject has just become null, but setCurrentProject is not
    // called.
    if (!fresh || !project) return
    deps.setCurrentProject(project, 'coding-session')
    // A second agent in the same folder makes a new key, so its tool is learned too.
    const key = [project.name, project.path, fresh.agent].join('\n')
    if (learned.has(key)) return
    learned.add(key)
    deps.learnTool(project.name, codingAgentName(fresh))
    withoutWaiting(() => deps.learnStack(project))
  }

  return releaseAll(
    deps.onAgentSessions(noteAgentSessions),
    controller.onAccountReset(() => learned.clear()),
  )
}
