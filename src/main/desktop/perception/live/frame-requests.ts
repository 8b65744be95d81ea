/*
 * Asks the helper behind the stream for a picture of the screen or for recognised text rows, and
 * turns each JSON reply into a checked value or a miss. Both paths check the stream, wait for a
 * usable frame if none is held, compare displays, take a slot and send through ask. There a
 * resolver is filed under the request's id, and a reply, a stop of the stream or a timer settles
 * it. Screenshots fail with a plain null, while text rows fail with a named reason that goes to
 * onUnavailable.
 */
import type { Rectangle } from '../../../../platform/screen.ts'
import { validFrame } from '../../../../shared/desktop/frame.ts'
import type { EyesRequest, PixelRowsReply } from '../../../../shared/desktop/helper/eyes.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { type JsonObject, numberOr, textOr } from '../../../../shared/util/json.ts'
import { runSteps } from '../../../../shared/util/run-steps.ts'
import { sameRectangle } from '../../../surfaces/rectangles.ts'
import { measured } from '../../../telemetry/trace/spans.ts'
import type { ScreenFrame } from '../capture/screen-frame.ts'
import { PixelPassBudget } from '../elements/pixel-budget.ts'
import { parsePixelRows } from '../elements/pixel-rows.ts'
import { pixelPassWanted } from '../elements/thin-list.ts'
import { parseBounds } from '../geometry.ts'
import { type EyesStream, type EyesStreamDeps, PERMISSION_REFUSALS } from './eyes-stream.ts'
import type { OnCancel, PixelRowsMiss, PixelRowsOptions } from './records.ts'

const FRAME_REUSE_WAIT_MS = 200
const SCREENSHOT_TIMEOUT_MS = 2500
/**
 * Counts base64 characters, so the limit equals 8.25 MiB of image data.
 */
const MAX_SCREENSHOT_CHARS = 11 * 1024 * 1024
/** For each kind of request. */
const MAX_PENDING = 2

/** The reply, or null when the request was abandoned or the stream stopped. */
type Answer = JsonObject | null | 'timeout'
type Pending = Map<string, (answer: Answer) => void>

interface FrameRequestDeps extends Pick<EyesStreamDeps, 'screenCaptureAllowed' | 'axControlAllowed'> {
  waitForUsableFrame(maxMs: number): Promise<boolean>
}

/**
 * Any flaw refuses the whole reply: no image, an oversized one, a size or display that cannot be
 * read, or a display other than the requested one.
 */
function parseScreenshot(reply: JsonObject, bounds?: Rectangle): ScreenFrame | null {
  const screenshot = textOr(reply.screenshot, '')
  const [width, height] = [numberOr(reply.width, null), numberOr(reply.height, null)]
  const displayBounds = parseBounds(reply.displayBounds)
  if (!screenshot || screenshot.length > MAX_SCREENSHOT_CHARS || width === null || height === null)
    return null
  if (!displayBounds || (bounds && !sameRectangle(bounds, displayBounds))) return null
  return { screenshot, width, height, displayBounds, thumbprint: null }
}

/**
 * An error or a different display refuses the reply, but lesser fields are tolerated: an unknown
 * mode counts as "full", an unknown level is left out and an absent number becomes 0.
 */
function parsePixelReply(reply: JsonObject, bounds: Rectangle): PixelRowsReply | null {
  const { error, mode, level } = reply
  const displayBounds = parseBounds(reply.displayBounds)
  if (error || !displayBounds || !sameRectangle(bounds, displayBounds)) return null
  return {
    rows: parsePixelRows(reply.rows),
    mode: mode === 'dirty' || mode === 'window' ? mode : 'full',
    ...((level === 'fast' || level === 'accurate') && { level }),
    regions: numberOr(reply.regions, 0),
    scale: numberOr(reply.scale, 0),
    recognizeMs: numberOr(reply.recognizeMs, 0),
    scaleMs: numberOr(reply.scaleMs, 0),
    ms: numberOr(reply.ms, 0),
    displayBounds,
  }
}

/** Requests about the frame that the helper already holds. */
export function createFrameRequests(stream: EyesStream, deps: FrameRequestDeps) {
  const pixelBudget = new PixelPassBudget()
  const screens: Pending = new Map()
  const pixels: Pending = new Map()
  let lastId = 0

  // Ids share one counter and differ in prefix, so an id is found in at most one map. A reply that
  // comes after its timeout or cancellation finds no entry and is dropped.
  stream.replied.add((id, reply) => (screens.get(id) ?? pixels.get(id))?.(reply))
  stream.stopped.add((wasRunning) => {
    if (wasRunning) pixelBudget.resetSamples()
    // Waiting callers get null at once instead of sitting out their timeouts. Each call deletes
    // its own entry, so the loop walks a copy.
    for (const answer of [...screens.values(), ...pixels.values()]) answer(null)
  })

  function ask(pending: Pending, request: EyesRequest & { id: string }, timeoutMs: number): Promise<Answer> {
    return new Promise((resolve) => {
      // The timer passes 'timeout' to the same function that takes replies, so whichever comes
      // first clears the timer and frees the slot.
      const timer = setTimeout(answer, timeoutMs, 'timeout')
      function answer(value: Answer): void {
        clearTimeout(timer)
        pending.delete(request.id)
        resolve(value)
      }
      // Filed before sending, so that even an immediate reply finds its resolver.
      pending.set(request.id, answer)
      stream.send(request)
    })
  }

  /** With `bounds`, only a frame of that display is returned. */
  async function screenshot(bounds?: Rectangle, onCancel?: OnCancel): Promise<ScreenFrame | null> {
    if (!stream.allowed() || !stream.state.ready) return null
    let cancelled = false
    let id = ''
    runSteps('offering to cancel a screenshot', () =>
      onCancel?.(() => {
        // Before the request is sent, id is still empty and matches no entry, so the flag alone
        // stops the work after the wait. Later the resolver ends the request with null.
        cancelled = true
        screens.get(id)?.(null)
      }),
    )
    if (!stream.hasFrame) await deps.waitForUsableFrame(FRAME_REUSE_WAIT_MS)
    // The wait's own result is ignored, because permission, frame and cancellation may all have
    // changed meanwhile and are read afresh here.
    if (cancelled || !stream.allowed() || !stream.hasFrame) return null
    // Spares a request that must fail. The reply's display is compared again later, since it can
    // change while the request is under way.
    if (bounds && !sameRectangle(bounds, stream.state.bounds)) return null
    stream.touch()
    if (screens.size >= MAX_PENDING) return null

    id = `eyes-${++lastId}`
    const reply = await ask(screens, { kind: 'screenshot', id }, SCREENSHOT_TIMEOUT_MS)
    if (!reply || reply === 'timeout') return null
    const frame = parseScreenshot(reply, bounds)
    // Four base64 characters carry three bytes: 1,398,104 characters give 1024 kB. A refused reply
    // is measured as 0 kB and not available.
    const kb = Math.round(((frame?.screenshot.length ?? 0) * 0.75) / 1024)
    measured('perception.screenshot', {
      ms: numberOr(reply.ms, 0),
      args: { available: !!frame, kb, thumb: false },
    })
    return frame
  }

  // A refusal for want of a permission outranks the fallback, so the caller learns the cause and
  // not just the symptom.
  const denialOr = (fallback: PixelRowsMiss) =>
    PERMISSION_REFUSALS.find((each) => each === stream.refusal) ?? fallback

  async function readPixels(options: PixelRowsOptions): Promise<PixelRowsReply | PixelRowsMiss> {
    const { axRows, axContentRows, budgetKey, full } = options
    if (axRows !== undefined && !pixelPassWanted(axRows, axContentRows)) return 'ax-rich'
    // The start is attempted first but judged last, so that a disabled feed or a denied permission
    // is reported by its own name.
    const started = stream.start()
    if (!stream.enabled) return 'event-feed-disabled'
    if (!deps.axControlAllowed()) return 'accessibility-denied'
    if (!deps.screenCaptureAllowed()) return 'screen-recording-denied'
    if (!started) return denialOr(stream.refusal ? 'helper-refused' : 'helper-unavailable')

    // One time limit covers both the wait for a frame and the recognition. A caller's 30000 counts
    // as 5000.
    const timeoutMs = clamp(numberOr(options.timeoutMs, 1500), 50, 5000)
    const began = performance.now()
    if (!stream.hasFrame && !(await deps.waitForUsableFrame(timeoutMs)))
      return denialOr(stream.running ? 'first-frame-timeout' : 'helper-stopped')
    if (!stream.allowed() || !stream.hasFrame) return 'frame-unavailable'
    const { bounds = stream.state.bounds } = options
    // The default bounds are read after the wait, so they match by definition. A caller's own
    // bounds fail here if the stream has moved to another display.
    if (!sameRectangle(bounds, stream.state.bounds)) return 'display-mismatch'
    if (pixels.size >= MAX_PENDING) return 'request-capacity'

    const id = `pix-${++lastId}`
    const crop = validFrame(options.crop)
    const request = { kind: 'pixelrows', id, ...(full && { full }), ...(crop && { crop }) } as const
    // With a limit of 1500 and 600 ms spent on the frame, 900 ms remain. At least 1 ms is left for
    // the timer.
    const answer = await ask(pixels, request, Math.max(1, timeoutMs - (performance.now() - began)))
    if (answer === 'timeout') {
      // The slot is already free at this point, but the helper may still be working and has to be
      // told to drop the pass.
      stream.send({ kind: 'pixelcancel', id })
      pixelBudget.noteTimeout(budgetKey, timeoutMs)
      return 'recognition-timeout'
    }
    // A stopped stream and a refused reply both end as null here and share one fallback reason.
    const reply = answer && parsePixelReply(answer, bounds)
    if (reply) pixelBudget.noteAnswered(performance.now() - began)
    return reply ?? denialOr('helper-no-reply')
  }

  return {
    pixelBudget,
    screenshot,

    /** Recognises the text in the held frame. */
    async pixelRows(options: PixelRowsOptions = {}): Promise<PixelRowsReply | null> {
      const result = await readPixels(options)
      // Misses are strings and replies are objects, so the type alone tells them apart.
      if (typeof result !== 'string') return result
      runSteps('reporting missing pixel rows', () => options.onUnavailable?.(result))
      return null
    },
  }
}
