import { releaseAll } from '../../../../../shared/util/release-all.ts'
import { withoutWaiting } from '../../../../shared/bridge/without-waiting.ts'
import type { ProjectRef } from '../../../../shared/projects/names.ts'
import type { GuideController } from '../../../controller/guide-controller.ts'

const FRESH_SESSION_MS = 45 * 60_000

interface AgentSession {
  agent?: string
  projectName?: string
  projectPath?: string
  updatedAt?: number
}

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
  let learnedKey = ''

  function noteAgentSessions(sessions: AgentSession[]): void {
    const [fresh] = sessions
      .filter(({ projectName, updatedAt = 0 }) => projectName && Date.now() - updatedAt < FRESH_SESSION_MS)
      .sort((a, b) => (b.updatedAt ?? 0) - (a.updatedAt ?? 0))
    const { projectName: name, projectPath: path, agent } = fresh ?? {}
    const project = name ? { name, ...(path && { path }) } : null
    controller.sessions.sessionProject = project
    if (!project) return
    deps.setCurrentProject(project, 'coding-session')
    const key = [name, path, agent].join('\n')
    if (key === learnedKey) return
    learnedKey = key
    deps.learnTool(project.name, agent === 'codex' ? 'Codex' : 'Claude Code')
    withoutWaiting(() => deps.learnStack(project))
  }

  return releaseAll(
    deps.onAgentSessions(noteAgentSessions),
    controller.onAccountReset(() => {
      learnedKey = ''
    }),
  )
}
