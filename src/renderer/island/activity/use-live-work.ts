import { useEffect, useState } from 'react'
import type { AgentSession, LiveDevServer, RunningTool } from '../../../shared/coding/live-work.ts'
import { optionalBridge } from '../../not-yet/island-bridge.ts'
import type { TaskRow } from './tasks.ts'

export interface LiveWork {
  sessions: AgentSession[]
  tools: RunningTool[]
  devServers: LiveDevServer[]
  tasks: TaskRow[]
}

/** Follows the lists of what runs on the machine, as the main process pushes them. */
export function useLiveWork(): LiveWork {
  const [work, setWork] = useState<LiveWork>({ sessions: [], tools: [], devServers: [], tasks: [] })
  useEffect(() => {
    const { jarnIsland } = optionalBridge()
    const change = (lists: Partial<LiveWork>) => setWork((others) => ({ ...others, ...lists }))
    const stops = [
      jarnIsland.onAgentSessions?.((sessions) => change({ sessions })),
      jarnIsland.onRunningTools?.((tools) => change({ tools })),
      jarnIsland.onDevServers?.((devServers) => change({ devServers })),
      window.jarnIsland.onBackgroundTasksUpdate((tasks) => change({ tasks: [...tasks] })),
    ]
    return () => {
      for (const stop of stops) stop?.()
    }
  }, [])
  return work
}
