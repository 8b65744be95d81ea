/*
 * Drives the stage voice through emitted key states and reported taps, with a fake microphone and
 * a fixed transcript, and compares the hold events and utterances that come out. Fake timers
 * control both the clock behind `heldMs` and the wait after the keys come up. The last test
 * exercises the utterance listeners alone.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createListeners } from '../../../shared/util/listeners.ts'
import { type HeldKeys, NO_KEYS } from './keys/combos.ts'
import type { HoldMic } from './microphone/stage-microphone.ts'
import { createStageVoice } from './stage-voice.ts'
import { createUtterances, type Utterance } from './utterances.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const TALK: HeldKeys = { ...NO_KEYS, fn: true, ctrl: true }

function openVoice(mic: Partial<HoldMic> = {}) {
  const keys = createListeners<[keys: HeldKeys]>('keys')
  const taps = createListeners('taps')
  const recordings: { stop: () => Promise<Blob>; cancel: () => void }[] = []
  const utterances: Utterance[] = []
  const events: string[] = []
  const voice = createStageVoice({
    scene: () => 'tour',
    keys: { onChange: keys.add },
    onPttTap: taps.add,
    microphone: {
      async openHoldMic() {
        const recording = { stop: vi.fn(async () => new Blob(['a'])), cancel: vi.fn() }
        recordings.push(recording)
        // `mic` is spread last, so an explicit `recording: undefined` replaces the fake recording
        // in the answer.
        return { recording, notReady: false, ...mic }
      },
    },
    transcribe: async () => 'hello',
    notch() {},
    dispatch: (utterance) => utterances.push(utterance),
  })
  voice.onHold((event) => events.push(event))
  return {
    recordings,
    utterances,
    events,
    press: () => keys.emit(TALK),
    release: () => keys.emit(NO_KEYS),
    tap: () => taps.emit(),
  }
}

it('turns a hold into an utterance of the scene in which it began', async () => {
  const { press, release, tap, events, utterances } = openVoice()
  press()
  await vi.advanceTimersByTimeAsync(900)
  tap()
  // The tap has already ended the hold, so this key-up must not add a second 'end'.
  release()
  await vi.advanceTimersByTimeAsync(2000)
  expect(events).toEqual(['start', 'end'])
  // `voicedMs` is 0 because no test here calls `noteLevel`.
  expect(utterances).toEqual([{ scene: 'tour', text: 'hello', heldMs: 900, voicedMs: 0, mic: true }])
})

it('drops a hold that is no turn, and its recording', async () => {
  const { press, release, events, utterances, recordings } = openVoice()
  press()
  release()
  // Runs past the 600 ms wait for a turn, after which 'short' follows 'end'.
  await vi.advanceTimersByTimeAsync(2000)
  expect(events).toEqual(['start', 'end', 'short'])
  expect(utterances).toEqual([])
  expect(recordings[0]!.cancel).toHaveBeenCalledOnce()
})

it('ends the first recording when the keys are pressed again at once', async () => {
  const { press, release, tap, utterances, recordings } = openVoice()
  press()
  release()
  press()
  // Zero milliseconds is enough: the cancel waits only for the promise of the microphone, not for
  // the release timer.
  await vi.advanceTimersByTimeAsync(0)
  expect(recordings.map(({ cancel }) => vi.mocked(cancel).mock.calls.length)).toEqual([1, 0])
  tap()
  await vi.advanceTimersByTimeAsync(2000)
  expect(utterances).toHaveLength(1)
})

it('tells a microphone that was not ready from a missing one', async () => {
  const { press, tap, utterances } = openVoice({ recording: undefined, notReady: true })
  press()
  tap()
  await vi.advanceTimersByTimeAsync(0)
  expect(utterances[0]).toMatchObject({ text: '', mic: false, notReady: true })
})

it('offers an utterance to the newest listener first, and asks a question only if none claims it', () => {
  const asked: string[] = []
  const { dispatchUtterance: dispatch, onUtterance } = createUtterances(({ text }) => asked.push(text))
  const say = (text: string) => dispatch({ scene: null, text, heldMs: 1, voicedMs: 1, mic: true })
  const older = vi.fn(() => true)
  onUtterance(older)
  const release = onUtterance(() => true)
  say('one')
  // The newer listener claimed 'one', so the older was not even asked.
  expect(older).not.toHaveBeenCalled()
  release()
  say('two')
  expect(older).toHaveBeenCalledOnce()
  older.mockReturnValue(false)
  say('three')
  // Nobody claims the blank text either, but it is no question, so `asked` keeps just 'three'.
  say(' ')
  expect(asked).toEqual(['three'])
})
