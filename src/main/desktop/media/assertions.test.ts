import { expect, test } from 'vitest'
import { browsersPlayingAudio, createAudioAssertions } from './assertions.ts'

const LISTING = `Listed by owning process:
   pid 501(Google Chrome Helper): [0x1] 00:01:00 NoIdleSleepAssertion named: "Playing audio"
   pid 502(Google Chrome): [0x2] 00:01:00 NoIdleSleepAssertion named: "Playing audio"
   pid 503(Slack): [0x3] 00:01:00 NoIdleSleepAssertion named: "Playing audio"
   pid 504(firefox): [0x4] 00:01:00 NoIdleSleepAssertion named: "Download in progress"
   pid 200(coreaudiod): [0x5] 00:01:00 PreventUserIdleSystemSleep named: "com.apple.audio.Speakers.context.preventuseridlesleep"
\tCreated for PID: 501.
\tResources: audio-out Speakers
   pid 200(coreaudiod): [0x6] 00:01:00 PreventUserIdleSystemSleep named: "com.apple.audio.Mic.context.preventuseridlesleep"
\tCreated for PID: 700.
\tResources: audio-in Microphone
`

test('names each playing browser once', () => {
  expect(browsersPlayingAudio(LISTING)).toEqual(['Google Chrome'])
})

test.each([
  [501, false],
  [700, true],
])('counts only the audio output of other processes (own: %i)', async (ownPid, playing) => {
  const { otherAppPlayingAudio } = createAudioAssertions({
    name: 'darwin',
    run: async () => ({ code: 0, stdout: LISTING, stderr: '' }),
  })
  expect(await otherAppPlayingAudio(new Set([ownPid]))).toBe(playing)
})
