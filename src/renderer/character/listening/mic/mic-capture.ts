import { isExplainedMicError } from '../../../shared/microphone/open-microphone.ts'
import type {
  StreamingCapture,
  StreamingOptions,
} from '../../../shared/microphone/streaming/streaming-mic.ts'
import type { CaptureState } from '../capture-state.ts'

/** Where the words of a capture go. Each capture calls exactly one of the last four. */
export interface CaptureTaker {
  started(): void
  partial(text: string): void
  final(text: string, end: CaptureEnd): void
  /** `isExplained` means that the user already sees why. */
  openFailed(isExplained: boolean): void
  stopFailed(error: unknown, end: CaptureEnd): void
  cancelled(): void
}

/** As long as a hold may last. */
const NO_NEW_WORD_MS = 180_000

export type CaptureEnd = 'send' | 'review'

interface MicCaptureDeps {
  state: CaptureState
  startStreamingMic(options: StreamingOptions): Promise<StreamingCapture>
  onLevel(rms: number): void
}

interface Run {
  taker: CaptureTaker
  stage: 'opening' | 'recording' | 'stopping'
  mic?: StreamingCapture
  heard: string
  quietTimer?: ReturnType<typeof setTimeout>
}

/** The one microphone capture that stays open until it is ended, as opposed to a hold. */
export class MicCapture {
  readonly #deps: MicCaptureDeps
  #run: Run | null = null

  constructor(deps: MicCaptureDeps) {
    this.#deps = deps
  }

  get stage(): Run['stage'] | 'idle' {
    return this.#run?.stage ?? 'idle'
  }

  get taker(): CaptureTaker | undefined {
    return this.#run?.taker
  }

  /** Only to be called while idle. */
  async open(taker: CaptureTaker): Promise<void> {
    const { state, startStreamingMic, onLevel } = this.#deps
    const run: Run = { taker, stage: 'opening', heard: '' }
    this.#run = run
    const onText = (text: string) => {
      if (this.#run !== run) return
      if (text !== run.heard) this.#waitForWord(run)
      run.heard = text
      taker.partial(text)
    }
    let isExplained = false
    run.mic = await startStreamingMic({ onText, onLevel }).catch((error) => {
      isExplained = isExplainedMicError(error)
      return undefined
    })
    if (this.#run !== run) {
      run.mic?.cancel()
    } else if (run.mic) {
      run.stage = 'recording'
      state.setPhase('recording')
      this.#waitForWord(run)
      taker.started()
    } else {
      this.#run = null
      taker.openFailed(isExplained)
    }
  }

  /** Stops a capture that records, and hands its text to the taker. */
  async end(end: CaptureEnd): Promise<void> {
    const run = this.#run
    if (run?.stage !== 'recording' || !run.mic) return
    clearTimeout(run.quietTimer)
    run.stage = 'stopping'
    this.#deps.state.setPhase('transcribing')
    const [result] = await Promise.allSettled([run.mic.stop()])
    if (this.#run !== run) return
    this.#finish()
    if (result.status === 'fulfilled') run.taker.final(result.value.trim(), end)
    else run.taker.stopFailed(result.reason, end)
  }

  /** A microphone that is still opening is closed as soon as it has opened. */
  cancel(): void {
    const run = this.#run
    if (!run) return
    this.#finish()
    run.mic?.cancel()
    run.taker.cancelled()
  }

  /** Nobody may be there any more, so the capture ends after a long silence and keeps its words. */
  #waitForWord(run: Run): void {
    clearTimeout(run.quietTimer)
    run.quietTimer = setTimeout(() => void this.end('review'), NO_NEW_WORD_MS)
  }

  #finish(): void {
    clearTimeout(this.#run?.quietTimer)
    this.#run = null
    this.#deps.state.setPhase('idle')
  }
}
