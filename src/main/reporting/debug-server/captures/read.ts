/*
 * Loads debug captures, either from a folder or from a request that carries the image as base64.
 * Both ways validate the description first and then compare its size with the one in the image's
 * header, because the control frames are in pixels of that image. Helpers for the folder throw,
 * and `readCaptureDir` turns whatever they throw into an error result; the inline reader returns
 * its errors directly.
 */
import { readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { asObject } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { inspectImageDimensions } from '../../../desktop/perception/images/inspect.ts'
import type { DebugCapture } from './capture.ts'
import { validateCapture } from './validate.ts'

/**
 * Both limits are compared with the size on disk before a file is read, so an oversized file is
 * never loaded into memory.
 */
const CAPTURE_JSON_MAX_BYTES = 2_000_000
const CAPTURE_IMAGE_MAX_BYTES = 20_000_000

type CaptureRead<Extra = unknown> =
  | ({ ok: true; capture: DebugCapture; image: Buffer } & Extra)
  | { ok: false; error: string; capture?: unknown }

/** Reads the header of a PNG or JPEG. Returns null for anything else. */
function imageSize(bytes: Uint8Array) {
  // Goes by the content, not by the file name: a JPEG named "notes.png" is accepted and reported
  // as "jpeg".
  const facts = inspectImageDimensions(bytes)
  if (facts?.mime !== 'image/png' && facts?.mime !== 'image/jpeg') return null
  return { type: facts.mime === 'image/png' ? 'png' : 'jpeg', width: facts.width, height: facts.height }
}

/**
 * Undefined means that there is no such file. An empty file gives 0, so callers must compare with
 * undefined and not test for truth.
 */
const sizeOf = (dir: string, name: string) => statSync(join(dir, name), { throwIfNoEntry: false })?.size

function readJson(dir: string, name: string): unknown {
  // Outside the `try`, so only parse errors get the file name in front. Read errors pass through
  // with their own text.
  const text = readFileSync(join(dir, name), 'utf8')
  try {
    return JSON.parse(text)
  } catch (error) {
    throw new Error(`${name}: ${messageOf(error)}`)
  }
}

function readImage(dir: string, { image: name, width, height }: DebugCapture) {
  const bytes = sizeOf(dir, name)
  if (bytes === undefined) throw new Error(`missing image ${name}`)
  if (bytes > CAPTURE_IMAGE_MAX_BYTES) throw new Error('image is too large')
  const image = readFileSync(join(dir, name))
  const size = imageSize(image)
  if (!size) throw new Error('image is not a PNG or JPEG')
  // A picture of another size would put each frame in the wrong place, so even one pixel of
  // difference is refused.
  if (size.width !== width || size.height !== height)
    throw new Error(`image is ${size.width}x${size.height}, capture.json says ${width}x${height}`)
  return { image, imageType: size.type }
}

/** The asks to try on the capture. A file that is too large is skipped. */
function readAsks(dir: string): unknown[] | null {
  const bytes = sizeOf(dir, 'click-asks.json')
  // A missing file is normal and gives null. One that is present but not valid JSON throws, which
  // fails the whole read.
  if (bytes === undefined || bytes > CAPTURE_JSON_MAX_BYTES) return null
  const given = readJson(dir, 'click-asks.json')
  // Accepts both { "asks": [...] } and a bare array. Only the outer shape is checked; the entries
  // remain unknown.
  const asks = asObject(given)?.asks ?? given
  return Array.isArray(asks) ? asks : null
}

/** Reads and validates a capture folder. Never throws. */
export function readCaptureDir(
  dir: string,
): CaptureRead<{ imageType: string; asks: unknown[] | null; warnings: string[] }> {
  // Declared outside the `try` so that a failure can still return what was parsed. It stays
  // undefined if the JSON could not be read.
  let parsed: unknown
  try {
    const bytes = sizeOf(dir, 'capture.json')
    if (bytes === undefined) throw new Error(`no capture.json in ${dir}`)
    if (bytes > CAPTURE_JSON_MAX_BYTES) throw new Error('capture.json is too large')
    parsed = readJson(dir, 'capture.json')
    const { ok, errors, warnings } = validateCapture(parsed)
    if (!ok) throw new Error(`capture.json: ${errors.join('; ')}`)
    // The cast rests on the validation just above and must stay after it.
    const capture = parsed as DebugCapture
    return { ok, capture, ...readImage(dir, capture), asks: readAsks(dir), warnings }
  } catch (error) {
    return { ok: false, error: messageOf(error), capture: parsed }
  }
}

/** Validates a capture that came with its image in a request. */
export function readInlineCapture(given: unknown, base64: string): CaptureRead {
  const { ok, errors } = validateCapture(given)
  if (!ok) return { ok, error: `capture: ${errors.join('; ')}` }
  const capture = given as DebugCapture
  // Decoding does not throw on malformed base64. It yields other bytes, which then fail the header
  // check below.
  const image = Buffer.from(base64, 'base64')
  const size = imageSize(image)
  // When the header cannot be read, `size` is null and its width undefined, which never equals the
  // validated width.
  return size?.width === capture.width && size.height === capture.height
    ? { ok, capture, image }
    : { ok: false, error: 'image does not match the capture size' }
}
