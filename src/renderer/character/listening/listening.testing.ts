/*
 * Opens the character window for a test and mounts listening on fakes in place of the window's
 * own. The test plays sound through the fake device, keys through the main process's events, and
 * time through `page.wait`. Unless a test changes the mocks, the live line declines a hold, so its
 * audio goes to the local transcriber.
 */
import { onTestFinished, vi } from 'vitest'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { fakeTap } from '../../shared/microphone/fake-tap.testing.ts'
import type { Microphone } from '../../shared/microphone/microphone.ts'
import { openWindow } from '../window/app.testing.ts'
import { mountListening } from './listening.ts'
import type { HeardWords, LineForListening } from './neighbours.ts'

const { ptt } = IPC_DOMAIN
const CHUNK_MS = 50

/** The character window with a microphone, a transcriber and a live line that the test plays. */
export async function openListening({ deviceError }: { deviceError?: Error } = {}) {
  const page = await openWindow()
  const { controller, intake } = page.app
  // Otherwise two mounted listeners could answer the same press.
  page.app.listening.dispose()
  const device = fakeTap()
  const transcribe = vi.fn(async () => 'open the calculator')
  const mic = { stop: vi.fn(async () => ' hello there '), cancel: vi.fn() }
  const microphone = {
    openTap: deviceError ? () => Promise.reject(deviceError) : device.openTap,
    startLiveCaptions: vi.fn<Microphone['startLiveCaptions']>(async () => null),
    startStreamingMic: vi.fn<Microphone['startStreamingMic']>(async () => mic),
  }
  const vocabulary = {
    primeVoiceVocabulary() {},
    lastTranscriptGrounding: vi.fn<HeardWords['lastTranscriptGrounding']>(() => null),
    noteHeardTranscript: vi.fn(),
  }
  // A test that wants the line to carry the hold makes `beginPttCapture` return true.
  const liveLine = {
    micOpen: () => false,
    inConversation: () => false,
    beginPttCapture: vi.fn(() => false),
    lostPttCapture: vi.fn(() => false),
    endPttCapture: vi.fn(),
    cancelPttCapture: vi.fn(),
    yieldToMicCapture() {},
    runTapGreeting: vi.fn(),
    onWordsLost: () => () => {},
  } satisfies LineForListening
  const listening = mountListening({
    jarn: window.jarn,
    controller,
    intake,
    microphone,
    transcriber: { transcribe, warmSttEdge() {} },
    vocabulary,
    liveLine,
  })
  onTestFinished(listening.dispose)

  // Time passes before each chunk, as audio arrives after it was spoken. Lengths round up to whole
  // chunks: 120 ms plays three, or 150 ms.
  async function sound(level: number, ms: number): Promise<void> {
    for (let left = ms; left > 0; left -= CHUNK_MS) {
      await page.wait(CHUNK_MS)
      device.hear(level, CHUNK_MS)
    }
  }
  const press = () => page.main.emit(ptt, 'ptt:down', 'act')

  return {
    ...page,
    listening,
    transcribe,
    mic,
    microphone,
    vocabulary,
    liveLine,
    sound,
    press,
    /** Holds the keys over a sound and releases them. */
    async hold(level = 0.1, ms = 1000) {
      // The default second is beyond both the 200 ms tap limit and the 300 ms minimum for
      // transcribing.
      press()
      await sound(level, ms)
      page.main.emit(ptt, 'ptt:up')
      await page.wait()
    },
    /** Waits longer than any heard text is shown, and returns what has been asked so far. */
    async asked() {
      // Text is shown for at most 900 ms, and a hold with little audio first waits 200 ms, so 1100
      // ms of pauses fit.
      await page.wait(1500)
      return page.requests().map(({ said }) => said)
    },
  }
}
