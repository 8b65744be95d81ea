/*
 * Checks how `Speaker` shows its captions when the voice clip breaks off, is damaged, is missing
 * or comes late, and in which order lines and answers are said. Each test runs a real `Speaker` on
 * a real store, with a `liveClip` that gives the chosen source, and reads the outcome from the
 * caption in the store.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { simulateAudio } from '../../shared/spoken-lines/simulated-audio.testing.ts'
import { createStageStore } from '../app/state.ts'
import { Speaker } from './speaker.ts'

function openSpeaker(source: string | null | Promise<null>) {
  const store = createStageStore('darwin')
  store.set({ scene: 'meet' })
  const speaker = new Speaker({ store, clips: { liveClip: async () => source }, notch() {}, duckMusic() {} })
  return { speaker, store, caption: () => store.get().caption }
}

it('ends a line whose clip breaks off in the middle', async () => {
  const playing = simulateAudio({ seconds: 30, ends: false })
  const { speaker, caption } = openSpeaker('clip.mp3')
  let isOver = false
  const line = speaker.say('b2-what').then(() => {
    isOver = true
  })
  await soon(() => playing.length).toBe(1)
  expect(caption()).toEqual({ text: "Hi! I'm Jarn. I do computer work for you.", ms: 30_000 })
  expect(isOver).toBe(false)
  // An error ends the wait for the clip just as `ended` does; the line resolves after a further
  // pause of 250 ms.
  playing[0]!.dispatchEvent(new Event('error'))
  await line
})

it.each([
  { name: 'there is no voice', source: null },
  { name: 'the clip is damaged', source: 'clip.mp3' },
])('shows the line for the time of its words when $name', async ({ source }) => {
  simulateAudio({ isDamaged: true })
  const { speaker, caption } = openSpeaker(source)
  const onStart = vi.fn()
  await speaker.say({ text: 'Hold {talk}.' }, { onStart })
  expect(caption()).toEqual({ text: 'Hold fn + control.', ms: null })
  expect(onStart.mock.calls[0]![0]).toBeGreaterThan(300)
})

it('waits only once for a voice that does not come', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  // This promise never settles, so only the speaker's own limit of 5000 ms ends the wait for the
  // first line.
  const { speaker, caption } = openSpeaker(new Promise<null>(() => {}))
  void speaker.say({ text: 'One.' })
  await vi.advanceTimersByTimeAsync(4000)
  expect(caption().text).toBe('')
  await vi.advanceTimersByTimeAsync(1000)
  expect(caption().text).toBe('One.')
  // The late voice has lowered the limit to 400 ms, so this caption is due well within the next
  // second.
  void speaker.say({ text: 'Two.' })
  await vi.advanceTimersByTimeAsync(1000)
  expect(caption().text).toBe('Two.')
})

it('says an answer between two lines, and no line of a scene that has ended', async () => {
  const { speaker, store, caption } = openSpeaker(null)
  const captions: string[] = []
  store.subscribe(() => captions.at(-1) === caption().text || captions.push(caption().text))
  const first = speaker.say({ text: 'One.' })
  await soon(() => captions).toEqual(['One.'])
  speaker.answer(Promise.resolve('Answer.'), {})
  await first
  await speaker.say({ text: 'Two.' })
  expect(captions).toEqual(['One.', 'Answer.', 'Two.'])

  speaker.answer(Promise.resolve('Last.'), {})
  const late = speaker.say({ text: 'Three.' })
  // The scene changes while 'Three.' still waits for the answer. A line is tied to the scene it
  // was asked in and is dropped, but an answer is not.
  store.set({ scene: 'keys' })
  await late
  expect(captions.slice(3)).toEqual(['Last.'])
})
