/*
 * Keeps the renderer in step with the small window that shows a task. The hook holds the id of the
 * task shown there, and the button compares it with its own task to decide between opening and
 * closing. The button doesn't change that id itself: it changes when the window reports it.
 */
import { useEffect, useState } from 'react'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { taskPipAvailable } from '../../../shared/tasks/task-view.ts'
import { Button } from '../../ui/kit/controls/button.tsx'

/** The id of the task whose page the small window shows. */
export function useTaskPipCurrent(): string | null {
  const [current, setCurrent] = useState<string | null>(null)
  useEffect(() => {
    // Subscribing comes before asking, so no change is missed in between. A change that arrives
    // first is newer than the answer, which is then ignored, as it is after unmounting.
    let isSettled = false
    const unsubscribe = window.jarnIsland.onTaskPipChanged((taskId) => {
      isSettled = true
      setCurrent(taskId)
    })
    window.jarnIsland.currentTaskPip().then(
      (taskId) => {
        if (!isSettled) setCurrent(taskId)
      },
      () => {},
    )
    return () => {
      isSettled = true
      unsubscribe()
    }
  }, [])
  return current
}

/** Shows or closes the window with the task's page. */
export function TaskPipButton({ task, current }: { task: BackgroundTask; current: string | null }) {
  const [error, setError] = useState('')
  if (!taskPipAvailable(task)) return null
  const isOpen = current === task.id

  async function toggle(): Promise<void> {
    // An error of an earlier try must not stay in the tooltip while a new one runs.
    setError('')
    try {
      if (isOpen) await window.jarnIsland.closeTaskPip()
      else if (!(await window.jarnIsland.openTaskPip(task.id)).ok) setError('Nothing to show yet.')
    } catch {
      setError('The live view could not open.')
    }
  }
  const title = error || (isOpen ? 'Close the live view' : 'Watch this task in a small window')
  return (
    <Button small aria-pressed={isOpen} title={title} onClick={toggle}>
      {isOpen ? 'Close view' : 'Watch'}
    </Button>
  )
}
