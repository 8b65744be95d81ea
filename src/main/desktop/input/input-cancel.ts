import { setTimeout as wait } from 'node:timers/promises'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import { pause } from '../../../shared/util/pause.ts'
import type { RunHelper } from '../helper/run-result.ts'

const RELEASE_TIMEOUT_MS = 4000
/** The helper may be exiting, or may drop the release along with the stopped input. */
const RELEASE_ATTEMPTS = 3
const RELEASE_RETRY_MS = 50

interface InputCancelDeps {
  /** Drops the input that is queued in the helper. */
  cancelQueuedInput(reason: string): unknown
  runHelper: RunHelper
  runHelperOnce: RunHelper
}

export type InputCancel = ReturnType<typeof createInputCancel>

/** A single stop for all of Jarn's pointer and keyboard input. */
export function createInputCancel({ cancelQueuedInput, runHelper, runHelperOnce }: InputCancelDeps) {
  let stop = new AbortController()
  /** The run whose input is in flight. */
  let bound: object | undefined
  let trackedMouseButtonDown = false

  /** Allows input again. Operations that were stopped stay stopped, because they hold the old signal. */
  function rearmSynthInput(): void {
    if (stop.signal.aborted) stop = new AbortController()
  }

  /** Releases the mouse button, even while input is stopped. */
  async function releaseTrackedInputsBestEffort(): Promise<void> {
    if (!trackedMouseButtonDown) return
    trackedMouseButtonDown = false
    let failure: unknown
    for (let attempt = 1; attempt <= RELEASE_ATTEMPTS; attempt++) {
      // The persistent helper may be gone, and a duplicate release is harmless.
      const run = attempt < RELEASE_ATTEMPTS ? runHelper : runHelperOnce
      try {
        const { stdout } = await run(['mouse_up', 'left'], { timeout: RELEASE_TIMEOUT_MS })
        if (asObject(parseJson(stdout))?.ok === true) return
        failure = stdout
      } catch (error) {
        failure = error
      }
      await pause(RELEASE_RETRY_MS)
    }
    console.warn('[jarn-input] the mouse button may still be down:', failure)
  }

  function cancelSynthInput(reason = 'stop'): void {
    cancelQueuedInput(reason)
    stop.abort()
    void releaseTrackedInputsBestEffort()
  }

  return {
    rearmSynthInput,
    cancelSynthInput,
    releaseTrackedInputsBestEffort,

    /** Lets the run's signal stop the input that follows. Returns a function that unbinds it. */
    setActiveInputSignal(signal?: AbortSignal): () => void {
      const binding = {}
      bound = binding
      rearmSynthInput()
      const cancel = () => cancelSynthInput('signal-abort')
      if (signal?.aborted) cancelSynthInput('pre-aborted')
      else signal?.addEventListener('abort', cancel, { once: true })
      return () => {
        signal?.removeEventListener('abort', cancel)
        if (bound !== binding) return
        bound = undefined
        rearmSynthInput()
      }
    },

    isInputAborted: () => stop.signal.aborted,
    /** Aborted by the next stop. An operation reads it once, when it begins. */
    inputSignal: () => stop.signal,

    /** Ends at once when input is stopped. */
    sleep: (ms: number): Promise<void> =>
      wait(ms, undefined, { signal: stop.signal, ref: false }).catch(() => {}),

    /** While the button is down, a stop releases it. */
    trackMouseButton(down: boolean): void {
      trackedMouseButtonDown = down
    },
  }
}
