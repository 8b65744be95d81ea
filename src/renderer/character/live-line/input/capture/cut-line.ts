import type { Line } from '../../line.ts'
import { excerpt } from '../../state/masked.ts'

/** The line that a press cut off. It is said again, once, when the hold turns out to ask nothing. */
export class PressCutLine {
  readonly #line: Pick<Line, 'output' | 'life'>
  #cut = ''
  #respoken = ''

  constructor(line: Pick<Line, 'output' | 'life'>) {
    this.#line = line
  }

  /** Must run before the press interrupts the voice. */
  remember(): void {
    const { audible, lineInProgress, unheardLines } = this.#line.output
    this.#cut = audible && !unheardLines.includes(lineInProgress) ? lineInProgress : ''
  }

  forget(): void {
    this.#cut = ''
  }

  respeak(why: string): void {
    const cut = this.#cut
    this.forget()
    if (!cut || this.#line.life.closed) return
    if (cut === this.#respoken) {
      console.log(
        `[jarn-realtime] line a press cut not re-spoken (already said again once): ${excerpt(cut, 60)}`,
      )
      return
    }
    this.#respoken = cut
    console.log(`[jarn-realtime] re-speaking the line a press cut (${why}): ${excerpt(cut, 60)}`)
    this.#line.output.speakAgain(cut)
  }
}
