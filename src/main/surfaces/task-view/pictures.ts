/*
 * Delivers pictures of a task's page from one of two sources behind the same stop function. A
 * browser pushes its own screencast frames, while a window of the user's is captured once a
 * second. Both check a stopped flag before they pass a frame on, since work already under way can
 * finish after the stop.
 */
import type { TaskPipFrame } from '../../../shared/tasks/task-view.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { unrefTimer } from '../../../shared/util/unref-timer.ts'
import { log, type TaskPipDeps, type TaskPipSource } from './deps.ts'

export const TASK_PIP_FRAME_WIDTH = 960
const TASK_PIP_SCREENCAST_INTERVAL_MS = 250
const TASK_PIP_WINDOW_CAPTURE_MS = 1000
const MESSAGE_CHARS = 120

export interface PictureStream {
  kind: TaskPipSource['kind']
  /** The page that a screencast shows. */
  pageKey?: string
  /** Later pictures of this stream are dropped. */
  stop(): void
}

interface StreamDeps extends Pick<TaskPipDeps, 'captureWindow'> {
  onFrame(frame: TaskPipFrame): void
  /** The stream could not start. */
  onFailed(): void
}

type Screencast = Extract<TaskPipSource, { kind: 'screencast' }>
type WindowSource = Extract<TaskPipSource, { kind: 'window' }>

function streamScreencast(
  { browser, pageKey }: Screencast,
  { onFrame, onFailed }: StreamDeps,
): PictureStream {
  let isStopped = false
  const started = browser
    .startScreencast({
      maxWidth: TASK_PIP_FRAME_WIDTH,
      intervalMs: TASK_PIP_SCREENCAST_INTERVAL_MS,
      onFrame: (frame) => {
        if (!isStopped) onFrame(frame)
      },
    })
    .catch((error) => {
      // A failed start becomes null, the same result as no open page, so both reach the one
      // failure callback below.
      log(`screencast did not start: ${messageOf(error).slice(0, MESSAGE_CHARS)}`)
      return null
    })
  void started.then((stop) => {
    if (!stop && !isStopped) onFailed()
  })
  return {
    kind: 'screencast',
    pageKey,
    // The start may still be pending. Its stop function is then called as soon as it arrives, so
    // the screencast doesn't run on unseen.
    stop() {
      isStopped = true
      void started.then((stop) => stop?.()).catch(() => {})
    },
  }
}

function streamWindow(source: WindowSource, { captureWindow, onFrame }: StreamDeps): PictureStream {
  let isStopped = false
  let isCapturing = false
  async function capture(): Promise<void> {
    // A turn is skipped while a slow capture is still running, so captures don't pile up.
    if (isCapturing) return
    isCapturing = true
    try {
      const windowId = await source.windowId()
      // Looking up the window takes time, so the flag is read again before the capture, and once
      // more after it.
      const frame = windowId === null || isStopped ? null : await captureWindow(windowId)
      if (frame && !isStopped) onFrame(frame)
    } catch {
      // The next turn tries again.
    }
    isCapturing = false
  }
  const timer = setInterval(() => void capture(), TASK_PIP_WINDOW_CAPTURE_MS)
  unrefTimer(timer)
  // The first picture is taken at once instead of after a second.
  void capture()
  return {
    kind: 'window',
    stop() {
      isStopped = true
      clearInterval(timer)
    },
  }
}

/** Starts the pictures of a task's page. */
export const startPictures = (source: TaskPipSource, deps: StreamDeps): PictureStream =>
  source.kind === 'screencast' ? streamScreencast(source, deps) : streamWindow(source, deps)
