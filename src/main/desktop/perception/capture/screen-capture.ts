/*
 * Turns captures of the displays into a JPEG of one display, a JPEG of a region, a tiny grey
 * glance, or bitmaps of several displays. The paths share an order: check the permission, capture,
 * match a source to the display, then crop and resize. The privacy gate can close during a wait,
 * so it is asked again after the capture. Private areas are blackened in the context displays and,
 * for two of the routes, in the JPEG of a display before it is encoded.
 */
import type { Display, Point, Rectangle, ScreenSource } from '../../../../platform/screen.ts'
import type { Frame } from '../../../../shared/desktop/frame.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { pause } from '../../../../shared/util/pause.ts'
import {
  type Bitmap,
  blackoutBitmap,
  greyOf,
  type ImageSource,
  swapRedAndBlue,
  toBitmap,
} from '../images/bitmap.ts'
import { inspectImageDimensions } from '../images/inspect.ts'
import { encodeJpeg, encodeWithinBudget } from '../images/jpeg.ts'
import { type Size, scaledSize } from '../images/size.ts'
import { redactionRects } from '../privacy/sensitive-rows.ts'
import { fitImageSize, IMAGE_ROUTE_BUDGETS, type ImageRoute } from './budgets.ts'
import { createActiveDisplayPicker, MIN_CROP_PX, matchCaptureSource, physicalSize } from './displays.ts'
import { emptyFrame, type ScreenFrame } from './screen-frame.ts'
import { type CaptureSourcesDeps, createCaptureSources } from './sources.ts'

const BLANK_FRAME_RETRY_MS = 120
const MAX_CONTEXT_DISPLAYS = 3
const THUMBPRINT_WIDTH = 32
/**
 * The highest colour level, out of 255, that still counts as black.
 */
const BLANK_LEVEL = 3
/** A dialog is still tens of pixels wide. */
const GLANCE_SIZE: Size = { width: 240, height: 150 }
const REGION_QUALITY = 80

export interface ScreenCaptureDeps extends CaptureSourcesDeps {
  isDeskDisplayId(id: number): boolean
  /** Where password managers and private windows show now. Rejects when that is unknown: then there is no picture. */
  privateAreas(): Promise<Frame[]>
}

/**
 * An explicit `maxWidth` or `quality` wins over the budget of the `route`; without either, 1920
 * and 80 apply. Only a route sets a limit in bytes.
 */
export interface CaptureOptions {
  display?: Display
  route?: ImageRoute
  maxWidth?: number
  quality?: number
  /** The caller can do without the picture, so the user is not asked for the permission. */
  quietly?: boolean
}

export interface ContextDisplayFrame {
  display: Display
  active: boolean
  image: Bitmap
}

/** A small picture of a display in shades of grey. */
export interface Glance {
  grey: Uint8Array
  width: number
  /** Where the pointer is in it. Some systems' pictures show the pointer. */
  pointer: Point
}

export type RegionFrame = Pick<ScreenFrame, 'screenshot' | 'width' | 'height'>
export type ScreenCapture = ReturnType<typeof createScreenCapture>

const log = (line: string) => console.log(`[jarn-desktop] ${line}`)
const emptyRegion = (): RegionFrame => ({ screenshot: '', width: 0, height: 0 })

/**
 * The scale keeps the proportions: 1920 by 1080 becomes 32 by 18. A failed conversion gives null,
 * which `takeDisplay` does not count as blank.
 */
const thumbprintOf = (image: ImageSource, size: Size) =>
  toBitmap(image, scaledSize(size, THUMBPRINT_WIDTH / size.width)).then(
    ({ data }) => swapRedAndBlue(data),
    () => null,
  )

/** A denied capture is all black. */
const isBlankThumbprint = (pixels: Uint8Array) =>
  pixels.every((level, at) => at % 4 === 3 || level <= BLANK_LEVEL)

/** Returns the source's picture, resized and cropped as `plan` says. Null when it is empty. */
async function pictureOf(
  source: ScreenSource | null | undefined,
  plan: (size: Size) => { to: Size; crop?: Rectangle },
): Promise<Bitmap | null> {
  // Raw pixels come with their size and need no decoding, so they win over the encoded image.
  const raw = source?.pixels?.()
  const image = raw ?? source?.image
  const size = raw ?? (source && inspectImageDimensions(source.image))
  if (!image || !size?.width) return null
  const { to, crop } = plan(size)
  const picture = await toBitmap(image, to, crop)
  // Raw pixels have red and blue the other way round from a `Bitmap`.
  return raw ? { ...picture, data: swapRedAndBlue(picture.data) } : picture
}

/**
 * A picture that can't be decoded becomes null here, so it does not reject the `Promise.all` over
 * the context displays.
 */
const fitted = (source: ScreenSource | null | undefined, maxWidth: number): Promise<Bitmap | null> =>
  pictureOf(source, (size) => ({ to: fitImageSize(size, maxWidth) })).catch(() => null)

/** Maps a start and a length, as fractions, to at least `MIN_CROP_PX` pixels inside the image. */
function regionSpan(start: number, length: number, pixels: number) {
  // `|| 0` turns NaN into 0 before the clamp.
  const toPixels = (fraction: number) => Math.round(clamp(fraction || 0, 0, 1) * pixels)
  // The start moves back where fewer than `MIN_CROP_PX` pixels would be left, and the length is
  // cut at the edge. In 1000 pixels, a start of 0.9 and a length of 0.5 give 900 and 100, as long
  // as the minimum is 100 or less.
  const first = clamp(toPixels(start), 0, pixels - MIN_CROP_PX)
  return { first, count: Math.min(Math.max(MIN_CROP_PX, toPixels(length)), pixels - first) }
}

/**
 * Paints into `image` itself, and callers go on with the same bitmap. The display's bounds relate
 * the areas to its pixels.
 */
function hideAreas(image: Bitmap, { bounds }: Display, areas: readonly Frame[]): void {
  blackoutBitmap(image, redactionRects([], bounds, image, areas) ?? [])
}

/** Pictures of the displays, without Jarn's own windows. A refused or failed capture gives an empty result. */
export function createScreenCapture(deps: ScreenCaptureDeps) {
  const { screen, permissions, isDeskDisplayId, privateAreas, screenCaptureAllowed, withStealth } = deps
  const { mayCapture, mayCaptureQuietly, captureSources, askScreenAccess } = createCaptureSources(deps)

  // A match without the same id rests on geometry or order, so it is logged with the ids that were
  // on offer.
  function sourceOf(display: Display, sources: ScreenSource[]): ScreenSource | null {
    const source = matchCaptureSource(sources, display, screen.displays())
    if (source && source.displayId !== display.id) {
      const ids = sources.map(({ displayId }) => displayId).join(',')
      log(
        `capture: no source id matched display ${display.id}; matched by geometry/order (source ${source.displayId} of ${ids})`,
      )
    }
    return source
  }

  /** Null when no screen could be listed. */
  async function takeDisplay(display: Display, maxWidth: number) {
    const sources = await captureSources(physicalSize(display))
    if (sources.length === 0) return null
    const image = await fitted(sourceOf(display, sources), maxWidth)
    const thumbprint = image && (await thumbprintOf(image, image))
    // No image counts as blank, so that it gets the retry too.
    return { image, thumbprint, blank: !image || (!!thumbprint && isBlankThumbprint(thumbprint)) }
  }

  async function captureDisplay(display: Display, options: CaptureOptions): Promise<ScreenFrame | null> {
    const budget = options.route && IMAGE_ROUTE_BUDGETS[options.route]
    const { maxWidth = budget?.maxWidth ?? 1920, quality = budget?.quality ?? 80 } = options
    // Both checks ask the same gate and grant, but only `mayCapture` shows the permission card.
    const mayTake = options.quietly
      ? mayCaptureQuietly()
      : mayCapture('capture: screen capture is OFF in Privacy settings — no frame taken')
    if (!(await mayTake)) return null
    // The hands must see the window that they work in, even a private one.
    const isForAsk = options.route === 'context' || options.route === 'pointing'
    // The areas are read alongside the capture, so that they fit what it shows. If they are
    // unknown, the rejection becomes an empty frame in `captureScreenJpeg` instead of an uncovered
    // picture.
    const [firstTaken, areas] = await Promise.all([
      takeDisplay(display, maxWidth),
      isForAsk ? privateAreas() : [],
    ])
    let taken = firstTaken
    if (!taken) return null
    // There is one retry. If the second frame is blank or missing as well, the first is kept, so a
    // screen that is really black still gives a frame.
    if (taken.blank) {
      await pause(BLANK_FRAME_RETRY_MS)
      const second = await takeDisplay(display, maxWidth)
      if (second && !second.blank) {
        log('capture: the first frame was blank; the retry has pixels')
        taken = second
      }
    }
    const { image, thumbprint } = taken
    if (!image) {
      permissions.checkScreenAccess('captureScreenJpeg')
      permissions.surfacePermissionCard({ reason: 'Jarn couldn’t read your screen.' })
      return null
    }

    // Has to come before the encoding, which reads this bitmap.
    hideAreas(image, display, areas)
    const { width, height } = image
    const maxBytes = budget?.maxBytes ?? 0
    const jpeg = await encodeWithinBudget((each) => encodeJpeg(image, each), quality, maxBytes)
    if (jpeg.quality !== quality)
      log(
        `capture: ${width}x${height} re-encoded at quality ${jpeg.quality} to stay under ${Math.round(maxBytes / 1024)} KB`,
      )
    return {
      screenshot: jpeg.bytes.toString('base64'),
      width,
      height,
      displayBounds: { ...display.bounds },
      thumbprint,
    }
  }

  async function captureRegion(display: Display, region: Frame): Promise<RegionFrame> {
    if (!(await mayCapture('captureRegion: screen capture is OFF in Privacy settings'))) return emptyRegion()
    const sources = await captureSources(physicalSize(display))
    // With a single display the first source is taken as its picture. With several, an unmatched
    // source could show another screen, so the result is empty.
    const source = sourceOf(display, sources) ?? (screen.displays().length <= 1 ? sources[0] : undefined)
    // The crop is in the source's own pixels, and the output size is fitted to the crop, not to
    // the whole display. In a source 2000 wide, `x` 0.25 and `w` 0.5 give a crop that starts at
    // 500 and is 1000 wide.
    const image = await pictureOf(source, (size) => {
      const [x, y] = [regionSpan(region.x, region.w, size.width), regionSpan(region.y, region.h, size.height)]
      const crop = { x: x.first, y: y.first, width: x.count, height: y.count }
      return { to: fitImageSize(crop), crop }
    })
    if (!image) return emptyRegion()
    const jpeg = await encodeJpeg(image, REGION_QUALITY)
    // Capture may have been switched off while the picture was being encoded.
    if (!screenCaptureAllowed()) return emptyRegion()
    return { screenshot: jpeg.toString('base64'), width: image.width, height: image.height }
  }

  const captureRegionJpeg = (display: Display, region: Frame): Promise<RegionFrame> =>
    captureRegion(display, region).catch((error) => {
      log(`captureRegion FAILED: ${messageOf(error)}`)
      return emptyRegion()
    })

  return {
    askScreenAccess,
    mayCaptureQuietly,
    resolveActiveDisplay: createActiveDisplayPicker(screen, isDeskDisplayId),

    async captureScreenJpeg(options: CaptureOptions = {}): Promise<ScreenFrame> {
      const { display = screen.primaryDisplay() } = options
      // `log` returns nothing, so a failure leaves `frame` undefined and ends in the empty frame,
      // just like a refusal.
      const frame = await captureDisplay(display, options).catch((error) =>
        log(`capture FAILED: ${messageOf(error)}`),
      )
      return frame && screenCaptureAllowed() ? frame : emptyFrame(display.bounds)
    },

    /** `region` is in fractions of the display. */
    captureRegionJpeg,

    /** For a picture that only decorates: without the permission there is none, and the user is not asked for it. */
    captureRegionQuietly: async (display: Display, region: Frame): Promise<RegionFrame> =>
      (await mayCaptureQuietly()) ? captureRegionJpeg(display, region) : emptyRegion(),

    /** To be compared with a later one. The user is not asked for it. */
    async glance(display: Display): Promise<Glance | null> {
      if (!(await mayCaptureQuietly())) return null
      // Calls `screen.capture` directly: unlike in `captureSources`, a failure here brings no
      // retries and no card.
      const sources = await withStealth(() => screen.capture(GLANCE_SIZE)).catch(() => [])
      const { x, y } = screen.pointer()
      const source = screenCaptureAllowed() ? sourceOf(display, sources) : null
      const image = await pictureOf(source, () => ({ to: GLANCE_SIZE })).catch(() => null)
      const { bounds } = display
      const { width, height } = GLANCE_SIZE
      // Each axis scales on its own. On a display 1200 wide that starts at x 1920, a pointer at
      // 2520 lands at 600 * 240 / 1200 = 120. While the pointer is on another display, the result
      // lies outside the picture.
      const pointer = {
        x: ((x - bounds.x) * width) / bounds.width,
        y: ((y - bounds.y) * height) / bounds.height,
      }
      return image && { grey: greyOf(image), width, pointer }
    },

    /** Every display from one capture, the active one first. */
    async captureContextDisplays(
      active: Display,
      maxWidth = IMAGE_ROUTE_BUDGETS.context.maxWidth,
    ): Promise<ContextDisplayFrame[]> {
      if (!(await mayCapture('captureContextDisplays: screen capture is OFF in Privacy settings'))) return []
      // The active display goes first and skips the desk test, so the cut to
      // `MAX_CONTEXT_DISPLAYS` can't drop it.
      const others = screen.displays().filter(({ id }) => id !== active.id && !isDeskDisplayId(id))
      const displays = [active, ...others].slice(0, MAX_CONTEXT_DISPLAYS)
      // One capture serves all the displays, so it needs the largest width and the largest height:
      // 2560 by 1440 next to 1080 by 1920 asks for 2560 by 1920.
      const largest = (side: keyof Size) =>
        Math.max(...displays.map((display) => physicalSize(display)[side]))
      // Unlike in `captureScreenJpeg`, a rejection of `privateAreas` reaches the caller, who then
      // gets no pictures at all.
      const [sources, areas] = await Promise.all([
        captureSources({ width: largest('width'), height: largest('height') }),
        privateAreas(),
      ])

      const frames = displays.map(async (display) => {
        // The sources are in the system's order, so the position rule needs the displays in that order, too.
        let source = matchCaptureSource(sources, display, screen.displays())
        if (!source && display === active) {
          source = sources.find(({ image }) => image.length > 0) ?? null
          if (source) log(`captureContextDisplays: the first source stands in for display ${display.id}`)
        }
        const image = await fitted(source, maxWidth)
        if (image) hideAreas(image, display, areas)
        else log(`captureContextDisplays: display ${display.id} has no frame`)
        return image ? [{ display, active: display === active, image }] : []
      })
      // Displays without a picture gave empty lists, which vanish here; the order of the others
      // stays.
      return (await Promise.all(frames)).flat()
    },
  }
}
