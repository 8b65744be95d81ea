/*
 * Runs listening as a whole against a mocked microphone and checks what leaves it: the asks, the
 * state of the island and the relays of a dictation. Asks are driven through `controls`,
 * dictations through the events `dictation:start` and `dictation:end`. The partial words come from
 * calling `onText` by hand, the final ones from the mocked `stop`, which is why the two can
 * differ.
 */
import { expect, it } from 'vitest'
import type { DictationEnd } from '../../../../shared/ipc/dictation.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { TranscriptionFailed } from '../../../shared/transcription/transcriber.ts'
import { openListening } from '../listening.testing.ts'

const { island, voice } = IPC_DOMAIN

async function openDictation() {
  const page = await openListening()
  return {
    ...page,
    async start(captureId: string) {
      page.main.emit(voice, 'dictation:start', captureId)
      await page.wait()
    },
    hear: (text: string) => page.microphone.startStreamingMic.mock.lastCall?.[0].onText(text),
    async end(captureId: string | null, end: DictationEnd) {
      page.main.emit(voice, 'dictation:end', captureId, end)
      await page.wait()
    },
    // Joins the fields of a relay into one string, such as 'a partial hello'. The trim takes off
    // the space that an empty text leaves, so a start reads 'a start'.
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
  // The text under review is gone by now, so this call finds nothing to send and returns.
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
  // When opening has failed, the stage is idle again and this does nothing. Otherwise it stops the
  // capture and meets the rejected `stop`.
  await page.listening.controls.endCapture()
  expect(page.island()).toMatchObject({ listening: false, voiceNotice })
  // Longer than both delays after which a failure hides the island, 2400 and 2600 ms.
  await page.wait(3000)
  expect(page.main.calls(island, 'jarn:island:hide')).toEqual([[{ unlessTyping: true }]])
  expect(page.listening.isCapturing()).toBe(false)
})

it('tells why a capture was not transcribed, long enough to read it', async () => {
  const page = await openListening()
  page.mic.stop.mockRejectedValue(new TranscriptionFailed('Set the key.'))
  await page.listening.controls.toggleVoice()
  await page.listening.controls.toggleVoice()
  // Past the 2600 ms of an ordinary voice error, so an explanation has to stay longer than that.
  await page.wait(5000)
  expect(page.island()).toMatchObject({ listening: false, voiceNotice: 'Set the key.' })
})

const FINAL = ['a final hello there']
// `relays` lists what follows the start and the partial. It is empty for the last row alone, where
// the id 'b' does not match the running 'a', so the capture goes on.
it.each<[ending: string, captureId: string | null, end: DictationEnd, said: string, relays: string[]]>([
  ['the words are sent', 'a', 'send', 'hello there', FINAL],
  ['the user leaves the field', 'a', 'review', 'hello there', FINAL],
  ['the island leaves the screen', null, 'review', 'hello there', FINAL],
  ['the user types', 'a', 'drop', 'hello there', ['a cancel']],
  ['nothing was understood', 'a', 'send', '', ["a cancel Didn't catch that. Try again"]],
  ['the user leaves in silence', null, 'review', '', ['a cancel']],
  ['an earlier dictation is ended late', 'b', 'send', 'hello there', []],
])('relays a dictation and never asks it when %s', async (_ending, captureId, end, said, relays) => {
  const page = await openDictation()
  page.mic.stop.mockResolvedValue(said)
  await page.start('a')
  page.hear('hello')
  await page.end(captureId, end)
  // Repeated to show that a second end relays nothing: the capture has lost its taker by then.
  await page.end(captureId, end)
  expect(page.relays()).toEqual(['a start', 'a partial hello', ...relays])
  expect(page.microphone.startStreamingMic).toHaveBeenCalledOnce()
  expect(page.listening.isCapturing()).toBe(relays.length === 0)
  expect(await page.asked()).toEqual([])
})

// The words come after 170, 340 and 510 seconds. The third repeats the second and so does not
// restart the timer, which runs out 180 seconds after 340, at 520: the last 10 seconds reach just
// that point.
it('ends a dictation three minutes after its last new word', async () => {
  const page = await openDictation()
  await page.start('a')
  for (const text of ['one', 'one two', 'one two']) {
    await page.wait(170_000)
    page.hear(text)
  }
  expect(page.listening.isCapturing()).toBe(true)
  await page.wait(10_000)
  expect(page.relays().at(-1)).toBe('a final hello there')
  expect(page.listening.isCapturing()).toBe(false)
})

/**
 * An error that counts as explained, so its cancel carries no text.
 */
const refused = new DOMException('', 'NotAllowedError')
it.each([
  [
    'open',
    new Error('broken'),
    ['a cancel Microphone unavailable. Check mic permissions in System Settings.'],
  ],
  // The permission card says so.
  ['open', refused, ['a cancel']],
  ['stop', new Error('broken'), ['a start', "a cancel Couldn't transcribe that. Try again."]],
])('ends a dictation whose microphone fails to %s with %s', async (step, error, relays) => {
  const page = await openDictation()
  const failing = step === 'open' ? page.microphone.startStreamingMic : page.mic.stop
  failing.mockRejectedValue(error)
  await page.start('a')
  if (step === 'stop') await page.end('a', 'send')
  expect(page.relays()).toEqual(relays)
})

// The microphone opens after its capture is gone. `open` then sees that its run was replaced and
// closes it, without telling the taker a second time.
it('cancels a dictation once, and closes its microphone, when it ends while opening', async () => {
  const page = await openDictation()
  const opening = Promise.withResolvers<typeof page.mic>()
  page.microphone.startStreamingMic.mockReturnValue(opening.promise)
  await page.start('a')
  await page.end('a', 'send')
  opening.resolve(page.mic)
  await page.wait()
  expect(page.relays()).toEqual(['a cancel'])
  expect(page.mic.cancel).toHaveBeenCalledOnce()
})

// The press cancels the dictation before the turn begins, so the requester gets its end and the
// hold's words alone are asked.
it('gives the microphone to a hold that begins during a dictation', async () => {
  const page = await openDictation()
  await page.start('a')
  await page.hold()
  expect(page.relays()).toEqual(['a start', 'a cancel'])
  expect(await page.asked()).toEqual(['open the calculator'])
})
