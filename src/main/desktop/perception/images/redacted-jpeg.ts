import type { Rectangle } from '../../../../platform/screen.ts'
import type { Frame } from '../../../../shared/desktop/frame.ts'
import { redactionRects, type ScreenRow } from '../privacy/sensitive-rows.ts'
import { blackoutBitmap, toBitmap } from './bitmap.ts'
import { inspectImageDimensions } from './inspect.ts'
import { encodeJpeg, encodeWithinBudget } from './jpeg.ts'
import type { Size } from './size.ts'

interface Redaction {
  rows: readonly ScreenRow[]
  /** Further parts of the screen to black out. */
  areas?: readonly Frame[]
  /** The area of the screen that the image shows, after any crop. */
  covered: Rectangle | undefined
}

interface JpegPlan extends Redaction {
  crop?: Rectangle
  fit(size: Size): Size
  quality: number
  maxBytes?: number
}

/**
 * Crops, shrinks, blacks out the sensitive rows and encodes. Returns null when the image can't be decoded, a
 * sensitive row can't be placed, or the result exceeds `maxBytes`.
 */
export async function redactedJpeg(
  image: Uint8Array,
  plan: JpegPlan,
): Promise<(Size & { bytes: Buffer }) | null> {
  const { crop, quality, maxBytes } = plan
  const source = crop ?? inspectImageDimensions(image)
  if (!source) return null
  const { width, height } = plan.fit(source)
  const rects = redactionRects(plan.rows, plan.covered, { width, height }, plan.areas)
  if (!rects) return null
  try {
    const bitmap = await toBitmap(image, { width, height }, crop)
    blackoutBitmap(bitmap, rects)
    const { bytes } = await encodeWithinBudget((each) => encodeJpeg(bitmap, each), quality, maxBytes)
    return maxBytes && bytes.length > maxBytes ? null : { bytes, width, height }
  } catch {
    return null
  }
}
