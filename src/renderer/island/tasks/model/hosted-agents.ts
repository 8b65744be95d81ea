import type { AgentSession } from '../../../../shared/coding/live-work.ts'
import { isCommandLineAgent, isFinished } from '../../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'

const PROVIDERS: Partial<Record<AgentSession['agent'], BackgroundTask['provider']>> = {
  'claude-code': 'claude',
  codex: 'codex',
}

/** The task in whose terminal the agent runs. */
export const taskOfAgent = (
  { hostedByJarn, agent, projectPath }: AgentSession,
  tasks: readonly BackgroundTask[],
): BackgroundTask | undefined =>
  tasks.find(
    (task) =>
      hostedByJarn &&
      isCommandLineAgent(task) &&
      !isFinished(task) &&
      task.provider === PROVIDERS[agent] &&
      task.projectPath === projectPath,
  )

/** Shows a task as waiting while its agent asks something in its terminal, which only the agent's own files tell. */
export function withAgentQuestions(
  tasks: readonly BackgroundTask[],
  sessions: readonly AgentSession[],
): readonly BackgroundTask[] {
  const questions = new Map(
    sessions.flatMap((session) => {
      const task = session.state === 'awaiting_input' ? taskOfAgent(session, tasks) : undefined
      return task ? [[task, session.question?.text ?? 'It waits for you in its terminal.'] as const] : []
    }),
  )
  if (questions.size === 0) return tasks
  return tasks.map((task) => {
    const question = questions.get(task)
    return question ? { ...task, status: 'waiting_for_input', question } : task
  })
}
