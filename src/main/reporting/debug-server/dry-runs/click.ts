import { isAbsolute } from 'node:path'
import type { AppWindow } from '../../../../platform/windows.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import { fitImageSize, IMAGE_ROUTE_BUDGETS } from '../../../desktop/perception/capture/budgets.ts'
import { toBitmap } from '../../../desktop/perception/images/bitmap.ts'
import { encodeJpeg, encodeWithinBudget } from '../../../desktop/perception/images/jpeg.ts'
import type { Size } from '../../../desktop/perception/images/size.ts'
import type { DebugCapture } from '../captures/capture.ts'
import { readCaptureDir, readInlineCapture } from '../captures/read.ts'
import { captureCondition, captureElements } from '../captures/rows.ts'
import { type DebugReply, type DebugRoute, pageOf, readFields, refuse } from '../route.ts'
import { callDryRun, DRY_ASK_MAX } from './page-call.ts'

const FOLDER_MAX = 1024

type ClickDryRequest = { ask: string } & ({ captureDir: string } | { capture: JsonObject; image: string })

function clickDryInput(text: string): ClickDryRequest | null {
  const { captureDir, image, ...fields } = readFields(text)
  const ask = trimmedText(fields.ask, DRY_ASK_MAX)
  if (!ask) return null
  if (captureDir === undefined) {
    const capture = asObject(fields.capture)
    return capture && typeof image === 'string' && image ? { ask, capture, image } : null
  }
  if (typeof captureDir !== 'string' || fields.capture !== undefined || image !== undefined) return null
  const isFolder = captureDir.length <= FOLDER_MAX && !captureDir.includes('\0') && isAbsolute(captureDir)
  return isFolder ? { ask, captureDir } : null
}

/** Returns the image as a live computer turn would send it, or null when it cannot be decoded. */
async function modelFrame(image: Uint8Array, size: Size) {
  const { maxWidth, quality, maxBytes } = IMAGE_ROUTE_BUDGETS.computer
  const { width, height } = fitImageSize(size, maxWidth)
  const bitmap = await toBitmap(image, { width, height }).catch(() => null)
  if (!bitmap) return null
  const { bytes } = await encodeWithinBudget((lowered) => encodeJpeg(bitmap, lowered), quality, maxBytes)
  return { data: bytes.toString('base64'), width, height }
}

/** Adds the capture's facts to the page's reply, and maps each proposed point from the sent frame onto the capture. */
function withCaptureGeometry(reply: unknown, capture: DebugCapture, sent: Size) {
  const { app, width, height, scale = 1 } = capture
  const record = asObject(reply) ?? { ok: false, error: 'no reply from the renderer' }
  function withCapturePoint(use: JsonObject): JsonObject {
    const { coordinate } = use
    if (!Array.isArray(coordinate) || coordinate.length !== 2 || !coordinate.every(Number.isFinite))
      return use
    const x = Math.round((coordinate[0] * width) / sent.width)
    const y = Math.round((coordinate[1] * height) / sent.height)
    return { ...use, capturePoint: { x, y } }
  }
  return {
    ...record,
    acted: false,
    sentFrame: { width: sent.width, height: sent.height },
    capture: { app, width, height, scale },
    condition: captureCondition(capture),
    rows: captureElements(capture).map(({ enabled, ...row }) => row),
    toolUses: objectsOf(record.toolUses).map(withCapturePoint),
  }
}

const failed = (status: number, error: string): DebugReply => ({
  status,
  body: { ok: false, acted: false, error },
})

/** Runs one computer turn on a stored capture, and returns what the model would do. */
export function clickDryRoute(getCharacterWindow: () => AppWindow | null): DebugRoute {
  return async (text) => {
    const request = clickDryInput(text)
    if (!request) return refuse(400, 'ask and captureDir (absolute) or capture + image required')
    const page = pageOf(getCharacterWindow())
    if (!page) return refuse(503, 'no window')
    try {
      const read =
        'captureDir' in request
          ? readCaptureDir(request.captureDir)
          : readInlineCapture(request.capture, request.image)
      if (!read.ok) return failed(400, read.error)
      const { capture, image } = read
      const frame = await modelFrame(image, capture)
      if (!frame) return failed(400, 'image could not be decoded')
      const reply = await callDryRun(page, 'click-dry', {
        ask: request.ask,
        app: { name: capture.app.name, bundleId: capture.app.bundleId || undefined },
        frame,
        elements: captureElements(capture).map(({ control, ...element }) => element),
      })
      return { body: withCaptureGeometry(reply, capture, frame) }
    } catch (error) {
      return failed(500, messageOf(error))
    }
  }
}
