import { expect, it } from 'vitest'
import { liveLineForTests } from './live-line.testing.ts'
import { soon } from './soon.testing.ts'

const { jarn, events, transcripts, lastSaid, shown, microphoneUsers } = liveLineForTests()
const detections = () =>
  events('session.update').map((event) => JSON.stringify(event).includes('semantic_vad'))
const windowHasClosed = () => detections().includes(false)

/** Asks with the keys while no line is open. The line that speaks the answer then opens a reply window. */
async function openReplyWindow(): Promise<void> {
  await jarn.run('island.html', 'jarnIsland.endRealtime()')
  await soon(jarn.voice.openSessions).toEqual([])
  await soon(microphoneUsers).toEqual([])
  await jarn.holdKeys()
  await soon(microphoneUsers).not.toEqual([])
  await jarn.say('How are you')
  await jarn.releaseKeys()
  await soon(detections).toContain(true)
  await soon(async () => (await shown()).micLive || windowHasClosed()).toBe(true)
}

/** On a busy machine the window may close first, or the words may be damaged. The conversation then starts again. */
async function replyWithoutKeys(text: string): Promise<void> {
  jarn.voice.acceptOnly(text)
  for (let attempt = 0; attempt < 4 && !transcripts().includes(text); attempt++) {
    await openReplyWindow()
    await jarn.say(text)
    const isOver = () => windowHasClosed() && events('input_audio_buffer.committed').length === 0
    await soon(() => transcripts().length > 0 || isOver()).toBe(true)
  }
  expect(transcripts()).toContain(text)
  expect(events('input_audio_buffer.commit')).toEqual([])
}

it('answers a reply that is spoken without the keys', async () => {
  await replyWithoutKeys('Please tell me a joke')
  await soon(lastSaid).toContain('a joke about paper')
})

it('acknowledges a goodbye, gives the microphone back, and still says the end of a timer', async () => {
  await replyWithoutKeys('Okay goodbye')
  await soon(lastSaid).toBe('See you.')
  await soon(microphoneUsers).toEqual([])
  await soon(() => detections().at(-1)).toBe(false)

  await jarn.run('index.html', `jarn.setTimer({ durationMs: 1000, label: 'stretch', reminder: true })`)
  await soon(lastSaid).toContain('reminder to stretch')
})
