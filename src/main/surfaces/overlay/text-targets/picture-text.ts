/*
 * Runs the OCR helper on a screenshot and converts its reply to lines in screen points. The
 * returned function checks size and load, turns the region into a crop in picture pixels, hands
 * over a temporary file and parses the output. The helper's reply is treated as unknown data:
 * oversized lists are cut, and boxes without text or a valid frame are left out.
 */
import type { Rectangle } from '../../../../platform/screen.ts'
import { type Frame, frameOf, validFrame } from '../../../../shared/desktop/frame.ts'
import type { OcrLine, OcrWord } from '../../../../shared/overlay/text-targets/match-ocr.ts'
import { frameInPicture, frameOnScreen } from '../../../../shared/overlay/text-targets/picture-places.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, numberOr, parseJson } from '../../../../shared/util/json.ts'
import type { OverlayDesktop } from '../desktop.ts'
import { withScreenshotFile } from './screenshot-file.ts'

const RUNS_MAX = 2
const IMAGE_MAX_CHARS = 24 * 1024 * 1024
const OUTPUT_MAX = 4 * 1024 * 1024
const TIMEOUT_MS = 4000
const LINES_MAX = 600
const WORDS_MAX = 80
const TEXT_MAX = 400

/** Returns the helper's lines in screen points. */
function parseOcrReply(output: string, display: Frame): OcrLine[] | null {
  const reply = asObject(parseJson(output)) ?? {}
  const [width, height] = [numberOr(reply.width, 0), numberOr(reply.height, 0)]
  if (reply.ok !== true || !Array.isArray(reply.lines) || width <= 0 || height <= 0) return null

  // Returns a list of one or none, so `flatMap` drops a bad box. A line whose own box is bad goes
  // together with its words.
  function box(value: unknown): OcrWord[] {
    const [text, frame] = [trimmedText(asObject(value)?.text, TEXT_MAX), validFrame(value)]
    if (!text || !frame) return []
    return [{ text, ...frameOnScreen(frame, display, { width, height }) }]
  }

  return reply.lines.slice(0, LINES_MAX).flatMap((line) => {
    const words = asObject(line)?.words
    return box(line).map((each) => ({
      ...each,
      words: Array.isArray(words) ? words.slice(0, WORDS_MAX).flatMap(box) : [],
    }))
  })
}

/** Returns a function that reads the text in a display's screenshot. It resolves to null on any failure. */
export function createPictureText({ runHelper, imageSize }: Pick<OverlayDesktop, 'runHelper' | 'imageSize'>) {
  let running = 0

  return async function textInPicture(
    jpegBase64: string,
    bounds: Rectangle,
    region?: Frame,
  ): Promise<OcrLine[] | null> {
    if (jpegBase64.length > IMAGE_MAX_CHARS || running >= RUNS_MAX) return null
    const jpeg = Buffer.from(jpegBase64, 'base64')
    const size = imageSize(jpeg)
    const display = frameOf(bounds)
    // Without a region this is undefined and the whole picture is read. Null, for a region that
    // can't be placed in the picture, ends the read.
    const crop = size && region && frameInPicture(region, display, size)
    if (!size || crop === null) return null
    // There is no await between the check of `running` and this line, so two calls can't take the
    // last slot together.
    running++
    try {
      const { stdout } = await withScreenshotFile('jarn-ocr-', jpeg, (path) =>
        runHelper(['ocr', path, ...(crop ? [`--crop=${[crop.x, crop.y, crop.w, crop.h]}`] : [])], {
          timeout: TIMEOUT_MS,
          maxBuffer: OUTPUT_MAX,
        }),
      )
      return parseOcrReply(stdout, display)
    } catch {
      return null
    } finally {
      running--
    }
  }
}
