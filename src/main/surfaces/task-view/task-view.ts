import type { Platform } from '../../../platform/platform.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { TASK_PIP_IPC } from '../../../shared/ipc/task-view.ts'
import { isFinished } from '../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import {
  type TaskPipAnswered,
  type TaskPipFrame,
  type TaskPipOpened,
  type TaskPipState,
  taskPipAvailable,
  taskPipWaitIsPlainQuestion,
} from '../../../shared/tasks/task-view.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { unrefTimer } from '../../../shared/util/unref-timer.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import { unlessDestroyed } from '../unless-destroyed.ts'
import { createAutoOpen } from './auto-open.ts'
import { log, shortId, type TaskPipDeps } from './deps.ts'
import { type PictureStream, startPictures } from './pictures.ts'
import type { pipBoundsStore } from './placement.ts'
import { taskPipBounds, userPipArea } from './placement.ts'
import { taskPipState } from './task-state.ts'

const TASK_PIP_DONE_LINGER_MS = 12_000
const MESSAGE_CHARS = 120

interface TaskViewDeps extends TaskPipDeps {
  screen: Platform['screen']
  boundsStore: ReturnType<typeof pipBoundsStore>
  /** Creates the hidden window. `onLoaded` runs when its page listens. */
  createWindow(bounds: ReturnType<typeof taskPipBounds>, onLoaded: () => void): AppWindow
}

/** The task that the window shows, with what goes when another one takes its place. */
interface Shown {
  taskId: string
  stream?: PictureStream
  closing?: NodeJS.Timeout
  frame: TaskPipFrame | null
  state: TaskPipState | null
}

export type TaskView = ReturnType<typeof createTaskView>

/** The small window that shows one task's page while it works. It never takes the keyboard. */
export function createTaskView(deps: TaskViewDeps) {
  const { screen, boundsStore, now = Date.now } = deps
  let panel: { window: AppWindow; displayId: number; isLoaded: boolean } | null = null
  let shown: Shown | null = null

  const liveWindow = () => unlessDestroyed(panel?.window ?? null)
  const { background } = IPC_DOMAIN

  function changed(taskId: string | null): void {
    try {
      deps.onChange(taskId)
    } catch {
      // The island reads the current task when it is shown again.
    }
  }

  function stopStream(): void {
    const stream = shown?.stream
    if (shown) delete shown.stream
    stream?.stop()
  }

  function pushState(task: BackgroundTask): void {
    if (!shown) return
    const source = shown.stream?.kind ?? deps.source(task.id)?.kind ?? 'none'
    shown.state = taskPipState(task, source, now())
    const window = liveWindow()
    if (window) emitDomainEvent(window, background, TASK_PIP_IPC.state, shown.state)
  }

  function startStream(task: BackgroundTask): void {
    const source = deps.source(task.id)
    const on = shown
    if (!on || on.stream || !source) return
    const stream = startPictures(source, {
      captureWindow: deps.captureWindow,
      onFrame(frame) {
        if (shown !== on) return
        on.frame = frame
        const window = liveWindow()
        if (window) emitDomainEvent(window, background, TASK_PIP_IPC.frame, frame)
      },
      onFailed() {
        // The next change of the task tries again.
        if (on.stream === stream) delete on.stream
      },
    })
    on.stream = stream
  }

  function close(why = 'closed'): void {
    if (!panel && !shown) return
    stopStream()
    clearTimeout(shown?.closing)
    const window = liveWindow()
    const wasShown = shown !== null
    panel = null
    shown = null
    window?.destroy()
    if (wasShown) log(`closed (${why}); the frame stream stopped`)
    changed(null)
  }

  function createPanel(): void {
    const { displayId, workArea } = userPipArea(screen)
    const bounds = taskPipBounds(workArea, boundsStore.load()[displayId])
    const window = deps.createWindow(bounds, () => {
      if (panel !== created || window.isDestroyed()) return
      created.isLoaded = true
      window.setBounds(bounds)
      window.showInactive()
      log(`shown inactive at ${bounds.width}x${bounds.height}`)
      const task = shown && deps.task(shown.taskId)
      if (!task) return
      pushState(task)
      if (!isFinished(task)) startStream(task)
    })
    const created = { window, displayId, isLoaded: false }
    panel = created
    const keepBounds = () => {
      if (panel === created && created.isLoaded) boundsStore.save(displayId, window.bounds())
    }
    window.on('moved', keepBounds)
    window.on('resized', keepBounds)
    window.on('closed', () => {
      if (panel === created) close('window closed')
    })
  }

  function open(taskId: string): TaskPipOpened {
    const task = deps.task(taskId)
    if (!task) return { ok: false, reason: 'no-task' }
    if (!taskPipAvailable(task)) return { ok: false, reason: 'not-watchable' }
    if (shown?.taskId === taskId && liveWindow()) return { ok: true }
    stopStream()
    clearTimeout(shown?.closing)
    shown = { taskId, frame: null, state: null }
    autoOpen.note(taskId)
    if (!liveWindow()) createPanel()
    pushState(task)
    if (panel?.isLoaded) startStream(task)
    log(`opened on task ${shortId(taskId)} (${task.handoffBrowser?.mode ?? 'browser'})`)
    changed(taskId)
    return { ok: true }
  }

  /** Closes the window after a while, if nothing has changed by then. */
  function closeSoon(on: Shown): void {
    on.closing ??= setTimeout(() => {
      delete on.closing
      const task = deps.task(on.taskId)
      if (shown !== on) return
      if (!task || isFinished(task)) close('task ended')
      else if (taskPipWaitIsPlainQuestion(task)) close('asked a question')
    }, TASK_PIP_DONE_LINGER_MS)
    unrefTimer(on.closing)
  }

  function follow(): void {
    const on = shown
    if (!on) return
    const task = deps.task(on.taskId)
    if (!task || task.dismissedAt) {
      close('task gone')
      return
    }
    pushState(task)
    const isOver = isFinished(task)
    if (isOver || taskPipWaitIsPlainQuestion(task)) {
      if (isOver && on.stream) {
        stopStream()
        log(`task ${task.status}; stream stopped, closing in ${TASK_PIP_DONE_LINGER_MS}ms`)
      } else if (!isOver && !on.closing)
        log(`task ${shortId(task.id)} asked a question; closing in ${TASK_PIP_DONE_LINGER_MS}ms`)
      closeSoon(on)
      if (isOver) return
    }
    if (!panel?.isLoaded) return
    const source = deps.source(task.id)
    const { stream } = on
    const isOther =
      stream &&
      source &&
      (source.kind !== stream.kind || (source.kind === 'screencast' && source.pageKey !== stream.pageKey))
    if (isOther) stopStream()
    startStream(task)
  }

  const autoOpen = createAutoOpen({
    shown: () => shown?.taskId ?? null,
    open: (taskId) => open(taskId).ok,
  })

  return {
    current: () => shown?.taskId ?? null,
    open,
    close,
    seedAutoOpened: autoOpen.seed,

    /** To be called with the whole list after every change. */
    onTasks(tasks: readonly BackgroundTask[]): void {
      follow()
      autoOpen.onTasks(tasks)
    },

    /** What a page that has just loaded shows first. */
    hello: () => ({ state: shown?.state ?? null, frame: shown?.frame ?? null }),

    /** Takes only a choice that the shown task offers now. */
    async answer(choice: unknown): Promise<TaskPipAnswered> {
      const task = shown && deps.task(shown.taskId)
      if (!task) return { ok: false, reason: 'no-task' }
      const choices = taskPipState(task, 'none', now()).ask?.choices ?? []
      if (typeof choice !== 'string' || !choices.includes(choice))
        return { ok: false, reason: 'not-a-choice' }
      log(`"${choice}" tapped for task ${shortId(task.id)}`)
      try {
        await deps.answer(task.id, choice)
        return { ok: true }
      } catch (error) {
        log(`answer did not go through (${messageOf(error).slice(0, MESSAGE_CHARS)})`)
        return { ok: false, reason: 'refused' }
      }
    },
  }
}
