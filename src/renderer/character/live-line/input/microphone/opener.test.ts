/*
 * Checks the order of `MicOpener`'s attempts, what each one asks for, and which failures get
 * reported. `setUp` builds fake dependencies whose `getUserMedia` refuses the first attempts by
 * error name and then resolves with a stream. The audio constraints of each attempt are collected
 * in `asked`, so the tests can compare both their number and their content.
 */
import { expect, test, vi } from 'vitest'
import type { MicChoice } from '../../../../shared/microphone/choice/rules.ts'
import { choiceOf, FakeTrack, streamOf } from '../input.testing.ts'
import { MicOpener } from './opener.ts'

/** `refusals` are the error names of the first attempts. The last of `choices` repeats. */
function setUp(refusals: string[], choices: MicChoice[], stream = streamOf(new FakeTrack())) {
  // Also serves as the attempt counter: its length before the push is the index of the current
  // refusal.
  const asked: Record<string, unknown>[] = []
  const deps = {
    pttMode: true,
    storage: { getItem: () => null },
    reportMicFailure: vi.fn(),
    reportMicKind: vi.fn(),
    chooseMicDevice: async () => (choices.length > 1 ? choices.shift()! : choices[0]!),
    media: {
      async getUserMedia(constraints?: MediaStreamConstraints) {
        const refusal = refusals[asked.length]
        // Recorded before the throw, so refused attempts count too. `Object()` turns missing audio
        // constraints into an empty object.
        asked.push({ ...Object(constraints?.audio) })
        if (refusal) throw new DOMException('refused', refusal)
        return stream
      },
    },
  }
  return { ...deps, asked, opener: new MicOpener(deps) }
}

test('refused constraints fall back to the minimal set without a capture failure', async () => {
  const { opener, asked, reportMicFailure, reportMicKind } = setUp(['OverconstrainedError'], [choiceOf()])
  await opener.openMic()
  // The enriched set names `voiceIsolation` and the minimal set does not, which tells the two
  // attempts apart.
  expect(asked.map((audio) => 'voiceIsolation' in audio)).toEqual([true, false])
  expect(reportMicFailure).not.toHaveBeenCalled()
  expect(reportMicKind).toHaveBeenCalledWith('external')
})

test.each([
  ['desk', { ideal: 'desk' }],
  ['laptop', { exact: 'laptop' }],
  ['', undefined],
])('when the chosen device is gone and the fresh choice is %j, asks for %j', async (deviceId, wanted) => {
  // The first choice serves the enriched and the minimal attempt, the second only the last one.
  const choices = [choiceOf({ deviceId: 'desk' }), choiceOf({ deviceId })]
  const { opener, asked } = setUp(['OverconstrainedError', 'NotFoundError'], choices)
  await opener.openMic()
  // If the fresh choice is 'desk' again, it is asked for as `ideal`, because `exact` has just
  // failed twice. Another device is asked for as `exact`, and an empty id sends no `deviceId`.
  expect(asked.map((audio) => audio.deviceId)).toEqual([{ exact: 'desk' }, { exact: 'desk' }, wanted])
  expect(opener.lastChoice?.deviceId).toBe(deviceId)
})

// Each list holds one refusal per expected attempt. A permission error or a missing default input
// stops after one, while `TypeError` and `OverconstrainedError` lead on to the minimal set.
test.each([
  [['NotAllowedError'], 'permission'],
  [['NotFoundError'], 'not-found'],
  [['TypeError', 'NotReadableError'], 'in-use'],
  [['OverconstrainedError', 'OverconstrainedError'], 'constraint'],
])('the default input refused with %j fails as %s and reports the last error', async (refusals, kind) => {
  const { opener, asked, reportMicFailure } = setUp(refusals, [choiceOf()])
  await expect(opener.openMic()).rejects.toMatchObject({ kind })
  expect(asked).toHaveLength(refusals.length)
  // One report in total: the refusal of the enriched constraints that led to a retry must not
  // appear here.
  expect(reportMicFailure.mock.calls).toEqual([[refusals.at(-1)]])
})

test('a stream without audio fails without another attempt', async () => {
  const { opener, asked, reportMicFailure } = setUp([], [choiceOf()], streamOf())
  await expect(opener.openMic()).rejects.toMatchObject({ kind: 'unknown' })
  expect(asked).toHaveLength(1)
  expect(reportMicFailure).toHaveBeenCalledWith('NoAudioTrack')
})

test('Bluetooth output turns off the processing that would degrade it', async () => {
  const { opener, asked } = setUp([], [choiceOf({ bluetoothOutput: true })])
  await opener.openMic()
  // Matching against a one-item array also proves that there was a single attempt.
  expect(asked).toMatchObject([{ echoCancellation: false, voiceIsolation: false }])
})
