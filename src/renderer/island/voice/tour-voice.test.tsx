/*
 * Tests how a line of the tour is spoken and captioned, against a fake bridge and simulated audio.
 * `start` sets up the replies, subscribes `sayTourLines` and sends one line. The tests then
 * compare three traces: the clips that played, the requests to the voice service, and the reports
 * on `island:tourAudioDone`. Each spoken line must lead to one report, whether it played, was cut
 * off or had no voice.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { installFakeBridge } from '../../shared/bridge/fake-bridge.testing.ts'
import { prebufferToWav } from '../../shared/microphone/pcm.ts'
import { simulateAudio } from '../../shared/spoken-lines/simulated-audio.testing.ts'
import { showTourLines } from './tour-captions.ts'
import { sayTourLines } from './tour-voice.ts'

const { island, ptt, settings } = IPC_DOMAIN

/**
 * The order matters: replies and the `voiceClip` stub must be in place before the line is emitted.
 * `playback` can keep a clip from ending by itself.
 */
async function start(hasVoice: boolean, playback = {}) {
  // Silence: 4800 zero bytes, wrapped as a WAV.
  const data = prebufferToWav({ chunks: [btoa('\0'.repeat(4800))] })
  const playing = simulateAudio(playback)
  const main = installFakeBridge()
  main.answer(settings, 'jarn:voice:get', () => 'energetic')
  main.answer(ptt, 'jarn:shortcut:get', () => ({ trigger: 'both' }) as never)
  // Without a voice the call still resolves, with `ok` false and a 503, so this covers a refusal
  // and not a thrown error.
  const voiceClip = vi.fn<Window['jarn']['edge']['voiceClip']>(async () => ({
    ok: hasVoice,
    status: hasVoice ? 200 : 503,
    contentType: 'audio/wav',
    data,
    headers: { ttsModel: '', ttsVoice: '', ttsStyle: '', serverTiming: '' },
  }))
  window.jarn.edge.voiceClip = voiceClip
  sayTourLines(window)
  main.emit(island, 'island:tourAudio', 'Hold {talk} and ask.')
  return { ...main, playing, voiceClip, reports: () => main.calls(island, 'island:tourAudioDone').length }
}

it("says a line with the user's keys, and reports its end", async () => {
  const { playing, voiceClip, reports } = await start(true)
  await soon(reports).toBe(1)
  // `{talk}` is already replaced by the spoken names of the keys when the service is asked.
  expect(voiceClip).toHaveBeenCalledWith({
    text: 'Hold control and option and ask.',
    voiceStyle: 'energetic',
  })
  expect(playing).toHaveLength(1)
})

it('plays the clip that came with the build, without the service', async () => {
  // A clip is looked up by the voice style, a space and the finished line, and the value is its
  // file name.
  const clips = { 'energetic Hold control and option and ask.': 'hold.mp3' }
  const fetch = vi.spyOn(window, 'fetch').mockImplementation(async () => Response.json(clips))
  onTestFinished(() => fetch.mockRestore())
  // The service has no voice here, so a clip that plays must come from the build.
  const { playing, voiceClip, reports } = await start(false)
  await soon(reports).toBe(1)
  expect(playing.map(({ src }) => new URL(src).pathname)).toEqual([
    expect.stringMatching(/sounds\/hold\.mp3$/),
  ])
  expect(voiceClip).not.toHaveBeenCalled()
})

it('becomes silent when the user speaks', async () => {
  // The clip never ends on its own, so the report can only come from the interruption.
  const { playing, emit, reports } = await start(true, { ends: false })
  await soon(() => playing.length).toBe(1)
  // The mock replaces the real method, so it has to send the `pause` event itself.
  const paused = vi.spyOn(playing[0]!, 'pause').mockImplementation(function (this: HTMLMediaElement) {
    this.dispatchEvent(new Event('pause'))
  })
  expect(reports()).toBe(0)
  emit(island, 'island:update', { listening: true })
  await soon(reports).toBe(1)
  expect(paused).toHaveBeenCalled()
})

it.each([
  ['the user speaks', () => ['island:update', { listening: true }] as const],
  ['the island leaves', () => ['island:leaving', true] as const],
])('says nothing when %s before the voice is there', async (_name, event) => {
  const { playing, emit, voiceClip, reports } = await start(true)
  // Sent right after the line, before its clip has started.
  emit(island, ...(event() as ['island:update', { listening: true }]))
  await soon(reports).toBe(1)
  // The voice was requested, so the silence comes from the event and not from a missing request.
  expect(voiceClip).toHaveBeenCalled()
  expect(playing).toHaveLength(0)
})

it('reports the end at once when there is no voice', async () => {
  const { playing, reports } = await start(false)
  await soon(reports).toBe(1)
  expect(playing).toHaveLength(0)
})

it('shows the line until the user speaks, also without a voice', async () => {
  // This first line goes out before `showTourLines` subscribes, which is why the line is sent
  // again below and only one caption is expected.
  const { emit } = await start(false)
  const shown: string[] = []
  showTourLines(window, (text) => shown.push(text))
  emit(island, 'island:tourAudio', 'Hold {talk} and ask.')
  // The caption joins the keys with a plus sign, where the spoken line says "and".
  await soon(() => shown).toEqual(['Hold control + option and ask.'])
  emit(island, 'island:update', { listening: true })
  // No wait is needed, because the update handler clears the line synchronously.
  expect(shown.at(-1)).toBe('')
})
