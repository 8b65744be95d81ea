import { expect, it } from 'vitest'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { openListening } from '../listening.testing.ts'

const { island, voice } = IPC_DOMAIN

async function openDictation() {
  const page = await openListening()
  return {
    ...page,
    async toggle(captureId: string) {
      page.main.emit(voice, 'dictation:toggle', captureId)
      await page.wait()
    },
    relays: () =>
      page.main.calls(voice, 'jarn:dictation:relay').map(([relay]) => Object.values(relay).join(' ').trim()),
  }
}

it('asks what was said between two toggles', async () => {
  const page = await openListening()
  await page.listening.controls.toggleVoice()
  page.microphone.startStreamingMic.mock.lastCall?.[0].onText('hello')
  expect(page.island()).toMatchObject({ listening: true, transcript: 'hello' })
  await page.listening.controls.toggleVoice()
  expect(await page.asked()).toEqual(['hello there'])
})

it('sends nothing of a review that is closed', async () => {
  const page = await openListening()
  await page.listening.controls.toggleVoice()
  await page.listening.controls.enterReview()
  expect(page.island()).toMatchObject({ review: true, transcript: 'hello there' })
  page.stop()
  await page.listening.controls.endCapture()
  expect(await page.asked()).toEqual([])
})

it.each([
  ['open', 'Microphone unavailable. Check mic permissions in System Settings.'],
  ['stop', "Voice didn't go through. Try again."],
])('tells the user when the capture fails to %s, and then hides the island', async (step, voiceNotice) => {
  const page = await openListening()
  const failing = step === 'open' ? page.microphone.startStreamingMic : page.mic.stop
  failing.mockRejectedValue(new Error('broken'))
  await page.listening.controls.toggleVoice()
  await page.listening.controls.endCapture()
  expect(page.island()).toMatchObject({ listening: false, voiceNotice })
  await page.wait(3000)
  expect(page.main.calls(island, 'jarn:island:hide')).toEqual([[{ unlessTyping: true }]])
  expect(page.listening.isCapturing()).toBe(false)
})

it('relays a dictation under its first id, and never asks it', async () => {
  const page = await openDictation()
  await page.toggle('a')
  page.microphone.startStreamingMic.mock.lastCall?.[0].onText('hello')
  await page.toggle('b')
  expect(page.relays()).toEqual(['a start', 'a partial hello', 'a final hello there'])
  expect(await page.asked()).toEqual([])
})

it.each([
  ['open', ['a cancel Microphone unavailable. Check mic permissions in System Settings.']],
  ['stop', ['a start', "a cancel Couldn't transcribe that. Try again."]],
])('ends a dictation with the reason when its microphone fails to %s', async (step, relays) => {
  const page = await openDictation()
  const failing = step === 'open' ? page.microphone.startStreamingMic : page.mic.stop
  failing.mockRejectedValue(new Error('broken'))
  await page.toggle('a')
  if (step === 'stop') await page.toggle('b')
  expect(page.relays()).toEqual(relays)
})

it('cancels a dictation once, and closes its microphone, when it is toggled while opening', async () => {
  const page = await openDictation()
  const opening = Promise.withResolvers<typeof page.mic>()
  page.microphone.startStreamingMic.mockReturnValue(opening.promise)
  await page.toggle('a')
  await page.toggle('b')
  opening.resolve(page.mic)
  await page.wait()
  expect(page.relays()).toEqual(['a cancel'])
  expect(page.mic.cancel).toHaveBeenCalledOnce()
})

it('gives the microphone to a hold that begins during a dictation', async () => {
  const page = await openDictation()
  await page.toggle('a')
  await page.hold()
  expect(page.relays()).toEqual(['a start', 'a cancel'])
  expect(await page.asked()).toEqual(['open the calculator'])
})
