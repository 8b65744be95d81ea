import { stripAudioTags } from '../../../shared/speech/audio-tags.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import type { LineOptions } from './line-options.ts'
import { logExcerpt } from './log-excerpt.ts'

export const LOST_LINE_RESPEAK_MS = 20_000

/** Returns whether the live line took the line. */
export type LiveSpeaker = (line: string, options?: LineOptions) => boolean
/** Keeps a line for the time when a live line is up. */
export type DeferredSpeaker = (line: string, options?: LineOptions) => void

/** "deferred" is a line that the deferred speaker received. */
export type HandOver = 'taken' | 'deferred' | 'refused'

const cleanSpokenLine = (text: string) => oneLine(stripAudioTags(text))

/** Hands each line to the live speaker or, without one, to the deferred speaker, and remembers the last. */
export class Speakers {
  live: LiveSpeaker | null = null
  deferred: DeferredSpeaker | null = null
  #lastHandedLine: { line: string; options?: LineOptions; at: number; respoken: boolean } | null = null

  realtimeSpeakLine(text: string, options?: LineOptions): HandOver {
    const line = cleanSpokenLine(text)
    if (!line) return 'refused'
    this.#lastHandedLine = { line, options, at: Date.now(), respoken: false }
    return this.#handOver(line, options)
  }

  /** Hands the last line over once more. Returns whether it did. */
  respeakLostLine(lost: string, lastAskStartedAt: number): boolean {
    const last = this.#lastHandedLine
    const refuse = (reason: string) => {
      console.log(`[jarn-voice] lost line not re-spoken (${reason}): ${logExcerpt(lost)}`)
      return false
    }
    if (last?.line !== cleanSpokenLine(lost)) return refuse('a newer line was handed over')
    if (last.respoken) return refuse('already re-spoken once')
    if (lastAskStartedAt > last.at) return refuse('a newer ask started')
    if (Date.now() - last.at > LOST_LINE_RESPEAK_MS) return refuse('too old')

    last.respoken = true
    console.log(`[jarn-voice] re-speaking a line the dropped connection lost: ${logExcerpt(lost)}`)
    this.#handOver(last.line, last.options)
    return true
  }

  forgetLastLine(): void {
    this.#lastHandedLine = null
  }

  #handOver(line: string, options?: LineOptions): HandOver {
    try {
      if (this.live) return this.live(line, options) ? 'taken' : 'refused'
      this.deferred?.(line, options)
      return this.deferred ? 'deferred' : 'refused'
    } catch (error) {
      console.warn('[jarn-voice] the speaker failed:', error)
      return 'refused'
    }
  }
}
