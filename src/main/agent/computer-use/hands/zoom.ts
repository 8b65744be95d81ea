/*
 * Captures the rectangle first and stores the frame only if that worked, reporting either failure
 * as an error value.
 */
import type { Capture } from './deps.ts'
import { storeFrame } from './frames.ts'
import type { ZoomRect } from './geometry.ts'
import type { Run } from './run.ts'

/** Stores an enlarged part of the screen. `rect` is in capture pixels. */
export async function executeZoom(
  { deps, request, attempt }: Run,
  rect: ZoomRect,
): Promise<{ ok: true; frameRef: string } | { ok: false; error: string }> {
  const capture = await attempt<Capture>(() => deps.computerAct.zoom([rect.x1, rect.y1, rect.x2, rect.y2]), {
    ok: false,
  })
  // An empty error text also falls back to the generic code.
  if (!capture.ok) return { ok: false, error: capture.error || 'zoom_capture_failed' }
  // The `undefined` fallback is what becomes `zoom_store_failed` below.
  const frame = await attempt(() => storeFrame(deps, request.askId, capture, { isZoom: true }), undefined)
  return frame ? { ok: true, frameRef: frame.ref } : { ok: false, error: 'zoom_store_failed' }
}
