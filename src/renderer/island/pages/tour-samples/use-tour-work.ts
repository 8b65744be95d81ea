import { useMemo } from 'react'
import type { LiveWork } from '../../activity/use-live-work.ts'
import { tourDemoBackgroundTasks } from './background-tasks.ts'
import { tourDemoSessions } from './sessions.ts'
import { useTourDemo } from './tour-demo.ts'

/** What the panel shows as running: during the tour its samples, otherwise the user's own work. */
export function useTourWork(own: LiveWork): LiveWork {
  const isTour = useTourDemo()
  const samples = useMemo(() => {
    const now = Date.now()
    return isTour ? { sessions: tourDemoSessions(now), tasks: tourDemoBackgroundTasks(now) } : null
  }, [isTour])
  if (!samples) return own
  return {
    sessions: samples.sessions,
    tools: [],
    devServers: [],
    setupRun: null,
    taskList: { ...own.taskList, tasks: samples.tasks, loaded: true, error: '' },
  }
}
