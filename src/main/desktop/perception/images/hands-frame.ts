/*
 * Prepares screen images for the model, either a whole frame or a region cut out of one. Both ways
 * decode the base64 first, into file bytes or, for PPM and raw pixels, into an RGBA bitmap. They
 * then choose a target size and a byte limit and hand over to the same encoder, which tries
 * lossless WebP before JPEG. Bad input and encoding errors come back as a result with `ok: false`
 * and a reason.
 */
import type { Rectangle } from '../../../../platform/screen.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { fitsModelImage } from '../capture/budgets.ts'
import { type Bitmap, blackBitmap, type ImageSource, swapRedAndBlue, toBitmap } from './bitmap.ts'
import { decodeBase64Image, inspectImageDimensions, MIN_IMAGE_BYTES, ppmHeader } from './inspect.ts'
import { encodeJpeg } from './jpeg.ts'
import { fitLongEdge, type Size } from './size.ts'
import { encodeRgbaToWebpVp8l } from './webp/encode.ts'

const HANDS_WEBP_MAX_LONG_EDGE = 1440
const HANDS_WEBP_MAX_BYTES = 300 * 1024
const HANDS_WEBP_DEFAULT_QUALITY = 75
const HANDS_WEBP_QUALITY_LADDER = [75, 62, 50, 40]
const ZOOM_QUALITY_LADDER = [68, 55, 42]
const ZOOM_LONG_EDGE = 2000
const MIN_BYTE_LIMIT = 4096

type Failure = 'empty_or_too_small' | 'unrecognized_image' | 'webp_encoder_unavailable'
type Via = 'passthrough' | 'vp8l' | 'shell-jpeg'

interface HandsImage extends Size {
  ok: true
  buffer: Buffer
  base64: string
  mime: 'image/webp' | 'image/jpeg'
  bytes: number
  /**
   * For a WebP result this is the quality that was asked for, not one that shaped the bytes.
   */
  quality: number
  via: Via
}

export type HandsImageResult = HandsImage | { ok: false; reason: Failure }

interface Options extends Partial<Size> {
  maxBytes?: number
  quality?: number
  /** With `width` and `height`, for raw pixels: "rgba", or anything else for BGRA. */
  rawFormat?: string
}

interface Input extends Size {
  source: ImageSource
  isWebp?: boolean
}

function ppmBitmap(bytes: Buffer): Bitmap | null {
  const header = ppmHeader(bytes)
  if (!header || bytes.length < header.length + header.width * header.height * 3) return null
  const bitmap = blackBitmap(header)
  // Three bytes are copied for each pixel and every fourth is skipped, which leaves the alpha at
  // the 255 that `blackBitmap` put there.
  for (let from = header.length, to = 0; to < bitmap.data.length; to++)
    if (to % 4 < 3) bitmap.data[to] = bytes[from++]!
  return bitmap
}

function rawBitmap(bytes: Buffer, { rawFormat, width = 0, height = 0 }: Options): Bitmap | null {
  // Raw pixels carry no header, so the format and both sizes must come from the caller. Too few
  // bytes are refused, and surplus ones are cut off below.
  if (!rawFormat || width < 1 || height < 1 || bytes.length < width * height * 4) return null
  const pixels = bytes.subarray(0, width * height * 4)
  return { data: rawFormat === 'rgba' ? pixels : swapRedAndBlue(pixels), width, height }
}

function readInput(base64: string, options: Options): Input | Failure {
  const bytes = decodeBase64Image(base64)
  if (bytes.length < MIN_IMAGE_BYTES) return 'empty_or_too_small'
  const facts = inspectImageDimensions(bytes)
  // PNG, JPEG and WebP stay as file bytes for sharp to decode. Bytes without a known header are
  // tried as raw pixels.
  if (facts && facts.mime !== 'image/x-portable-pixmap')
    return { ...facts, source: bytes, isWebp: facts.mime === 'image/webp' }
  const bitmap = facts ? ppmBitmap(bytes) : rawBitmap(bytes, options)
  return bitmap ? { ...bitmap, source: bitmap } : 'unrecognized_image'
}

function handsImage(buffer: Buffer, { width, height }: Size, quality: number, via: Via): HandsImage {
  const mime = via === 'shell-jpeg' ? 'image/jpeg' : 'image/webp'
  return {
    ok: true,
    buffer,
    base64: buffer.toString('base64'),
    mime,
    width,
    height,
    bytes: buffer.length,
    quality,
    via,
  }
}

/** Lossless WebP when it fits or the source is raw pixels; otherwise JPEG at falling qualities. */
async function encode(
  source: ImageSource,
  plan: { size: Size; crop?: Rectangle; maxBytes: number; quality: number; ladder: number[] },
): Promise<HandsImageResult> {
  const { size, crop, maxBytes, ladder } = plan
  try {
    const bitmap = await toBitmap(source, size, crop)
    // With a limit the lossless encoder returns null for a larger file, and JPEG follows. A bitmap
    // source, which includes PPM, sets no limit here.
    const webpMaxBytes = source instanceof Uint8Array ? maxBytes : undefined
    const webp = await encodeRgbaToWebpVp8l(bitmap.data, size.width, size.height, webpMaxBytes)
    if (webp) return handsImage(webp, size, plan.quality, 'vp8l')
    const jpegAt = async (quality: number) =>
      handsImage(await encodeJpeg(bitmap, clamp(Math.round(quality), 10, 100)), size, quality, 'shell-jpeg')
    let image = await jpegAt(plan.quality)
    // Steps that aren't below the present quality are skipped, so a start at 75 goes on with 62,
    // 50 and 40. The loop stops encoding once the image fits; the last step is returned even when
    // it doesn't.
    for (const quality of ladder)
      if (image.bytes > maxBytes && quality < image.quality) image = await jpegAt(quality)
    return image
  } catch {
    return { ok: false, reason: 'webp_encoder_unavailable' }
  }
}

/** Turns any frame into a small image that the model accepts. */
export async function normalizeHandsFrameToWebP(
  base64: string,
  options: Options & { maxLongEdge?: number } = {},
): Promise<HandsImageResult> {
  const input = readInput(base64, options)
  if (typeof input === 'string') return { ok: false, reason: input }
  const { source } = input
  const { quality = HANDS_WEBP_DEFAULT_QUALITY } = options
  const maxLongEdge = clamp(options.maxLongEdge ?? HANDS_WEBP_MAX_LONG_EDGE, 64, 2048)
  const maxBytes = Math.max(MIN_BYTE_LIMIT, options.maxBytes ?? HANDS_WEBP_MAX_BYTES)
  const fits = Math.max(input.width, input.height) <= maxLongEdge
  // A WebP that is already small enough in pixels and bytes is returned untouched, which spares a
  // decoding and a second encoding.
  if (input.isWebp && fits && Buffer.isBuffer(source) && source.length <= maxBytes)
    return handsImage(source, input, quality, 'passthrough')
  return encode(source, {
    size: fitLongEdge(input, maxLongEdge),
    maxBytes,
    quality,
    ladder: HANDS_WEBP_QUALITY_LADDER,
  })
}

/** Maps a span of the caller's coordinates to at least one pixel inside the image. */
function pixelSpan(one: number, other: number, origin: number, extent: number, pixels: number) {
  const toPixel = (point: number) => ((point - origin) * pixels) / extent
  // The corners may come in either order. From 30.5 to 10, with origin 0, extent 100 and 50
  // pixels, the edges are 15.25 and 5: `first` is 5 and `count` is 16 - 5 = 11.
  const first = clamp(Math.floor(toPixel(Math.min(one, other))), 0, pixels - 1)
  // A span wholly outside still yields one pixel. From 200 to 300 in the same space, `first` is
  // held at 49 and `count` at 1, so sharp never gets an empty crop or one beyond the edge.
  return { first, count: clamp(Math.ceil(toPixel(Math.max(one, other))) - first, 1, pixels - first) }
}

/**
 * Cuts a region out of a frame. The corners are global points when `displayBounds` is given, and otherwise pixels
 * of an image of `width` by `height`.
 */
export async function cropZoomRegionToWebP(
  base64: string,
  { x1, y1, x2, y2 }: { x1: number; y1: number; x2: number; y2: number },
  options: Options & { displayBounds?: Rectangle; maxWidth?: number } = {},
): Promise<HandsImageResult> {
  const input = readInput(base64, options)
  if (typeof input === 'string') return { ok: false, reason: input }
  const { displayBounds, width = 0, height = 0, maxWidth, quality = 80 } = options
  // Bounds without an area are passed over, since the extent is a divisor in `pixelSpan`. Missing
  // sizes fall back to those of the image, where one unit is one pixel.
  const space =
    displayBounds && displayBounds.width > 0 && displayBounds.height > 0
      ? displayBounds
      : { x: 0, y: 0, width: width > 0 ? width : input.width, height: height > 0 ? height : input.height }
  const x = pixelSpan(x1, x2, space.x, space.width, input.width)
  const y = pixelSpan(y1, y2, space.y, space.height, input.height)
  const crop = { x: x.first, y: y.first, width: x.count, height: y.count }
  const tooLarge = !fitsModelImage(crop) || (!!maxWidth && crop.width > maxWidth)
  // A crop within the limits keeps its own pixels. A `maxWidth` of 0 counts as none, and a given
  // one is applied to the long edge.
  const size = tooLarge ? fitLongEdge(crop, maxWidth || ZOOM_LONG_EDGE) : crop
  const maxBytes = Math.max(MIN_BYTE_LIMIT, options.maxBytes ?? 2 * HANDS_WEBP_MAX_BYTES)
  return encode(input.source, { size, crop, maxBytes, quality, ladder: ZOOM_QUALITY_LADDER })
}
