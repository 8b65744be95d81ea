/*
 * Locates the one place where a process shows a text, or reads the text of a region.
 * `hlTextBounds` asks the accessibility route first and, when that yields no matches, takes a
 * screenshot of the region's display and asks again with it. `resolveTextTarget` picks the
 * platform's search, applies the matching privacy switch and turns failures into `UNAVAILABLE`.
 * Its busy flag is shared by the searches of one `createTextSearch` call, while `textInRegion`
 * goes past it straight to the OCR reader.
 */
import type { SystemName } from '../../../../platform/operating-system.ts'
import type { Display, Rectangle, Screen } from '../../../../platform/screen.ts'
import { centreOf, type Frame, validFrame } from '../../../../shared/desktop/frame.ts'
import { matchOcrText } from '../../../../shared/overlay/text-targets/match-ocr.ts'
import {
  parseTextTargetResult,
  type TextQuery,
  type TextTargetMatch,
  type TextTargetResult,
  UNAVAILABLE,
} from '../../../../shared/overlay/text-targets/result.ts'
import { axControlAllowed, screenCaptureAllowed } from '../../../storage/privacy-gate.ts'
import type { OverlayDesktop } from '../desktop.ts'
import { matchUiaText } from './match-rows.ts'
import { createPictureText } from './picture-text.ts'
import { withScreenshotFile } from './screenshot-file.ts'

const TEXT_MAX = 512
const IMAGE_MAX_CHARS = 16 * 1024 * 1024
const OUTPUT_MAX = 65_536
const TIMEOUT_MS = 3000
/** The system loads its text recognition on first use. */
const FIRST_OCR_TIMEOUT_MS = 20_000

interface Screenshot {
  jpegBase64: string
  bounds: Rectangle
}

interface TextSearchDeps
  extends Pick<OverlayDesktop, 'runHelper' | 'imageSize' | 'captureScreenJpeg' | 'readElements'> {
  system: SystemName
  screen: Pick<Screen, 'displayNearest'>
}

/** Finds text on the screen: through accessibility first, and by OCR only when that finds nothing. */
export function createTextSearch(deps: TextSearchDeps) {
  const { system, screen, runHelper } = deps
  const textInPicture = createPictureText(deps)
  let isSearching = false
  let hasReadScreenshot = false

  async function askMacHelper(query: TextQuery, screenshot?: Screenshot): Promise<TextTargetResult> {
    // Read before the flag is set on the next line, so the first screenshot gets the 20 seconds
    // and later ones get 3.
    const timeout = screenshot && !hasReadScreenshot ? FIRST_OCR_TIMEOUT_MS : TIMEOUT_MS
    hasReadScreenshot ||= !!screenshot
    const run = (imagePath?: string) => {
      // JSON leaves out undefined fields, so a request without a screenshot carries no image path
      // or bounds.
      const input = JSON.stringify({ ...query, ax: !screenshot, imagePath, imageBounds: screenshot?.bounds })
      return runHelper(['textbounds'], { timeout, maxBuffer: OUTPUT_MAX, input })
    }
    if (screenshot && screenshot.jpegBase64.length > IMAGE_MAX_CHARS) return UNAVAILABLE
    const { stdout } = await (screenshot
      ? withScreenshotFile('jarn-text-', Buffer.from(screenshot.jpegBase64, 'base64'), run)
      : run())
    return parseTextTargetResult(stdout, query)
  }

  async function searchOnWindows(query: TextQuery, screenshot?: Screenshot): Promise<TextTargetResult> {
    if (screenshot) {
      const lines = await textInPicture(screenshot.jpegBase64, screenshot.bounds, query.region)
      // Null lines mean that the reading failed, which differs from an empty list, where the text
      // was simply not found.
      return lines ? matchOcrText(lines, query) : UNAVAILABLE
    }
    const { elements, partial } = await deps.readElements({ name: '', bundle: '', pid: query.pid })
    return matchUiaText(elements, query, partial)
  }

  /** Searches the screenshot when there is one, else the accessibility tree. A search during another is refused. */
  async function resolveTextTarget(query: TextQuery, screenshot?: Screenshot): Promise<TextTargetResult> {
    const search = { darwin: askMacHelper, win32: searchOnWindows, linux: null }[system]
    // The two sources have separate privacy switches, so a search may be allowed for the
    // accessibility tree and still be refused for a screenshot.
    if (!search || isSearching || !(screenshot ? screenCaptureAllowed() : axControlAllowed()))
      return UNAVAILABLE
    isSearching = true
    // The catch also makes sure that the flag is released after a failure; otherwise later
    // searches would be refused.
    const result = await search(query, screenshot).catch(() => UNAVAILABLE)
    isSearching = false
    return result
  }

  async function capture(display: Display): Promise<Screenshot | null> {
    const { bounds, scaleFactor } = display
    // Windows keeps physical pixels up to a limit: a display 1920 wide at scale 1.5 may be
    // captured at 2880, one 2560 wide at scale 2 at 3840 instead of 5120.
    const size =
      system === 'win32'
        ? { maxWidth: Math.min(3840, Math.round(bounds.width * (scaleFactor || 1))), quality: 90 }
        : { maxWidth: 1568, quality: 85 }
    const frame = screenCaptureAllowed() ? await deps.captureScreenJpeg({ display, ...size }) : null
    return frame?.screenshot ? { jpegBase64: frame.screenshot, bounds } : null
  }

  return {
    /** Returns the one place in the region where a process shows the text. */
    async hlTextBounds(text: string, pid: number, region: Frame): Promise<TextTargetMatch | null> {
      if (
        !(Number.isInteger(pid) && pid > 0) ||
        !text.trim() ||
        text.length > TEXT_MAX ||
        !validFrame(region)
      )
        return null
      // Leaves here so that a busy search does not lead to a screenshot.
      if (isSearching) return null
      const query = { pid, text, region }
      let result = await resolveTextTarget(query)
      // Several matches are an answer too, an ambiguous one, so OCR is not asked to settle it.
      if (result.matches.length === 0) {
        const screenshot = await capture(screen.displayNearest(centreOf(region)))
        if (screenshot) result = await resolveTextTarget(query, screenshot)
      }
      return result.status === 'matched' ? result.matches[0]! : null
    },

    /** Reads the lines of text in a region of the screen. */
    async textInRegion(region: Frame) {
      const screenshot = await capture(screen.displayNearest(centreOf(region)))
      return screenshot && textInPicture(screenshot.jpegBase64, screenshot.bounds, region)
    },
  }
}
