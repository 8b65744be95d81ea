import type { Capture, MainHandsDeps } from './deps.ts'
import type { FrameGeometry } from './geometry.ts'

export const TURN_LONG_EDGE = 1024
const ZOOM_LONG_EDGE = 2000

export interface FrameInfo extends FrameGeometry {
  /** The frame store's id. */
  ref: string
}

/**
 * Stores a capture's picture at the size that the model is shown. The picture of a turn takes no more bytes than the
 * capture, while a zoom stays as sharp as it can. A picture that cannot be scaled is stored as it is.
 */
export async function storeFrame(
  { backend: { frameStore }, normalizeFrame }: Pick<MainHandsDeps, 'backend' | 'normalizeFrame'>,
  askId: string,
  capture: Capture,
  { isZoom = false } = {},
): Promise<FrameInfo | undefined> {
  const { screenshot } = capture
  const [capW, capH] = [Math.round(capture.width ?? 0), Math.round(capture.height ?? 0)]
  if (!screenshot || capW <= 0 || capH <= 0) return undefined
  const original = { base64: screenshot, width: capW, height: capH }
  const maxLongEdge = isZoom ? ZOOM_LONG_EDGE : TURN_LONG_EDGE
  const maxBytes = isZoom ? undefined : Buffer.byteLength(screenshot, 'base64')
  // Encoding it again would only lose detail and time.
  const fits = Math.max(capW, capH) <= maxLongEdge
  const scaled = fits
    ? undefined
    : await normalizeFrame(screenshot, { width: capW, height: capH, maxLongEdge, maxBytes }).catch(
        () => undefined,
      )
  for (const { base64, width, height } of scaled?.ok ? [scaled, original] : [original]) {
    const ref = frameStore.putFrame(base64, { askId, width, height })
    if (ref) return { ref, modelW: width, modelH: height, capW, capH }
  }
  return undefined
}
