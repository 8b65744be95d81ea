import type { MicChoice } from '../../../shared/microphone/choice/rules.ts'
import {
  type MicrophoneDeps,
  openMicrophone,
  stopTracks,
} from '../../../shared/microphone/open-microphone.ts'
import { startMic } from '../../../shared/microphone/recording.ts'

const WARM_MIC_LINGER_MS = 15_000

type MicRecording = Awaited<ReturnType<typeof startMic>>

/** `notReady` means that the keys came up before the microphone had opened. */
export interface HoldMic {
  recording?: MicRecording
  notReady: boolean
}

export const NO_MIC: HoldMic = { notReady: false }
const NOT_READY: HoldMic = { notReady: true }

interface StageMicrophoneDeps {
  media: MicrophoneDeps['media']
  chooseMicDevice(): Promise<MicChoice>
  isGranted(): Promise<boolean>
  onLevel(rms: number): void
}

export type StageMicrophone = ReturnType<typeof createStageMicrophone>

/** Records holds. While a scene waits for the user to speak, the microphone stays open, so that no word is lost. */
export function createStageMicrophone({ media, chooseMicDevice, isGranted, onLevel }: StageMicrophoneDeps) {
  /** The scenes that wait for the user to speak, and the holds that record from the warm microphone. */
  const users = new Set<symbol>()
  let warm: MediaStream | undefined
  let opening: Promise<MediaStream | undefined> | undefined
  let closeTimer: ReturnType<typeof setTimeout> | undefined
  // The setup card asks for the permission itself.
  const device: MicrophoneDeps = { media, chooseMicDevice, reportMicFailure() {} }

  /** An open headset microphone would play all other sound in call quality. */
  async function chooseUnlessHeadset(): Promise<MicChoice> {
    const choice = await chooseMicDevice()
    if (!choice.bluetoothInput) return choice
    throw new Error('skipping warm mic on Bluetooth headset so audio stays in stereo (A2DP)')
  }

  async function openWarmMic(): Promise<MediaStream | undefined> {
    if (users.size === 0 || !(await isGranted())) return undefined
    try {
      const settings = { echoCancellation: false }
      const { stream } = await openMicrophone(
        { ...device, chooseMicDevice: chooseUnlessHeadset },
        { settings },
      )
      if (users.size === 0) {
        stopTracks(stream)
        return undefined
      }
      console.log('[jarn-stage] mic warm while the keys are armed')
      warm = stream
      return stream
    } catch (error) {
      console.log('[jarn-stage] warm mic did not open; holds open their own:', error)
      return undefined
    }
  }

  function release(): void {
    clearTimeout(closeTimer)
    closeTimer = undefined
    if (warm) stopTracks(warm)
    warm = undefined
  }

  /** Keeps the microphone open until the returned function is called, and for a moment after. */
  function keepWarm(): () => void {
    const user = Symbol('microphone user')
    users.add(user)
    clearTimeout(closeTimer)
    closeTimer = undefined
    if (!warm)
      opening ??= openWarmMic().finally(() => {
        opening = undefined
      })
    return () => {
      if (!users.delete(user) || users.size > 0) return
      clearTimeout(closeTimer)
      closeTimer = setTimeout(release, WARM_MIC_LINGER_MS)
    }
  }

  const record = (stream?: MediaStream) => startMic(device, { stream, onLevel })

  /** The microphone must not close in the middle of a hold, though the scene that opened it is over. */
  async function recordWarm(stream: MediaStream): Promise<MicRecording> {
    const letGo = keepWarm()
    try {
      const recording = await record(stream)
      return {
        stop: () => recording.stop().finally(letGo),
        cancel() {
          recording.cancel()
          letGo()
        },
      }
    } catch (error) {
      letGo()
      throw error
    }
  }

  return {
    keepWarm,

    /** Starts to record a hold. `isHeld` tells whether the keys are still down. */
    async openHoldMic(isHeld: () => boolean): Promise<HoldMic> {
      const stream = warm ?? (await opening)
      if (stream && !isHeld()) return NOT_READY
      if (stream) {
        try {
          return { recording: await recordWarm(stream), notReady: false }
        } catch (error) {
          console.warn('[jarn-stage] warm mic did not record:', error)
        }
      }
      if (!(await isGranted())) return NO_MIC
      if (!isHeld()) return NOT_READY
      try {
        return { recording: await record(), notReady: false }
      } catch (error) {
        console.warn('[jarn-stage] mic did not open:', error)
        return NO_MIC
      }
    },

    releaseStageMic(): void {
      users.clear()
      release()
    },
  }
}
