/*
 * Records a failed microphone open twice: as a detailed line in the console and as a structured
 * error report. Both loggers take the same `FailedOpen` context and differ in whether an error was
 * thrown or the stream merely came without audio. The console line is built by `describeChoice`
 * and the report's data by `reportData`.
 */
import { messageOf } from '../../../../../shared/util/message-of.ts'
import { reportError } from '../../../../shared/analytics/error-reporting.ts'
import type { MicChoice } from '../../../../shared/microphone/choice/rules.ts'
import type { Attempt } from './constraints.ts'
import { classifyMicError, micErrName } from './open-error.ts'

interface FailedOpen {
  attempt: Attempt
  choice: MicChoice
  ptt: boolean
}

/**
 * An empty label with no inputs reads `asked-for="system default"`, then the reason, then
 * `inputs=0 [none]`.
 */
const describeChoice = ({ label, reason, inputs }: MicChoice) =>
  `asked-for="${label || 'system default'}" (${reason}) inputs=${inputs.count} [${inputs.labels.join(' | ') || 'none'}]`

/** Device labels often hold the user's name. They go to the log only, never into a report or a warning, which is sent. */
const reportData = ({ attempt, choice, ptt }: FailedOpen) => ({
  attempt,
  choice: choice.reason,
  askedForDevice: Boolean(choice.deviceId),
  inputs: choice.inputs.count,
  labelled: choice.inputs.labelled,
  ptt,
})

export function logMicOpenFailure(error: unknown, open: FailedOpen): void {
  const [name, kind] = [micErrName(error), classifyMicError(error)]
  // Only an `OverconstrainedError` carries the name of the constraint that failed. For other
  // errors this is undefined, and the log leaves it out.
  const constraint = (error as OverconstrainedError | null)?.constraint
  const { defaultLabel, labelled } = open.choice.inputs
  // Entries that don't apply are false, undefined or empty, and `filter(Boolean)` drops them
  // before the join.
  const facts = [
    `name=${name} kind=${kind}`,
    constraint && `constraint=${constraint}`,
    describeChoice(open.choice),
    `os-default="${defaultLabel || 'unresolved'}"`,
    !labelled && '(labels empty, permission never granted)',
  ]
  console.log(
    `[jarn-realtime] getUserMedia FAILED (${open.attempt}) ${facts.filter(Boolean).join(' ')}, ${messageOf(error)}`,
  )
  reportError(error, {
    where: 'mic.getusermedia_failed',
    data: { name, kind, constraint: constraint || 'none', ...reportData(open) },
  })
}

export function logNoAudioTrack(open: FailedOpen): void {
  console.log(
    `[jarn-realtime] getUserMedia RESOLVED WITH NO AUDIO TRACK (${open.attempt}) ${describeChoice(open.choice)}`,
  )
  // Nothing was thrown in this case, so a fixed text stands in for the error.
  reportError('getUserMedia resolved with no audio track', {
    where: 'mic.no_audio_track',
    data: reportData(open),
  })
}
