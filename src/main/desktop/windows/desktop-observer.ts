/*
 * Validates a request, queues it behind earlier ones, sends it as a JSON line to a long-running
 * helper process and turns the reply into an observation. One request at most is with the helper
 * at a time, so a single `pending` slot is enough to pair replies with callers. The helper starts
 * on first use and is dropped when it exits, overruns its time limit or sends too much; the next
 * request then starts another. Failures of any of these kinds reach the caller as an observation
 * with a reason, not as an exception.
 */
import type { ChildProcess } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { ObserveRequest, ObserveResult } from '../../../shared/desktop/helper/streams.ts'
import type { HelperChildren } from '../helper/helper-children.ts'
import { followHelper } from '../helper/lasting-helper.ts'
import { validateDesktopObserveRequest } from './observe-request.ts'

/**
 * Counts the request being answered as well as those waiting, so at most three wait behind a
 * running one.
 */
const ADMITTED_MAX = 4
const REQUEST_TIMEOUT_MS = 7000
const CHANGE_WAIT_MS = 3000
/** What a wait for a change may take beside the wait itself. */
const CHANGE_GRACE_MS = 3000
/** In characters. */
const MAX_RESPONSE = 8 * 1024 * 1024
const ID_MAX = 200
const SOURCE_MAX = 100

interface DesktopObserverDeps extends Pick<HelperChildren, 'trackHelperChild'> {
  os: Pick<OperatingSystem, 'name' | 'spawn'>
  axBinaryPath(): string | null
  axControlAllowed(): boolean
  screenCaptureAllowed(): boolean
}

interface DesktopObservation extends ObserveResult {
  source: string
  partial: boolean
  /** The helper's data; `{reason}` on failure. */
  data: unknown
}

/**
 * Status, id and time are required, and a reply without them is invalid. A `source` or `version`
 * of the wrong type is treated as absent instead of spoiling the reply. `partial` is false only if
 * the helper says exactly `false`; a missing or odd value counts as partial.
 */
const Result = z
  .object({
    status: z.enum(['ok', 'partial', 'unavailable', 'ambiguous', 'failed', 'invalid']),
    observationId: z.string().max(ID_MAX),
    observedAt: z.number(),
    source: z.string().optional().catch(undefined),
    partial: z.unknown().optional(),
    data: z.unknown().optional(),
    version: z.string().optional().catch(undefined),
  })
  .transform(({ source = 'native-accessibility', partial, data = null, version, ...result }) => ({
    ...result,
    source: source.slice(0, SOURCE_MAX),
    partial: partial !== false,
    data,
    ...(version && { version: version.slice(0, ID_MAX) }),
  }))

const failure = (status: ObserveResult['status'], reason: string): DesktopObservation => ({
  status,
  observationId: randomUUID(),
  observedAt: Date.now(),
  source: 'jarn',
  partial: true,
  data: { reason },
})

/** Titles reveal screen content, which the user may have switched off. */
const withoutTitles = (data: unknown): unknown =>
  JSON.parse(JSON.stringify(data, (key, value) => (key === 'title' ? '' : value)))

/** Answers structured queries about the desktop through a persistent helper, one at a time. */
export function createDesktopObserver(deps: DesktopObserverDeps) {
  const { os, trackHelperChild, axBinaryPath, axControlAllowed, screenCaptureAllowed } = deps
  // The current helper. Callbacks compare it with their own child, so that late events from a
  // replaced helper are ignored.
  let child: ChildProcess | undefined
  // The request the helper is working on. Its id must match that of a reply.
  let pending: { id: string; settle(observation: DesktopObservation): void } | undefined
  let admitted = 0
  // The end of the queue. Each new request chains onto it and then takes its place.
  let tail: Promise<unknown> = Promise.resolve()

  // Also serves as the timeout handler. Clearing `child` makes the next request spawn a new
  // helper, and settling `pending` releases the caller, who would otherwise wait for a reply that
  // can't come.
  function stopDesktopObserver(): void {
    child?.kill('SIGKILL')
    child = undefined
    pending?.settle(failure('failed', 'observation-failed'))
  }

  function ensureChild(): ChildProcess | undefined {
    if (child) return child
    const helperPath = axBinaryPath()
    if (!helperPath) return undefined
    const own = trackHelperChild(
      os.spawn(helperPath, ['observe-server'], { stdio: ['pipe', 'pipe', 'ignore'] }),
      'observe-server',
    )
    child = own
    // The exit of a killed helper may arrive after its successor has started. Without this check
    // it would stop the successor and fail that one's request.
    const stopOwn = () => {
      if (child === own) stopDesktopObserver()
    }
    // Writing to a helper that has gone emits an error on the stream, and an unhandled stream
    // error would be thrown in the main process.
    own.stdin?.on('error', stopOwn)
    followHelper(
      own,
      ({ id, result }) => {
        // Drops output from a replaced helper, and replies whose request is no longer the pending
        // one.
        if (child !== own || id !== pending?.id) return
        const read = Result.safeParse(result)
        pending?.settle(read.success ? read.data : failure('failed', 'invalid-native-response'))
      },
      stopOwn,
      { maxChars: MAX_RESPONSE, tooLong: stopOwn },
    )
    return own
  }

  async function observe(request: ObserveRequest): Promise<DesktopObservation> {
    if (os.name !== 'darwin' || !axControlAllowed())
      return failure('unavailable', 'accessibility-unavailable')
    // Read once, before asking, so that the same answer decides both whether to refuse text
    // recognition and whether to blank titles afterwards.
    const seesScreen = screenCaptureAllowed()
    if (request.kind === 'ocr' && !seesScreen) return failure('unavailable', 'screen-capture-unavailable')
    const helper = ensureChild()
    if (!helper) return failure('unavailable', 'helper-unavailable')

    const limitMs =
      request.kind === 'wait_for_change'
        ? (request.timeoutMs ?? CHANGE_WAIT_MS) + CHANGE_GRACE_MS
        : REQUEST_TIMEOUT_MS
    // Unreferenced, so that a waiting observation doesn't by itself keep the process alive.
    const timer = setTimeout(stopDesktopObserver, limitMs).unref()
    const { promise, resolve } = Promise.withResolvers<DesktopObservation>()
    const id = randomUUID()
    // Set before the write, so that a reply or a write error always finds the request it belongs
    // to.
    pending = { id, settle: resolve }
    helper.stdin?.write(`${JSON.stringify({ id, request })}\n`)
    const observation = await promise
    clearTimeout(timer)
    pending = undefined
    // Window and tab lists remain available without screen capture permission, but their titles
    // are emptied.
    const telling = !seesScreen && (request.kind === 'windows' || request.kind === 'tabs')
    return telling ? { ...observation, data: withoutTitles(observation.data) } : observation
  }

  return {
    /** Never rejects. */
    async desktopObserve(input: unknown): Promise<DesktopObservation> {
      const request = validateDesktopObserveRequest(input)
      if (!request) return failure('invalid', 'invalid-observation-request')
      if (admitted >= ADMITTED_MAX) return failure('unavailable', 'observer-busy')
      // There is no `await` between the check and this line, so calls made in the same tick can't
      // all slip under the limit.
      admitted++
      const startedAt = Date.now()
      // The catch turns an unexpected error into an observation. It also keeps `tail` from ever
      // rejecting, which would make every later request skip its turn and fail.
      const turn = tail.then(() => observe(request)).catch(() => failure('failed', 'observation-failed'))
      tail = turn
      const observation = await turn
      admitted--
      const { status, partial } = observation
      // Only the size and outcome are logged, not the observed data.
      const bytes = Buffer.byteLength(JSON.stringify(observation))
      console.log(
        `[jarn-observation] kind=${request.kind} status=${status} partial=${partial} elapsedMs=${Date.now() - startedAt} bytes=${bytes}`,
      )
      return observation
    },
    stopDesktopObserver,
  }
}
