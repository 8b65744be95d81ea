import type { OutputState } from '../../../shared/ipc/audio.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { ownLine } from '../../shared/platform-wording.ts'
import { diagNote } from '../diagnostics/ask-diagnostics.ts'

export const OUTPUT_PROBE_BUDGET_MS = 120
const OUTPUT_MUTED_HINT = 'Your Mac is muted, so I’m showing this instead.'

export interface MutedOutputDeps {
  outputState(): Promise<OutputState>
  showHint(line: string): void
}

/** Finds out whether the user could hear a line, and tells them once for each muting that they cannot. */
export class MutedOutput {
  readonly #deps: MutedOutputDeps
  #probe: Promise<boolean> | null = null
  #hintShown = false
  #unspokenLines = 0

  constructor(deps: MutedOutputDeps) {
    this.#deps = deps
  }

  /** A slow or failed read counts as audible. Callers share a running read, which keeps their lines in order. */
  outputIsSilent(): Promise<boolean> {
    this.#probe ??= settledWithin(this.#deps.outputState, OUTPUT_PROBE_BUDGET_MS, null).then((state) => {
      this.#probe = null
      if (!state) return false
      if (state.muted || state.volume === 0) return true
      if (state.volume > 0) this.#hintShown = false
      return false
    })
    return this.#probe
  }

  shownNotSpoken(): false {
    console.log('[jarn-voice] output muted → shown, not spoken')
    this.#unspokenLines += 1
    diagNote('voice.output.muted', this.#unspokenLines)
    if (!this.#hintShown) this.#deps.showHint(ownLine(OUTPUT_MUTED_HINT))
    this.#hintShown = true
    return false
  }
}
