/*
 * Connects the task window to the platform, the IPC channels and the application's lifecycle. Each
 * change of the task list is stored in one shared variable, then passed to the view and to the
 * optional opener of final pages. The view looks tasks up in that variable and reports the task it
 * shows to the island window. On start the handlers are registered and both consumers are seeded
 * with the known tasks; on quitting, both are shut down.
 */
import { z } from 'zod'
import type { Platform } from '../../../platform/platform.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { TASK_PIP_IPC } from '../../../shared/ipc/task-view.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import { createFloatingWindow } from '../floating-window.ts'
import { loadOwnPage } from '../own-page.ts'
import type { PageGuard } from '../page-guard.ts'
import type { TaskPipDeps } from './deps.ts'
import { createFinalPages, type FinalPagesDeps, openUrlInUserBrowser } from './final-pages.ts'
import { pipBoundsStore } from './placement.ts'
import { createTaskView } from './task-view.ts'

/**
 * The two omitted members are supplied here, from the latest list and the island window.
 */
interface TaskViewInstallDeps extends Omit<TaskPipDeps, 'task' | 'onChange'> {
  platform: Platform
  lifecycle: Lifecycle
  surfaces: Pick<PageGuard, 'hardenPageContents'> & { getIslandWindow(): AppWindow | null }
  /** The tasks that are known when Jarn starts. */
  tasks(): readonly BackgroundTask[]
  /** Without it no page of a finished hand-off is opened. */
  finalPages?: Omit<FinalPagesDeps, 'openInBrowser'>
}

/** The window that shows the page of a background task. */
export function installTaskView(deps: TaskViewInstallDeps) {
  const { platform, lifecycle, surfaces, tasks, finalPages } = deps
  const { messages, os, screen, windows } = platform
  const { background } = IPC_DOMAIN
  let latest: readonly BackgroundTask[] = []

  const view = createTaskView({
    ...deps,
    screen,
    boundsStore: pipBoundsStore(lifecycle.keep('taskView')),
    // Reads the list at the time of the call, so the view gets the current state of a task and
    // undefined for one that has left the list.
    task: (id) => latest.find((task) => task.id === id),
    onChange: (taskId) =>
      emitDomainEvent(surfaces.getIslandWindow(), background, TASK_PIP_IPC.changed, taskId),
    createWindow(bounds, onLoaded) {
      const window = createFloatingWindow(windows, {
        title: 'Jarn task',
        ...bounds,
        resizable: true,
        movable: true,
        focusable: false,
        page: { name: 'task-view', throttleWhenHidden: false },
      })
      window.setAlwaysOnTop(true, 'floating')
      surfaces.hardenPageContents(window.page, { name: 'task-pip' })
      // The view learns that its page is ready only when loading succeeds; a failure is just
      // logged.
      loadOwnPage(platform, window).then(onLoaded, (error) =>
        console.warn('[jarn-pip] the page could not be loaded:', error),
      )
      return window
    },
  })
  // Stays undefined without the option, hence the optional calls below.
  const pages =
    finalPages && createFinalPages({ ...finalPages, openInBrowser: (url) => openUrlInUserBrowser(os, url) })

  lifecycle.onStart('task-view', () => {
    const { handle } = createDomainIpcShim(messages, background)
    const id = z.string().min(1)
    // The island chooses which task is shown, while the window's own page may only close it, say
    // hello and answer.
    handle(TASK_PIP_IPC.open, { callers: ['island'], args: [id] }, (_event, taskId) => view.open(taskId))
    handle(TASK_PIP_IPC.close, { callers: ['island', 'task-view'] }, () => view.close())
    handle(TASK_PIP_IPC.current, { callers: ['island'] }, view.current)
    handle(TASK_PIP_IPC.hello, { callers: ['task-view'] }, view.hello)
    handle(TASK_PIP_IPC.answer, { callers: ['task-view'], args: [z.string()] }, (_event, choice) =>
      view.answer(choice),
    )
    latest = tasks()
    // Seeding marks these tasks as already considered, so that work from an earlier run opens
    // neither the window nor a browser page.
    view.seedAutoOpened(latest)
    pages?.seed(latest)
  })
  lifecycle.onCleanUp('will-quit', 'task-view', () => {
    pages?.dispose()
    view.close('quit')
  })

  return {
    /** To be called with the whole list after every change. */
    taskPipOnTasks(list: readonly BackgroundTask[]): void {
      // Stored first, because the view may look up a task while it handles the list.
      latest = list
      view.onTasks(list)
      pages?.onTasks(list)
    },
  }
}
