/*
 * Decodes a screenshot, draws a pointing stroke on its pixels and encodes the result as JPEG
 * again. A failure at any of these steps is logged and gives null, so callers needn't catch.
 */
import type { Point } from '../../../../shared/desktop/frame.ts'
import { drawStroke, type StrokeStyle } from '../../../../shared/overlay/pointing/draw-stroke.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { IMAGE_ROUTE_BUDGETS } from '../capture/budgets.ts'
import { toBitmap } from './bitmap.ts'
import { decodeBase64Image, inspectImageDimensions } from './inspect.ts'
import { encodeJpeg } from './jpeg.ts'
import type { Size } from './size.ts'

/** Draws the stroke on a frame and returns the JPEG in base64. Null when the frame is not of its stated size. */
export async function compositeWithNativeImage(
  frame: Size & { screenshot: string },
  pointsPx: readonly Point[],
  style: StrokeStyle,
): Promise<string | null> {
  try {
    const image = decodeBase64Image(frame.screenshot)
    const size = inspectImageDimensions(image)
    // The points are pixels of the stated size, so on an image of another size the stroke would
    // land in the wrong place. An unreadable header leaves `size` undefined and ends here, too.
    if (size?.width !== frame.width || size.height !== frame.height) return null
    const bitmap = await toBitmap(image, size)
    drawStroke(bitmap, pointsPx, style)
    return (await encodeJpeg(bitmap, IMAGE_ROUTE_BUDGETS.pointing.quality)).toString('base64')
  } catch (error) {
    console.warn('[jarn-pointing] composite failed:', messageOf(error))
    return null
  }
}
