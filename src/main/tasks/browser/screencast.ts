import type { Page } from 'playwright-core'
import type { TaskPipFrame } from '../../../shared/tasks/task-view.ts'
import { VIEWPORT } from '../../browsers/own-browser/launch-chromium.ts'

const QUALITY = 50

export interface ScreencastOptions {
  maxWidth: number
  /** The least time between two pictures. */
  intervalMs: number
  onFrame(frame: TaskPipFrame): void
}

/**
 * Sends pictures of the page whenever it changes. They come from the page itself, so no permission for screen recording is
 * needed. Returns a function that stops them.
 */
export async function startScreencast(
  page: Page,
  { maxWidth, intervalMs, onFrame }: ScreencastOptions,
): Promise<() => Promise<void>> {
  const session = await page.context().newCDPSession(page)
  const send = (...call: Parameters<typeof session.send>) => session.send(...call).catch(() => {})
  let isStopped = false
  let pause: NodeJS.Timeout | undefined
  let hasChanged = false

  const start = () =>
    session.send('Page.startScreencast', {
      format: 'jpeg',
      quality: QUALITY,
      maxWidth,
      maxHeight: VIEWPORT.height,
    })
  /** The browser sends two pictures, and drops those of later changes until it gets a reply. A new start sends the latest. */
  function proceed(sessionId: number): void {
    pause = undefined
    if (!hasChanged) return void send('Page.screencastFrameAck', { sessionId })
    hasChanged = false
    void send('Page.stopScreencast')
    start().catch(() => {})
  }

  session.on('Page.screencastFrame', ({ data, metadata, sessionId }) => {
    if (pause) hasChanged = true
    if (isStopped || pause) return
    pause = setTimeout(() => proceed(sessionId), intervalMs)
    onFrame({
      dataUrl: `data:image/jpeg;base64,${data}`,
      width: metadata.deviceWidth || VIEWPORT.width,
      height: metadata.deviceHeight || VIEWPORT.height,
      capturedAt: Date.now(),
    })
  })
  await start()
  return async () => {
    if (isStopped) return
    isStopped = true
    clearTimeout(pause)
    await send('Page.stopScreencast')
    await session.detach().catch(() => {})
  }
}
