/*
 * Gathers sessions, running tools, dev servers, the setup run and background tasks into one live
 * value for the views. Each subscription merges its own part into a single state object. The tasks
 * come from `useBackgroundTasks` and are combined with the sessions on the way out.
 */
import { useEffect, useMemo, useState } from 'react'
import type { AgentSession, LiveDevServer, RunningTool } from '../../../shared/coding/live-work.ts'
import type { SetupRunView } from '../../../shared/coding/setup-steps.ts'
import { followSessions } from '../../shared/bridge/agent-sessions.ts'
import { withAgentQuestions } from '../tasks/model/hosted-agents.ts'
import { type TaskList, useBackgroundTasks } from '../tasks/use-background-tasks.ts'

export interface LiveWork {
  sessions: AgentSession[]
  tools: RunningTool[]
  devServers: LiveDevServer[]
  /** The setup steps that Jarn does for a coding agent. */
  setupRun: SetupRunView | null
  taskList: TaskList
}

type MachineWork = Omit<LiveWork, 'taskList'>

/** Follows the lists of what runs on the machine, as the main process pushes them. */
export function useLiveWork(): LiveWork {
  const taskList = useBackgroundTasks()
  // Until the first data arrives, the lists are empty and there is no setup run, so views need no
  // separate loading case.
  const [work, setWork] = useState<MachineWork>({ sessions: [], tools: [], devServers: [], setupRun: null })
  useEffect(() => {
    // Merges into the latest state, so that lists arriving close together do not overwrite each
    // other.
    const change = (lists: Partial<MachineWork>) => setWork((others) => ({ ...others, ...lists }))
    const changeRun = (setupRun: SetupRunView | null) => change({ setupRun })
    // Asks once for the present setup run, as the subscription below reports through a callback. A
    // failed read is ignored and leaves the state as it is.
    void window.jarnIsland.getSetupRun().then(changeRun, () => {})
    const stops = [
      window.jarnIsland.onSetupRun(changeRun),
      followSessions(window.jarnIsland, (sessions) => change({ sessions })),
      window.jarnIsland.onRunningTools((tools) => change({ tools })),
      window.jarnIsland.onDevServers((devServers) => change({ devServers })),
    ]
    // The effect has no dependencies, so these subscriptions last until the component goes away
    // and must all be ended here.
    return () => {
      for (const stop of stops) stop()
    }
  }, [])
  // Recomputed only when the tasks or sessions change, so a push of tools or dev servers keeps the
  // same `tasks` result.
  const tasks = useMemo(
    () => withAgentQuestions(taskList.tasks, work.sessions),
    [taskList.tasks, work.sessions],
  )
  // `tasks` must come after the spread, so that the combined list replaces the plain one.
  return { ...work, taskList: { ...taskList, tasks } }
}
