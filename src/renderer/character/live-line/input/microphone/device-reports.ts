// The log lines and error reports of an open microphone's failures. A line with a device's label is not a warning,
// because warnings are sent to analytics.

import { reportError } from '../../../../shared/analytics/error-reporting.ts'
import type { MicChoice } from '../../../../shared/microphone/choice/rules.ts'
import { type MicOpenError, micErrName } from './open-error.ts'
import type { LossCause } from './track-watch.ts'

/**
 * The line's state at the moment of a failure. `capturing` is true only for a hold, not for a
 * conversation window, and `released` means that the connection has its sender but no device is
 * open.
 */
export interface MicFacts {
  capturing: boolean
  ptt: boolean
  released: boolean
  lastChoice: MicChoice | undefined
}

/**
 * Falls back to "unknown" when no choice of input has been recorded yet.
 */
const choiceOf = ({ lastChoice }: MicFacts) => lastChoice?.reason ?? 'unknown'

export function reportTrackMuted({ label }: MediaStreamTrack, facts: MicFacts): void {
  const { capturing, ptt, released } = facts
  console.log(
    `[jarn-realtime] mic track MUTED by the system (device="${label}", capturing=${capturing}) - it will stream silence until it unmutes`,
  )
  reportError('microphone track muted by the OS', {
    where: 'mic.track_muted',
    level: 'warning',
    data: { capturing, ptt, released, choice: choiceOf(facts) },
  })
}

/**
 * Call it before the device is closed, as `LineMicrophone` does; afterwards `released` would
 * describe the result of the loss and not the state in which it happened.
 */
export function reportDeviceLost({ label }: MediaStreamTrack, why: LossCause, facts: MicFacts): void {
  const { capturing, ptt, released, lastChoice } = facts
  // An empty label falls through to the label of the last choice, and then to "unknown", because
  // `||` skips empty strings.
  console.log(
    `[jarn-realtime] mic track ${why.toUpperCase()} — the input device went away (device="${label || lastChoice?.label || 'unknown'}", capturing=${capturing}, ptt=${ptt})`,
  )
  reportError(`microphone device ${why} mid-session`, {
    where: 'mic.device_lost',
    data: { why, capturing, ptt, released, choice: choiceOf(facts), inputs: lastChoice?.inputs.count },
  })
}

/**
 * `capturing` is left out of the data: the hold is already set as the current use when this is
 * called, so it would be true each time.
 */
export function reportTrackEndedAtHold(facts: MicFacts): void {
  console.warn('[jarn-realtime] the open mic track is ENDED — re-opening the device for this hold')
  reportError('mic track was already ended when a hold began', {
    where: 'mic.track_ended_at_hold',
    data: { ptt: facts.ptt, choice: choiceOf(facts) },
  })
}

/**
 * Also called for a re-open that a later use has made stale. Reporting does not end the line; the
 * caller decides that after comparing sequence numbers.
 */
export function reportReopenFailed(error: MicOpenError, facts: MicFacts): void {
  console.warn(`[jarn-realtime] mic re-open failed (${error.kind})`)
  reportError(error, {
    where: 'mic.reacquire_failed',
    data: { kind: error.kind, capturing: facts.capturing, ptt: facts.ptt, choice: choiceOf(facts) },
  })
}

/**
 * `found` tells the two causes apart: no sender from the connection, or no audio track on the
 * device.
 */
export function reportNoSender(
  found: { hasSender: boolean; hasTrack: boolean },
  { ptt, capturing }: MicFacts,
): void {
  console.warn('[jarn-realtime] no mic sender to swap into — ending the session')
  reportError('no mic sender to swap the re-acquired track into', {
    where: 'mic.no_sender',
    data: { ...found, ptt, capturing },
  })
}

/**
 * The caught value may be anything, so it is reported as it is, with its name added separately.
 */
export function reportSwapFailed(error: unknown, { ptt, capturing }: MicFacts): void {
  console.warn('[jarn-realtime] replaceTrack failed — ending the session')
  reportError(error, { where: 'mic.replacetrack_failed', data: { ptt, capturing, name: micErrName(error) } })
}
