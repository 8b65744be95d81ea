import { SpeechCueLedger } from '../../../shared/speech/shaping/cue-ledger.ts'
import { shapeSpokenLine } from '../../../shared/speech/shaping/shape-line.ts'
import { describeTag, type SpeechTag } from '../../../shared/speech/speech-tag.ts'

/** Shapes lines by their tags, and remembers which cues of a task were spoken. */
export class SpeechContract {
  readonly isOn: () => boolean
  readonly #ledger = new SpeechCueLedger()

  constructor(isOn: () => boolean) {
    this.isOn = isOn
  }

  /** Returns null for a line that must not be spoken. */
  applySpeechContract(text: string, tag?: SpeechTag): string | null {
    if (!this.isOn()) return text
    const shaped = shapeSpokenLine(text, tag ?? { route: 'ambient' }, this.#ledger)
    const { line, reasons, missing } = shaped
    const subject = `${describeTag(shaped.tag)}${tag ? '' : ' untagged'}`
    const why = reasons.length > 0 ? ` (${reasons.join(',')})` : ''
    const lacking = missing.length > 0 ? ` missing=${missing.join('|')}` : ''
    console.log(`[jarn-speech] ${subject} -> ${line === null ? 'dropped' : 'spoken'}${why}${lacking}`)
    return line
  }

  commitSpeechCue(tag: SpeechTag): void {
    this.#ledger.commit(tag)
  }

  reset(): void {
    this.#ledger.reset()
  }
}
