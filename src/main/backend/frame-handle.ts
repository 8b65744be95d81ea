import type { FrameStore } from './frame-store.ts'

const FRAME_RING_NO_ASK = 'no-ask'

interface FrameHandleDeps {
  askId(): string | undefined
  put: FrameStore['putFrame']
}

/** Stores an observation's screenshot, so that a page's later turns can send it by its handle. Never throws. */
export function attachFrameHandle<Result extends { screenshot?: string; width?: number; height?: number }>(
  result: Result,
  { askId, put }: FrameHandleDeps,
): Result & { frameHandle?: string } {
  const { screenshot, width, height } = result
  if (!screenshot) return result
  try {
    const size = width && height ? { width, height } : {}
    const frameHandle = put(screenshot, { askId: askId() || FRAME_RING_NO_ASK, ...size })
    return frameHandle ? { ...result, frameHandle } : result
  } catch {
    return result
  }
}
