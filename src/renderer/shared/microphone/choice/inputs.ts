import { reportError } from '../../analytics/error-reporting.ts'

export type MicInput = Pick<MediaDeviceInfo, 'deviceId' | 'label'>

export interface MicInputSummary {
  labels: string[]
  ids: string[]
  count: number
  /** Labels are empty until the microphone permission was granted once. */
  labelled: boolean
  /** The name of the device behind the system default; empty when unknown. */
  defaultLabel: string
  /** The device list could not be read. */
  failed: boolean
}

export interface MicInputs {
  /** The devices themselves, without the aliases for the system's defaults. */
  real: MicInput[]
  summary: MicInputSummary
}

const ALIAS_IDS = ['', 'default', 'communications']

export function summarizeInputs(inputs: MicInput[], failed = false): MicInputs {
  const defaultEntry = inputs.find(({ deviceId }) => deviceId === 'default')
  return {
    real: inputs.filter(({ deviceId }) => !ALIAS_IDS.includes(deviceId)),
    summary: {
      labels: inputs.map(({ label }) => label || '(unlabelled)'),
      ids: inputs.map(({ deviceId }) => deviceId),
      count: inputs.length,
      labelled: inputs.some(({ label }) => label),
      defaultLabel: defaultEntry?.label.replace(/^default\s*[-–—:]\s*/i, '').trim() ?? '',
      failed,
    },
  }
}

/** Never rejects. */
export async function enumerateInputs(media: Pick<MediaDevices, 'enumerateDevices'>): Promise<MicInputs> {
  try {
    return summarizeInputs((await media.enumerateDevices()).filter(({ kind }) => kind === 'audioinput'))
  } catch (error) {
    console.warn('[jarn-mic] enumerateDevices failed — device choice is flying blind')
    reportError(error, 'mic.enumerate_failed')
    return summarizeInputs([], true)
  }
}

export function inputsLogLine({ count, labels, defaultLabel, labelled }: MicInputSummary): string {
  const unlabelled = labelled ? '' : ' (labels empty — mic permission has never been granted)'
  return `[jarn-mic] inputs (${count}): ${labels.join(' | ') || '(none)'} — system default: "${defaultLabel || 'unresolved'}"${unlabelled}`
}
