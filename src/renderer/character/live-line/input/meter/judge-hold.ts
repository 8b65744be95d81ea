import { reportError } from '../../../../shared/analytics/error-reporting.ts'
import type { MicChooser } from '../../../../shared/microphone/choice/mic-chooser.ts'
import type { MicChoice } from '../../../../shared/microphone/choice/rules.ts'
import type { InputStats } from './input-probe.ts'

const IN_MIN_HOT_MS = 400
const IN_MIN_SAMPLES = 8
/** Below the noise of a working microphone: the words may all be in the audio from before the probe began. */
const IN_SILENT_PEAK = 0.0002
const IN_FAINT_PEAK = 0.01

export interface JudgeHoldDeps {
  pttMode: boolean
  chooser: Pick<MicChooser, 'noteInputOk' | 'noteInputFaint' | 'noteInputSilent'>
  onMicIssue(message: string): void
}

export interface JudgedHold extends InputStats {
  holdMs: number
  choice: MicChoice | undefined
}

const rounded = (level: number) => Number(level.toFixed(4))

/** Judges whether the device heard anything, and tells the user and the choice of input when it barely did. */
export function judgeInputHold(
  { pttMode, chooser, onMicIssue }: JudgeHoldDeps,
  { holdMs, hotMs, samples, peak, meanRms, contextState, choice }: JudgedHold,
): 'unmeasured' | 'speech' | 'silent' {
  const device = choice?.label || choice?.inputs.defaultLabel || 'system default'
  // Never part of a warning: those are sent to analytics, and a device's label often holds the user's name.
  const stats = `hold=${holdMs}ms hot=${hotMs}ms rms=${meanRms.toFixed(3)} peak=${peak.toFixed(3)} samples=${samples} device="${device}" ctx=${contextState}`
  if (hotMs < IN_MIN_HOT_MS || samples < IN_MIN_SAMPLES) {
    console.log(`[jarn-audio] input UNMEASURED ${stats} (too little hot mic to judge)`)
    return 'unmeasured'
  }
  if (peak >= IN_FAINT_PEAK) {
    console.log(`[jarn-audio] input OK ${stats}`)
    chooser.noteInputOk()
    return 'speech'
  }

  const reason = choice?.reason ?? 'unknown'
  const data = { holdMs, hotMs, samples, peak: rounded(peak), choice: reason, inputs: choice?.inputs.count }
  if (peak >= IN_SILENT_PEAK) {
    console.log(`[jarn-audio] input FAINT ${stats} — barely above the noise floor`)
    if (chooser.noteInputFaint())
      onMicIssue('Your voice was faint on the Mac mic. Switching back to your headset.')
    reportError('microphone barely registered a whole push-to-talk hold', {
      where: 'mic.input_faint',
      level: 'warning',
      data: { ...data, rms: rounded(meanRms) },
    })
    return 'speech'
  }

  console.log(`[jarn-audio] input SILENT ${stats} — the mic sent NOTHING for this whole hold`)
  reportError('microphone recorded silence for a whole push-to-talk hold', {
    where: 'mic.input_silent',
    data: { ...data, overrode: reason === 'builtin-over-bluetooth', ptt: pttMode },
  })
  const advice = chooser.noteInputSilent()
    ? 'Switching back to your default input.'
    : 'Check your input device.'
  onMicIssue(`No sound reached the mic. ${advice}`)
  return 'silent'
}
