import { AX_TEXT_TAGS } from '../../../../shared/desktop/guide-element.ts'
import type { EffectFeed } from '../../../../shared/effect-wait/wait.ts'
import { measured } from '../../../telemetry/trace/spans.ts'
import { axCompleteness } from '../../accessibility/completeness.ts'
import type { PerceptionFront } from '../../focus/front-store.ts'
import { projectPerceptionRows } from '../elements/projection.ts'
import { EyesStream, type EyesStreamDeps } from './eyes-stream.ts'
import { createFrameRequests } from './frame-requests.ts'
import { FRAME_RACE_MS, raceFrame } from './race-frame.ts'
import type { PerceptionSnapshot } from './records.ts'
import { createWaits } from './waits.ts'

export type PerceptionService = ReturnType<typeof createPerceptionService>

interface ServiceDeps extends EyesStreamDeps {
  /** Multiplies the time that the helper has for a frame before a capture starts beside it. */
  patience?: number
}

/**
 * The live observation of the front window. Reads are answered from memory, and never start the helper; null tells
 * the caller to read the system itself. Nothing here throws.
 */
export function createPerceptionService({ patience = 1, ...deps }: ServiceDeps) {
  const stream = new EyesStream(deps)
  const { state } = stream
  const waits = createWaits(stream, read)
  const requests = createFrameRequests(stream, { ...deps, waitForUsableFrame: waits.waitForUsableFrame })

  function partialWhy(): string {
    if (!state.walk.valid) return 'no-list'
    if (!state.walk.partial) return 'walk-pending'
    return state.walk.cut ? 'walk-cut' : 'walk-partial'
  }

  function read(): PerceptionSnapshot | null {
    const started = performance.now()
    if (!stream.allowed() || !stream.live) return null
    stream.touch()
    const { sequence: seq, walk, listPartial: partial } = state
    const { app, pid, window, url } = state.front
    const { lastChangeAt } = state.changes
    const displayBounds = { ...state.bounds }
    const enabled = walk.rows.filter((row) => row.enabled !== false)
    const textRows = enabled.filter(({ tag }) => AX_TEXT_TAGS.has(tag)).length
    const elements = projectPerceptionRows(enabled, displayBounds)
    const completeness = axCompleteness({
      ...walk,
      feedPartial: partial && !walk.partial,
      controls: enabled.length - textRows,
      textRows,
    })
    const args = { rows: elements.length, partial, seq, source: 'event' }
    measured('perception.observe', { ms: performance.now() - started, args })
    return {
      seq,
      at: state.stateAt,
      app,
      pid,
      window,
      url,
      elements,
      rows: walk.rows.length,
      partial,
      ...(partial && { partialWhy: partialWhy() }),
      completeness,
      quietMs: Math.max(0, Date.now() - lastChangeAt),
      lastChangeAt,
      ...state.input,
      displayBounds,
      screenshot: (onCancel) => requests.screenshot(displayBounds, onCancel),
    }
  }

  const feed: EffectFeed = {
    available: () => stream.start() && stream.live && stream.hasFrame,
    changesSince: (after) => state.changes.since(after),
    onChange: stream.changed.add,
  }

  return {
    // biome-ignore lint/nursery/noMisusedPromises: an object, which Biome mistakes for the result of its async method
    ...waits,
    ...requests,
    read,
    raceFrame: <Frame>(held: Promise<Frame | null>, startCapture: () => Promise<Frame | null>) =>
      raceFrame(held, startCapture, patience * FRAME_RACE_MS),
    start: () => stream.start(),
    stop: () => stream.stop(),
    isRunning: () => stream.running,
    forgetRefusal: () => stream.forgetRefusal(),
    effectFeed: () => feed,

    /** Changes only when the rows do; -1 while the stream is not live. */
    currentListSeq: () => (stream.live ? state.listSequence : -1),

    /** Called at every focus read, so it does no more than copy fields. */
    front(): PerceptionFront | null {
      const { app, bundle, pid } = state.front
      return stream.live ? { app, bundle, pid, ...state.input, seq: state.sequence } : null
    },

    windowFacts(): { app: string; window: string; url: string } | null {
      const { app, window, url } = state.front
      return stream.live ? { app, window, url } : null
    },

    /** App activations, newest last. `unbroken` means that no later activation can have been missed. */
    recentFronts: () =>
      state.fronts.map((entry) => ({ ...entry, unbroken: stream.live && entry.at >= stream.watchingSince })),
  }
}
