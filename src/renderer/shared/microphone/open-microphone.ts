import type { MicChoice } from './choice/rules.ts'

export type CaptureSettings = MediaTrackConstraints & { voiceIsolation?: boolean }

export interface MicrophoneDeps {
  media: Pick<MediaDevices, 'getUserMedia'>
  chooseMicDevice(): Promise<MicChoice>
  /** Lets the main process ask for the permission when that is what is missing. */
  reportMicFailure(errorName: string): void
}

export const SPEECH_SETTINGS: CaptureSettings = {
  echoCancellation: true,
  noiseSuppression: true,
  autoGainControl: true,
}

/** A chosen device is required unless `ideal` is set, so that a capture never moves to another input unnoticed. */
export function applyMicChoiceConstraints(
  { deviceId, bluetoothOutput }: MicChoice,
  base: CaptureSettings,
  { ideal = false } = {},
): CaptureSettings {
  return {
    ...base,
    ...(bluetoothOutput && { echoCancellation: false }),
    ...(bluetoothOutput && 'voiceIsolation' in base && { voiceIsolation: false }),
    ...(deviceId && { deviceId: ideal ? { ideal: deviceId } : { exact: deviceId } }),
  }
}

const errorNameOf = (error: unknown) => String((error as Error | null)?.name)

export const isDeviceConstraintError = (error: unknown) =>
  ['OverconstrainedError', 'NotFoundError'].includes(errorNameOf(error))

/** The main process answers the first with the permission card, and the second with a notice. */
const EXPLAINED_ERRORS = ['NotAllowedError', 'NotFoundError']

/** Whether the main process has told the user why no microphone opened. */
export const isExplainedMicError = (error: unknown) =>
  error instanceof DOMException && EXPLAINED_ERRORS.includes(error.name)

/**
 * Opens the chosen input for speech. When that device is gone, chooses again and retries once. Rejects when no
 * microphone opens, or when `signal` was aborted before it opened.
 */
export async function openMicrophone(
  { media, chooseMicDevice, reportMicFailure }: MicrophoneDeps,
  { settings, signal }: { settings?: CaptureSettings; signal?: AbortSignal } = {},
): Promise<{ stream: MediaStream; choice: MicChoice }> {
  async function open(choice: MicChoice, ideal: boolean) {
    signal?.throwIfAborted()
    const audio = applyMicChoiceConstraints(choice, { ...SPEECH_SETTINGS, ...settings }, { ideal })
    const stream = await media.getUserMedia({ audio })
    if (signal?.aborted) stopTracks(stream)
    signal?.throwIfAborted()
    return { stream, choice }
  }

  const first = await chooseMicDevice()
  try {
    return await open(first, false).catch(async (error) => {
      if (!first.deviceId || !isDeviceConstraintError(error)) throw error
      const second = await chooseMicDevice()
      return open(second, second.deviceId === first.deviceId)
    })
  } catch (error) {
    if (!signal?.aborted) reportMicFailure(errorNameOf(error))
    throw error
  }
}

export function stopTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop()
}
