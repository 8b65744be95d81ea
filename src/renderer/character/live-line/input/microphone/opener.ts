/*
 * Opens the microphone in up to three attempts, each less demanding or aimed at a newly chosen
 * device. `openMic` decides whether a refusal is worth another attempt, `#attempt` makes one
 * `getUserMedia` call, and `#failure` logs a refusal and turns it into the error to throw. A
 * refusal travels as a returned `Outcome`, so it can be examined before anything is thrown. A
 * stream without audio is thrown at once and skips the remaining attempts.
 */
import type { MicKind } from '../../../../../shared/ipc/voice.ts'
import { isBuiltIn, isWireless } from '../../../../shared/microphone/choice/device-kinds.ts'
import type { MicChoice } from '../../../../shared/microphone/choice/rules.ts'
import {
  applyMicChoiceConstraints,
  isDeviceConstraintError,
  type MicrophoneDeps,
  stopTracks,
} from '../../../../shared/microphone/open-microphone.ts'
import { type Attempt, audioSettings, isBenchmarkInput } from './constraints.ts'
import { classifyMicError, MicOpenError, micErrName } from './open-error.ts'
import { logMicOpenFailure, logNoAudioTrack } from './open-reports.ts'

export interface MicOpenerDeps extends MicrophoneDeps {
  pttMode: boolean
  storage: Pick<Storage, 'getItem'>
  /** The main process sets the voice service's noise reduction by it. */
  reportMicKind(kind: MicKind): void
}

/**
 * The `never` members let a check of `stream` narrow the type, so `error` is known to be the
 * refusal afterwards.
 */
type Outcome = { stream: MediaStream; error?: never } | { stream?: never; error: unknown }

/**
 * Wireless is tested before built-in, so a choice marked as Bluetooth input is 'wireless' whatever
 * its label says.
 */
function micKindOf(label: string, choice: MicChoice): MicKind {
  if (!label) return 'unknown'
  if (choice.bluetoothInput || isWireless(label, null)) return 'wireless'
  return isBuiltIn(label, null) ? 'builtin' : 'external'
}

/**
 * With an empty `deviceId` the system default was asked for, so no particular device can be
 * missing.
 */
const isChosenDeviceGone = (error: unknown, { deviceId }: MicChoice) =>
  Boolean(deviceId) && isDeviceConstraintError(error)

/** Opens the line's input: with the enriched constraints, then the minimal ones, then on a fresh choice of device. */
export class MicOpener {
  readonly #deps: MicOpenerDeps
  #lastChoice: MicChoice | undefined

  constructor(deps: MicOpenerDeps) {
    this.#deps = deps
  }

  get lastChoice(): MicChoice | undefined {
    return this.#lastChoice
  }

  /** Resolves with a stream that has an audio track. Rejects with a `MicOpenError`. */
  async openMic(): Promise<MediaStream> {
    const choice = await this.#choose()
    // These branches only log. The settings themselves are worked out in `#attempt`.
    if (isBenchmarkInput(this.#deps.storage, choice.label))
      console.log('[jarn-mic] explicit benchmark BlackHole input — microphone DSP disabled')
    else if (choice.bluetoothOutput)
      console.log(
        '[jarn-mic] Bluetooth audio output active — disabling echoCancellation/voiceIsolation to protect A2DP',
      )

    const enriched = await this.#attempt('enriched', choice)
    if (enriched.stream) return enriched.stream
    const failure = this.#failure(enriched.error, 'enriched', choice)
    // Only two refusals can be cured by asking differently: rejected constraints and a missing
    // chosen device. Others, such as a denied permission, would fail again.
    if (failure.kind !== 'constraint' && !isChosenDeviceGone(enriched.error, choice)) throw failure

    console.log('[jarn-realtime] enriched mic constraints rejected — retrying the minimal set')
    const minimal = await this.#attempt('minimal', choice)
    if (minimal.stream) return minimal.stream
    // The minimal set has no simpler fallback, so a constraint error alone no longer justifies
    // going on. The chosen device must be the cause.
    if (!isChosenDeviceGone(minimal.error, choice)) throw this.#failure(minimal.error, 'minimal', choice)

    const fresh = await this.#choose()
    // If the chooser returns the same id, that device was already refused as an exact match, so it
    // becomes a preference and the browser may open another input. A different id is still
    // required exactly.
    const last = await this.#attempt('minimal', fresh, fresh.deviceId === choice.deviceId)
    if (last.stream) return last.stream
    throw this.#failure(last.error, 'minimal', fresh)
  }

  async #choose(): Promise<MicChoice> {
    const choice = await this.#deps.chooseMicDevice()
    // Stored before the attempt, so `lastChoice` is also right after a failed open.
    this.#lastChoice = choice
    return choice
  }

  /** Returns a refusal as its outcome. Throws for a stream without audio, which no other attempt can mend. */
  async #attempt(attempt: Attempt, choice: MicChoice, ideal = false): Promise<Outcome> {
    const { media, storage, pttMode, reportMicFailure, reportMicKind } = this.#deps
    const settings = audioSettings(attempt, isBenchmarkInput(storage, choice.label))
    let stream: MediaStream
    try {
      stream = await media.getUserMedia({ audio: applyMicChoiceConstraints(choice, settings, { ideal }) })
    } catch (error) {
      return { error }
    }

    const [track] = stream.getAudioTracks()
    if (!track) {
      logNoAudioTrack({ attempt, choice, ptt: pttMode })
      reportMicFailure('NoAudioTrack')
      // The stream may still hold other tracks, and the caller never receives it to stop them.
      stopTracks(stream)
      throw new MicOpenError('unknown')
    }
    console.log(
      `[jarn-realtime] mic open "${track.label || 'unknown device'}" (${attempt}, choice=${choice.reason}, inputs=${choice.inputs.count})`,
    )
    reportMicKind(micKindOf(track.label, choice))
    return { stream }
  }

  #failure(error: unknown, attempt: Attempt, choice: MicChoice): MicOpenError {
    const kind = classifyMicError(error)
    logMicOpenFailure(error, { attempt, choice, ptt: this.#deps.pttMode })
    // A constraint refusal of the enriched set is logged but not reported as a capture failure,
    // since the minimal set is still to be tried. The same refusal of the minimal set is reported.
    if (kind !== 'constraint' || attempt !== 'enriched') this.#deps.reportMicFailure(micErrName(error))
    return new MicOpenError(kind)
  }
}
