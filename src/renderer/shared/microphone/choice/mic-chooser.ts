/*
 * Gathers what a choice of microphone needs, leaves the decision to `micChoiceFor` and learns from
 * the holds that follow. Each choice lists the inputs, reads the system's facts and remembers the
 * reason. Later verdicts on the sound are judged against that remembered reason, so they must come
 * after the choice they concern. Once an override is dropped, the flag stays set for the life of
 * the instance and later choices keep the system default.
 */
import type { AudioInputFacts } from '../../../../shared/ipc/audio.ts'
import { PAGE_KEYS } from '../../../../shared/kept/page-keys.ts'
import { isPlainObject } from '../../../../shared/util/json.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { type Facts, transportOf } from './device-kinds.ts'
import { enumerateInputs, inputsLogLine, type MicInputs } from './inputs.ts'
import { type MicChoice, type MicReason, micChoiceFor } from './rules.ts'

const FACTS_WAIT_MS = 1500
const FAINT_HOLDS_TO_DROP = 2
/** Set to "1" in the page's storage to keep a wireless headset's own microphone. */
export const ALLOW_BLUETOOTH_MIC_KEY = PAGE_KEYS.bluetoothMicrophone.at

/**
 * Only these reasons capture something other than the default, so only they can be undone after a
 * silent hold.
 */
const OVERRIDE_NAMES: Partial<Record<MicReason, string>> = {
  'builtin-over-bluetooth': 'built-in mic',
  'lid-closed-other-input': 'lid-closed alternative',
}

interface MicChooserDeps {
  media: Pick<MediaDevices, 'enumerateDevices'>
  audioInputFacts(options?: { fresh: boolean }): Promise<AudioInputFacts>
  storage: Pick<Storage, 'getItem'>
}

/** Chooses the input for every capture of a page. Stops overriding the system default once an override fails to hear. */
export class MicChooser {
  readonly #deps: MicChooserDeps
  #overrideSuspended = false
  #lastReason: MicReason = 'system-default'
  /**
   * The last line logged, so that an unchanged list is not logged at every choice.
   */
  #loggedInputs = ''
  #faintHolds = 0

  constructor(deps: MicChooserDeps) {
    this.#deps = deps
  }

  /** Never rejects. */
  async chooseMicDevice(): Promise<MicChoice> {
    const [inputs, cached] = await Promise.all([this.#listInputs(), this.#readInputFacts()])
    // An empty set of facts does not count, or every labelled device would look new and each
    // choice would ask twice.
    const hasNewDevice =
      Object.keys(cached?.transports ?? {}).length > 0 &&
      inputs.real.some(({ label }) => label && !transportOf(label, cached))
    // When the fresh reading gives nothing, the earlier facts still serve.
    const facts = (hasNewDevice && (await this.#readInputFacts({ fresh: true }))) || cached
    const choice = micChoiceFor(inputs, facts, {
      allowBluetoothMic: this.#deps.storage.getItem(ALLOW_BLUETOOTH_MIC_KEY) === '1',
      overrideSuspended: this.#overrideSuspended,
    })
    this.#lastReason = choice.reason
    return choice
  }

  async describeMicInputs() {
    return (await this.#listInputs()).summary
  }

  noteInputOk(): void {
    this.#faintHolds = 0
  }

  /** Returns true when this hold dropped the override. */
  noteInputFaint(): boolean {
    // Only faint holds in a row on the built-in override count. Faint, good, faint leaves the
    // count at 1, while two faint ones reach 2 and drop it. A faint hold on another input sets it
    // back to 0.
    const onBuiltInOverride = !this.#overrideSuspended && this.#lastReason === 'builtin-over-bluetooth'
    this.#faintHolds = onBuiltInOverride ? this.#faintHolds + 1 : 0
    if (this.#faintHolds < FAINT_HOLDS_TO_DROP) return false
    this.#suspendOverride(
      'the built-in mic we chose keeps recording faint speech: back to the system default for this run',
    )
    return true
  }

  /** Returns true when this hold dropped the override. */
  noteInputSilent(): boolean {
    if (this.#overrideSuspended) return false
    const override = OVERRIDE_NAMES[this.#lastReason]
    if (!override) {
      console.warn(
        `[jarn-mic] a hold recorded silence on the ${this.#lastReason} device — not our override to undo`,
      )
      return false
    }
    this.#suspendOverride(
      `the ${override} we chose recorded SILENCE, dropping the override for the rest of this run and using the system default (a mic that cannot hear you is not a mic)`,
    )
    return true
  }

  #suspendOverride(why: string): void {
    this.#overrideSuspended = true
    this.#faintHolds = 0
    // Lets the next choice log the inputs again, even if they have not changed.
    this.#loggedInputs = ''
    console.warn(`[jarn-mic] ${why}`)
  }

  async #listInputs(): Promise<MicInputs> {
    const inputs = await enumerateInputs(this.#deps.media)
    const line = inputsLogLine(inputs.summary)
    if (!inputs.summary.failed && line !== this.#loggedInputs) {
      this.#loggedInputs = line
      console.log(line)
    }
    return inputs
  }

  /**
   * Facts without a plain object of transports are treated as missing, and the choice then goes by
   * the device names.
   */
  async #readInputFacts(options?: { fresh: true }): Promise<Facts> {
    const facts = await settledWithin(() => this.#deps.audioInputFacts(options), FACTS_WAIT_MS, null)
    return facts && isPlainObject(facts.transports) ? facts : null
  }
}
