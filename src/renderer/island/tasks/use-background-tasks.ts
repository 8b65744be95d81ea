import { useEffect, useState } from 'react'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { createJustFinishedTracker, type JustFinishedTracker } from './model/just-finished.ts'

export interface TaskList {
  tasks: readonly BackgroundTask[]
  /** False until the first list, or until it could not be read. */
  loaded: boolean
  error: string
  justFinished: JustFinishedTracker
}

/** Follows the background tasks as long as the page lives. */
export function useBackgroundTasks(): TaskList {
  const [justFinished] = useState(createJustFinishedTracker)
  const [list, setList] = useState<Omit<TaskList, 'justFinished'>>({ tasks: [], loaded: false, error: '' })

  useEffect(() => {
    /** A pushed list, or the end of the view, makes the first answer useless. */
    let isSettled = false
    const take = (tasks: readonly BackgroundTask[]) => {
      justFinished.observe(tasks, Date.now())
      setList({ tasks, loaded: true, error: '' })
    }
    const unsubscribe = window.jarnIsland.onBackgroundTasksUpdate((tasks) => {
      isSettled = true
      take(tasks)
    })
    window.jarnIsland.getBackgroundTasks().then(
      (tasks) => {
        if (!isSettled) take(tasks)
      },
      () => {
        if (!isSettled) setList({ tasks: [], loaded: true, error: 'Jarn tasks could not be loaded.' })
      },
    )
    return () => {
      isSettled = true
      unsubscribe()
    }
  }, [justFinished])

  return { ...list, justFinished }
}
