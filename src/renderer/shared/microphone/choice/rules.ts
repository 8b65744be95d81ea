/*
 * Decides which input to capture from the device list, the system's facts and two switches.
 * `decide` runs through its cases in order and the first match wins; `micChoiceFor` logs the
 * explanation and fills in the label and the Bluetooth flags. The system default is kept unless it
 * is the built-in microphone under a closed lid, or a wireless headset while a built-in microphone
 * is usable.
 */
import { type Facts, isBuiltIn, isWireless, lidClosedRank, WIRELESS_WEAK_RE } from './device-kinds.ts'
import type { MicInput, MicInputSummary, MicInputs } from './inputs.ts'

export type MicReason =
  | 'enumerate-failed'
  | 'opted-out'
  | 'override-suspended'
  | 'no-labels'
  | 'system-default'
  | 'headset-lid-closed'
  | 'lid-closed-other-input'
  | 'builtin-over-bluetooth'

export interface MicChoice {
  /** Empty for the system default. */
  deviceId: string
  /**
   * The system default's name when no other input was picked, so it can be empty.
   */
  label: string
  reason: MicReason
  inputs: MicInputSummary
  bluetoothInput: boolean
  /** Echo cancellation would move the headphones to their low-quality call profile. */
  bluetoothOutput: boolean
}

interface Switches {
  allowBluetoothMic: boolean
  overrideSuspended: boolean
}

/** Without an input, the system default is captured. */
type Decision = { reason: MicReason; input?: MicInput; logLine?: string }

function pickLidClosedInput(inputs: MicInput[], facts: Facts): MicInput | undefined {
  const ranked = inputs.flatMap((input) => {
    const rank = lidClosedRank(input.label, facts)
    // Built-in and virtual inputs have no rank and must go before the sort. Equal ranks keep the
    // order of the device list.
    return rank === null ? [] : [{ input, rank }]
  })
  return ranked.sort((a, b) => a.rank - b.rank)[0]?.input
}

function decide({ real, summary }: MicInputs, facts: Facts, switches: Switches): Decision {
  const { defaultLabel: name } = summary
  const lidClosed = facts?.lidClosed === true
  // These four cases come before any look at the devices, and each keeps the system default.
  if (summary.failed) return { reason: 'enumerate-failed' }
  if (switches.allowBluetoothMic) return { reason: 'opted-out' }
  if (switches.overrideSuspended) return { reason: 'override-suspended' }
  if (!summary.labelled) return { reason: 'no-labels' }
  const keepDefault = (logLine?: string): Decision => ({ reason: 'system-default', logLine })

  if (lidClosed && isBuiltIn(name, facts)) {
    const input = pickLidClosedInput(real, facts)
    if (!input)
      return keepDefault('the lid is closed but there is no other input to use, keeping the built-in mic')
    return {
      reason: 'lid-closed-other-input',
      input,
      logLine: `the lid is closed and the system default "${name}" is the built-in mic under it, capturing "${input.label}" instead`,
    }
  }

  // When the default's name is unknown, a wireless device anywhere in the list is taken as a sign
  // that the default is wireless.
  const wirelessDefault = name ? isWireless(name, facts) : real.some(({ label }) => isWireless(label, facts))
  if (!wirelessDefault) {
    if (!WIRELESS_WEAK_RE.test(name)) return keepDefault()
    return keepDefault(
      `"${name}" is as likely wired as wireless — keeping the system default (being heard beats protecting A2DP)`,
    )
  }

  const input = real.find(({ label }) => isBuiltIn(label, facts))
  // Checked before the lid, so a wireless default without a built-in microphone gives
  // `system-default` even when the lid is closed.
  if (!input)
    return keepDefault(
      `default input "${name}" is wireless but there is no built-in mic to fall back to — keeping the system default`,
    )
  if (lidClosed)
    return {
      reason: 'headset-lid-closed',
      logLine: `default input "${name}" is a Bluetooth headset and the lid is closed — keeping the headset mic`,
    }
  return {
    reason: 'builtin-over-bluetooth',
    input,
    logLine: `system default "${name}" is a wireless headset — capturing "${input.label}" instead so the headphones stay in high-quality stereo (A2DP)`,
  }
}

/** Decides which input to capture, and logs why where that is not obvious. */
export function micChoiceFor(inputs: MicInputs, facts: Facts, switches: Switches): MicChoice {
  const { reason, input, logLine } = decide(inputs, facts, switches)
  if (logLine) console.log(`[jarn-mic] ${logLine}`)
  const label = input?.label ?? inputs.summary.defaultLabel
  // With `Pods` as the default and `Mac` built in, `Mac` is captured: `bluetoothInput` is false,
  // but `bluetoothOutput` is true, because the headphones are assumed to be playing. That flag
  // later turns echo cancellation off.
  const sparesHeadset = reason === 'builtin-over-bluetooth'
  const bluetoothInput = !sparesHeadset && isWireless(label, facts)
  return {
    deviceId: input?.deviceId ?? '',
    label,
    reason,
    inputs: inputs.summary,
    bluetoothInput,
    bluetoothOutput: sparesHeadset || bluetoothInput || facts?.defaultOutputTransport === 'bluetooth',
  }
}
