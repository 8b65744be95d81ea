import { messageOf } from '../../../../shared/util/message-of.ts'
import type { MicrophoneDeps } from '../open-microphone.ts'
import { connectScribe, type ScribeDeps } from './scribe.ts'

export interface LiveCaptions {
  stop(): void
}

/** Gives `onText` the running text of what the user says. Resolves to null when captions cannot start. */
export async function startLiveCaptions(
  deps: ScribeDeps & Pick<MicrophoneDeps, 'chooseMicDevice'>,
  onText: (text: string) => void,
): Promise<LiveCaptions | null> {
  async function source() {
    const { deviceId } = await deps.chooseMicDevice()
    // Voice processing can move a Bluetooth headset to its call profile, which a caption is not worth.
    const unprocessed = { echoCancellation: false, noiseSuppression: false, autoGainControl: false }
    return { microphone: { ...unprocessed, ...(deviceId && { deviceId: { exact: deviceId } }) } }
  }
  try {
    const stream = await connectScribe(deps, source, { onText: (text) => onText(text) })
    return stream && { stop: stream.close }
  } catch (error) {
    console.warn('[jarn-voice] live captions unavailable', messageOf(error))
    return null
  }
}
