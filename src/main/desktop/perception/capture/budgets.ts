/*
 * Sets the width, quality and byte budgets for each image route and works out how far an image
 * must shrink. fitImageSize takes the scale that meets the side and pixel limits, then lowers it
 * in small steps until the token limit holds too.
 */
import { type Size, scaledSize } from '../images/size.ts'

export type ImageRoute = 'computer' | 'pointing' | 'context'

export const IMAGE_ROUTE_BUDGETS: Record<
  ImageRoute,
  { maxWidth: number; quality: number; maxBytes: number }
> = {
  computer: { maxWidth: 1440, quality: 70, maxBytes: 400 * 1024 },
  pointing: { maxWidth: 1568, quality: 80, maxBytes: 600 * 1024 },
  context: { maxWidth: 1568, quality: 72, maxBytes: 600 * 1024 },
}

/** The largest image that the model takes without shrinking it, which would shift the coordinates it returns. */
const MODEL_IMAGE_CEILING = {
  maxLongEdge: 2576,
  maxSide: 2000,
  maxPixels: 3_750_000,
  maxVisualTokens: 4784,
}

const PATCH_PX = 28
const SHRINK_FACTOR = 0.99
const MAX_SHRINK_STEPS = 64

/**
 * A patch that is only partly covered counts in full: 1568x882 gives 56 by 32 patches, so 1792
 * tokens.
 */
const visualTokens = ({ width, height }: Size): number =>
  Math.ceil(width / PATCH_PX) * Math.ceil(height / PATCH_PX)

/**
 * A maxWidth of 0 means no width limit, and the leading 1 prevents enlarging. For 2880x1800 with a
 * maxWidth of 1440 the width decides, and the scale is 0.5.
 */
function imageFitScale(size: Size, maxWidth = 0): number {
  const [width, height] = [Math.max(1, size.width), Math.max(1, size.height)]
  const { maxLongEdge, maxSide, maxPixels } = MODEL_IMAGE_CEILING
  return Math.min(
    1,
    maxWidth > 0 ? maxWidth / width : 1,
    Math.min(maxLongEdge, maxSide) / Math.max(width, height),
    Math.sqrt(maxPixels / (width * height)),
  )
}

const withinTokens = (size: Size) => visualTokens(size) <= MODEL_IMAGE_CEILING.maxVisualTokens

export const fitsModelImage = (size: Size): boolean => imageFitScale(size) === 1 && withinTokens(size)

/** The size within the width limit and the model's ceiling; never larger than the image. */
export function fitImageSize(size: Size, maxWidth?: number): Size & { scale: number } {
  // Rounding up to whole patches rules out a direct formula, hence the steps. 2000x1875 passes the
  // other limits but needs 72 * 67 = 4824 tokens; one step of 0.99 brings it to 71 * 67 = 4757.
  let scale = imageFitScale(size, maxWidth)
  for (let step = 0; step < MAX_SHRINK_STEPS && !withinTokens(scaledSize(size, scale)); step++)
    scale *= SHRINK_FACTOR
  return { ...scaledSize(size, scale), scale }
}
