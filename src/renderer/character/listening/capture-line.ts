import type { IslandState } from '../../../shared/island/state.ts'
import { clamp } from '../../../shared/util/clamp.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'

const NOTICE_MS = 2400
/** For a text of two sentences that names a setting. */
const EXPLANATION_MS = 8000
const LEVEL_INTERVAL_MS = 50
/** Maps the RMS of loud speech to the top of the island's scale. */
const LEVEL_GAIN = 5

export const islandLevel = (rms: number): number => clamp(rms * LEVEL_GAIN, 0, 1)

const NO_CAPTURE = {
  transcript: '',
  listening: false,
  heard: false,
  review: false,
  targetApp: null,
  level: 0,
  voiceNotice: '',
} satisfies IslandState

interface CaptureLineDeps {
  jarn: Pick<Window['jarn'], 'islandShow' | 'islandUpdate' | 'islandHide'>
  /** A task or its question is on the island, which hiding would take off the screen. */
  islandInUse(): boolean
  /** Calls off the hiding that follows the latest answer. */
  keepIslandUp(): void
}

/** What the island shows of a capture. It bypasses the controller's mirror, which is silent after a stop. */
export class CaptureLine {
  readonly #deps: CaptureLineDeps
  #noticeTimer: ReturnType<typeof setTimeout> | undefined
  /** The user has asked something since the failure, whose answer the island may show. */
  #hasNewInput = false
  #levelSentAt = 0

  constructor(deps: CaptureLineDeps) {
    this.#deps = deps
  }

  update(patch: IslandState): void {
    withoutWaiting(() => this.#deps.jarn.islandUpdate(patch))
  }

  /** The notice is about what came before, and goes away by itself. */
  showListening(notice = ''): void {
    this.#replace({ listening: true, transcriptBy: 'user', voiceNotice: notice })
    if (notice) this.#hideNoticeLater()
    withoutWaiting(this.#deps.jarn.islandShow)
  }

  showCaption(transcript: string): void {
    this.update({ transcript, transcriptBy: 'user' })
  }

  showLevel(rms: number): void {
    if (rms > 0 && Date.now() - this.#levelSentAt < LEVEL_INTERVAL_MS) return
    this.#levelSentAt = Date.now()
    this.update({ level: islandLevel(rms) })
  }

  /** The last caption stays until the words are known. */
  showTranscribing(): void {
    this.update({ listening: true, heard: true, level: 0 })
  }

  showHeard(transcript: string): void {
    this.#replace({ transcript, transcriptBy: 'user', listening: true, heard: true, thinking: false })
  }

  showReview(transcript: string): void {
    this.#replace({ transcript, transcriptBy: 'user', listening: true, review: true, thinking: false })
  }

  clear(): void {
    this.#replace({})
  }

  /** Ends the capture with a line that stays until the next capture or ask. */
  showFault(line: string): void {
    this.#replace({ transcript: line, transcriptBy: 'jarn', voiceNotice: line })
  }

  /** Ends the capture with a line that goes away by itself. */
  showNotice(voiceNotice: string): void {
    this.#replace({ voiceNotice })
    this.#hideNoticeLater()
  }

  /** Ends the capture with a failure, and hides the island after `hideMs`. */
  showFailure(transcript: string, voiceNotice: string, hideMs: number): void {
    const { jarn, islandInUse } = this.#deps
    this.#replace({ transcript, transcriptBy: 'jarn', voiceNotice, thinking: false, speaking: false })
    withoutWaiting(jarn.islandShow)
    this.#hasNewInput = false
    this.#noticeTimer = setTimeout(() => {
      if (this.#hasNewInput || islandInUse()) this.update({ voiceNotice: '' })
      else withoutWaiting(() => jarn.islandHide({ unlessTyping: true }))
    }, hideMs)
  }

  /** Ends the capture with a failure that takes some time to read. */
  showExplanation(line: string): void {
    this.#deps.keepIslandUp()
    this.showFailure(line, line, EXPLANATION_MS)
  }

  noteInput(): void {
    this.#hasNewInput = true
  }

  dispose(): void {
    clearTimeout(this.#noticeTimer)
  }

  #hideNoticeLater(): void {
    this.#noticeTimer = setTimeout(() => this.update({ voiceNotice: '' }), NOTICE_MS)
  }

  #replace(patch: IslandState): void {
    clearTimeout(this.#noticeTimer)
    this.update({ ...NO_CAPTURE, ...patch })
  }
}
