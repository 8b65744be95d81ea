import type { Owner } from '../../state/owner.ts'
import { splitSpokenLines } from './caption-lines.ts'
import { OUT_CHARS_PER_SEC } from './judge.ts'

const SPOKEN_LINE_TICK_MS = 120
/** Bridges the gap between two lines that are spoken in a row. */
const LAST_LINE_LINGER_MS = 200

function captionAt(transcript: string, elapsedMs: number): string | undefined {
  const lines = splitSpokenLines(transcript)
  let remaining = (elapsedMs / 1000) * OUT_CHARS_PER_SEC
  for (const line of lines) {
    remaining -= line.length + 1
    if (remaining < 0) return line
  }
  return lines.at(-1)
}

/** Reports the part of the transcript that the voice has reached. The service gives no timing, so it is estimated. */
export class Captions {
  readonly #owner: Owner
  #ticker: ReturnType<typeof setInterval> | undefined
  #linger: ReturnType<typeof setTimeout> | undefined

  constructor(owner: Owner) {
    this.#owner = owner
  }

  /** `fullReadChars` is the length of a line that is read in full, which the island follows sentence by sentence. */
  start(startedAt: number, transcript: () => string, fullReadChars?: number): void {
    this.dispose()
    this.#owner.notify(
      'onReadAlong',
      fullReadChars ? { startedAt, chars: fullReadChars, ending: false } : null,
    )
    let shown: string | undefined
    const tick = () => {
      const line = captionAt(transcript(), Date.now() - startedAt)
      if (line === undefined || line === shown) return
      shown = line
      this.#owner.notify('onSpokenLine', line)
    }
    this.#ticker = setInterval(tick, SPOKEN_LINE_TICK_MS)
    tick()
  }

  /** Keeps the current caption. */
  freeze(): void {
    clearInterval(this.#ticker)
  }

  end(): void {
    this.dispose()
    this.#linger = setTimeout(() => {
      this.#owner.notify('onReadAlong', null)
      this.#owner.notify('onAssistantPartial', '')
      this.#owner.notify('onSpokenLine', '')
    }, LAST_LINE_LINGER_MS)
  }

  dispose(): void {
    clearInterval(this.#ticker)
    clearTimeout(this.#linger)
  }
}
