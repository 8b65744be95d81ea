import type { Page } from 'playwright-core'
import type { TaskPipFrame } from '../../../shared/tasks/task-view.ts'
import { VIEWPORT } from '../../browsers/own-browser/launch-chromium.ts'

const QUALITY = 50
const EVERY_NTH_FRAME = 2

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
  let isStopped = false
  let latest = Number.NEGATIVE_INFINITY
  session.on('Page.screencastFrame', ({ data, metadata, sessionId }) => {
    // The browser waits for this before it sends the next one.
    session.send('Page.screencastFrameAck', { sessionId }).catch(() => {})
    const now = Date.now()
    if (isStopped || now - latest < intervalMs) return
    latest = now
    onFrame({
      dataUrl: `data:image/jpeg;base64,${data}`,
      width: metadata.deviceWidth || VIEWPORT.width,
      height: metadata.deviceHeight || VIEWPORT.height,
      capturedAt: now,
    })
  })
  await session.send('Page.startScreencast', {
    format: 'jpeg',
    quality: QUALITY,
    everyNthFrame: EVERY_NTH_FRAME,
    maxWidth,
    maxHeight: VIEWPORT.height,
  })
  return async () => {
    if (isStopped) return
    isStopped = true
    await session.send('Page.stopScreencast').catch(() => {})
    await session.detach().catch(() => {})
  }
}
