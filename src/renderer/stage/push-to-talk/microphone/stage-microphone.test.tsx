/*
 * Checks that a recording keeps the warm stream open after the scene that warmed it has let go. A
 * real audio track stands in for the microphone, so its `readyState` shows whether the stream was
 * stopped.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { summarizeInputs } from '../../../shared/microphone/choice/inputs.ts'
import { micChoiceFor } from '../../../shared/microphone/choice/rules.ts'
import { createStageMicrophone } from './stage-microphone.ts'

it('keeps the warm microphone open for a hold that outlasts its scene, and closes it after that', async () => {
  const context = new AudioContext()
  onTestFinished(() => context.close())
  const { stream } = context.createMediaStreamDestination()
  const [track] = stream.getAudioTracks()
  const switches = { allowBluetoothMic: false, overrideSuspended: false }
  const microphone = createStageMicrophone({
    media: { getUserMedia: async () => stream },
    chooseMicDevice: async () => micChoiceFor(summarizeInputs([]), null, switches),
    isGranted: async () => true,
    onLevel() {},
  })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())

  const endScene = microphone.keepWarm()
  const { recording } = await microphone.openHoldMic(() => true)
  endScene()
  // 60 seconds is four times the 15-second linger, so a close timer started by `endScene` would
  // have ended the track by now. The hold is still registered as a user, so none was started.
  vi.advanceTimersByTime(60_000)
  expect(track!.readyState).toBe('live')
  await recording!.stop()
  vi.advanceTimersByTime(60_000)
  expect(track!.readyState).toBe('ended')
})
