/*
 * Delays the teardown of a line while its output is still speaking. The first request shuts the
 * input side down and starts a poll; later requests join that same deferral and wait on its
 * promise. The wait is over when the poll ends the line, when a cancel keeps it, or when the owner
 * disposes of it.
 */
import type { Line } from '../line.ts'

const STOP_DEFER_POLL_MS = 100
export const STOP_DEFER_CAP_MS = 20_000
const CAP_SECONDS = STOP_DEFER_CAP_MS / 1000

type StoppingLine = Pick<Line, 'input' | 'output' | 'window'>

interface Deferral {
  wasMuted: boolean
  poll: ReturnType<typeof setInterval>
  over: PromiseWithResolvers<void>
}

/** Stops a line once its speech has drained. Meanwhile the line does not listen. */
export class DeferredStop {
  readonly #line: StoppingLine
  readonly #stop: () => void
  #deferral: Deferral | undefined

  constructor(line: StoppingLine, stop: () => void) {
    this.#line = line
    this.#stop = stop
  }

  async stopWhenQuiet(cause: string): Promise<void> {
    if (!this.#line.output.speaking) return this.#stop()
    this.#deferral ??= this.#defer(cause)
    await this.#deferral.over.promise
  }

  /** Keeps the line. */
  cancel(reason: string): void {
    if (!this.#deferral) return
    console.log(`[jarn-realtime] deferred teardown cancelled (${reason})`)
    // A line that was muted before the deferral stays muted.
    this.#line.input.setMuted(this.#deferral.wasMuted)
    this.dispose()
  }

  dispose(): void {
    clearInterval(this.#deferral?.poll)
    // Waiters are released on a cancel too, so a resolved wait does not prove that the line has
    // ended.
    this.#deferral?.over.resolve()
    this.#deferral = undefined
  }

  #defer(cause: string): Deferral {
    const { input, output, window } = this.#line
    // Read first, because the next call overwrites it.
    const wasMuted = input.muted
    input.setMuted(true)
    // A hold ignores the mute, and the owner no longer reports its release to a line that it has ended.
    input.cancelPttCapture('line-ending')
    window.close('the line is ending')
    input.releaseMic()
    console.log(
      `[jarn-realtime] session teardown deferred (${cause}) — an utterance is in flight; ending when it drains (cap ${CAP_SECONDS}s)`,
    )
    const capAt = Date.now() + STOP_DEFER_CAP_MS
    const poll = setInterval(() => {
      if (output.speaking) {
        if (Date.now() < capAt) return
        console.warn(
          `[jarn-realtime] deferred teardown hit the ${CAP_SECONDS}s cap still speaking (${cause}) — ending anyway`,
        )
      }
      // Waiters resume in a microtask, so they still run after the synchronous stop below.
      this.dispose()
      this.#stop()
    }, STOP_DEFER_POLL_MS)
    return { wasMuted, poll, over: Promise.withResolvers() }
  }
}
