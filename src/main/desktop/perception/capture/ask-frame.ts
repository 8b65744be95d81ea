/*
 * Pictures the screen for an ask, either as all displays in one image or, as a fallback, as the
 * active display alone. Both ways first pick the active display from the front window's frame,
 * then have ScreenCapture take the pixels, and return the same shape with JPEG data URLs. The
 * context way also checks the privacy setting and brings up the permission card when no frame
 * arrives.
 */
import type { Rectangle } from '../../../../platform/screen.ts'
import type { Frame } from '../../../../shared/desktop/frame.ts'
import type { Bitmap } from '../images/bitmap.ts'
import { encodeJpeg, jpegDataUrl } from '../images/jpeg.ts'
import type { Size } from '../images/size.ts'
import { stitchImagesSideBySide } from '../images/stitch.ts'
import type { ContextDisplayFrame, ScreenCapture } from './screen-capture.ts'
import type { ScreenPermissions } from './sources.ts'

const CONTEXT_QUALITY = 72

interface Picture extends Size {
  /** A JPEG data URL. */
  screenshot: string
}

/** Every display side by side, the active one first. */
export interface AskScreenFrame extends Picture {
  /**
   * The number of displays captured, which stays above 1 even when stitching failed and the main
   * picture shows only the active one.
   */
  displays: number
  /**
   * One picture per display in the order of the frames; the fallback leaves it out.
   */
  images?: { dataUrl: string; mimeType: 'image/jpeg'; name: string }[]
  active: Picture & { bounds: Rectangle }
}

interface AskFrameDeps {
  capture: ScreenCapture
  permissions: Pick<ScreenPermissions, 'checkScreenAccess' | 'surfaceScreenPendingRelaunchCard'>
  screenCaptureAllowed(): boolean
  frontWindowRect(): Promise<Frame | null>
}

async function pictureOf(image: Bitmap): Promise<Picture> {
  const jpeg = await encodeJpeg(image, CONTEXT_QUALITY)
  return { screenshot: jpegDataUrl(jpeg.toString('base64')), width: image.width, height: image.height }
}

/**
 * Index 0 of 2 gives "Display 1 of 2 — external, frontmost app is here (400x200)". The size is
 * that of the display's bounds, not of the image, which may have more pixels.
 */
function nameOf({ display, active }: ContextDisplayFrame, index: number, count: number): string {
  const kind = `${display.builtIn ? 'built-in' : 'external'}${active ? ', frontmost app is here' : ''}`
  return `Display ${index + 1} of ${count} — ${kind} (${display.bounds.width}x${display.bounds.height})`
}

/** The two ways of picturing the screen for an ask. Both resolve to null when they get no pixels. */
export function createAskFrames({
  capture,
  permissions,
  screenCaptureAllowed,
  frontWindowRect,
}: AskFrameDeps) {
  const activeDisplay = async () => capture.resolveActiveDisplay(await frontWindowRect()).display

  return {
    async captureContextFrame(): Promise<AskScreenFrame | null> {
      if (!screenCaptureAllowed()) {
        console.log('[jarn-privacy] screen capture is off — captureScreenContext returning empty')
        return null
      }
      const frames = await capture.captureContextDisplays(await activeDisplay())
      // Asked again because the setting may have been switched off during the capture; the pixels
      // are then dropped.
      if (!screenCaptureAllowed()) return null
      // No frame at all may mean a missing permission, so the access is checked and the card
      // requested. The card isn't awaited, and its failure must not break the ask.
      if (!frames[0]) {
        permissions.checkScreenAccess('captureScreenContext')
        permissions.surfaceScreenPendingRelaunchCard().catch(() => {})
        return null
      }
      const displays = frames.length
      const pictures = await Promise.all(frames.map(({ image }) => pictureOf(image)))
      // A single display needs no stitching. When stitching gives nothing, the main picture below
      // falls back to the first one, which is the active display.
      const stitched = displays > 1 && (await stitchImagesSideBySide(frames.map(({ image }) => image)))
      const outcome = displays === 1 ? '' : stitched ? ', stitched' : ', stitch FAILED — active display only'
      console.log(`[jarn-desktop] captureScreenContext → ${displays} display(s)${outcome}`)
      return {
        ...(stitched ? await pictureOf(stitched) : pictures[0]!),
        displays,
        images: frames.map((frame, index) => ({
          dataUrl: pictures[index]!.screenshot,
          mimeType: 'image/jpeg',
          name: nameOf(frame, index, displays),
        })),
        active: { ...pictures[0]!, bounds: frames[0].display.bounds },
      }
    },

    async captureAskFallbackFrame(): Promise<AskScreenFrame | null> {
      // Makes no check of the setting itself, and relies on captureScreenJpeg to return an empty
      // screenshot when no picture may be taken.
      const frame = await capture.captureScreenJpeg({ display: await activeDisplay(), route: 'context' })
      if (!frame.screenshot) return null
      const picture = { screenshot: jpegDataUrl(frame.screenshot), width: frame.width, height: frame.height }
      // With one display, the same picture serves as the whole and as the active part.
      return { ...picture, displays: 1, active: { ...picture, bounds: frame.displayBounds } }
    },
  }
}
