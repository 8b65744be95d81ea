/*
 * Drives the chooser with invented device lists and system facts, without real media. Labels
 * double as device ids, so a case reads as a list of names, the facts that differ and the expected
 * choice. The cases cover the table of decisions, the second reading of the facts, the loss of the
 * override after bad holds, and the retry when the chosen device does not open.
 */
import { expect, it, vi } from 'vitest'
import type { AudioInputFacts } from '../../../../shared/ipc/audio.ts'
import { openMicrophone } from '../open-microphone.ts'
import { MicChooser } from './mic-chooser.ts'

const TRANSPORTS: AudioInputFacts['transports'] = {
  Mac: 'builtin',
  Pods: 'bluetooth',
  Yeti: 'usb',
  Dock: 'other',
  Loop: 'virtual',
}
const NO_FACTS = { transports: {} }

/** The first label is the system default. Each device's id is its label. */
function chooserFor(labels: string[], facts: Partial<AudioInputFacts> = {}, fresh = facts) {
  // The first entry imitates the browser's alias for the default: its prefix is stripped to find
  // the default's name, and it is not counted among the real devices.
  const enumerateDevices = async () =>
    [
      { deviceId: 'default', label: `Default - ${labels[0]}` },
      ...labels.map((label) => ({ deviceId: label, label })),
    ].map((device) => ({ ...device, kind: 'audioinput' }) as MediaDeviceInfo)
  return new MicChooser({
    media: { enumerateDevices },
    storage: { getItem: () => null },
    // `fresh` answers only a call that asks for fresh facts. Left out, both readings agree.
    audioInputFacts: async (options) => ({
      transports: TRANSPORTS,
      lidClosed: false,
      defaultOutputTransport: null,
      ...(options?.fresh ? fresh : facts),
    }),
  })
}

// In the third case the bracketed suffix and the letter case are ignored, so the default matches
// `Pods`, and the built-in `Mac` is taken although `Yeti` comes first. With the lid closed, `Yeti`
// wins from last place because USB ranks best.
it.each([
  [['Mac', 'Pods'], {}, '', 'system-default', false],
  [['Mac'], { defaultOutputTransport: 'bluetooth' }, '', 'system-default', true],
  [['pods (Bluetooth)', 'Yeti', 'Mac'], {}, 'Mac', 'builtin-over-bluetooth', true],
  [['Pods', 'Yeti'], {}, '', 'system-default', true],
  [['Pods', 'Mac'], { lidClosed: true }, '', 'headset-lid-closed', true],
  [['Mac', 'Pods', 'Dock', 'Yeti'], { lidClosed: true }, 'Yeti', 'lid-closed-other-input', false],
  [['Mac', 'Loop'], { lidClosed: true }, '', 'system-default', false],
  [['AirPods Pro', 'Internal Mic'], NO_FACTS, 'Internal Mic', 'builtin-over-bluetooth', true],
  [['Jabra Evolve', 'Internal Mic'], NO_FACTS, '', 'system-default', false],
] as const)('with %j and %j captures "%s" (%s)', async (labels, facts, deviceId, reason, bluetoothOutput) => {
  const choice = await chooserFor([...labels], facts).chooseMicDevice()
  expect(choice).toMatchObject({ deviceId, reason, bluetoothOutput })
})

it('reads the facts afresh for a device that they do not list', async () => {
  // The first facts lack `Pods`. The fresh ones list it as Bluetooth, which moves the choice to
  // `Mac`.
  const chooser = chooserFor(['Pods', 'Mac'], { transports: { Mac: 'builtin' } }, {})
  expect((await chooser.chooseMicDevice()).deviceId).toBe('Mac')
})

// A good hold between two faint ones resets the count, while a single silent hold is enough.
it.each([
  [['noteInputFaint', 'noteInputOk', 'noteInputFaint'], 'builtin-over-bluetooth'],
  [['noteInputFaint', 'noteInputFaint'], 'override-suspended'],
  [['noteInputSilent'], 'override-suspended'],
] as const)('after %j the reason is %s', async (verdicts, reason) => {
  const chooser = chooserFor(['Pods', 'Mac'])
  // Holds are judged against the last choice, so one has to be made first.
  await chooser.chooseMicDevice()
  for (const verdict of verdicts) chooser[verdict]()
  expect((await chooser.chooseMicDevice()).reason).toBe(reason)
})

// A missing device is chosen again, and since the answer is the same it is only preferred the
// second time. A refused permission is not retried. Either way there is one report.
it.each([
  ['NotFoundError', [{ exact: 'Mac' }, { ideal: 'Mac' }]],
  ['NotAllowedError', [{ exact: 'Mac' }]],
])('after a %s asks for the device as %j, and reports the failure', async (name, asked) => {
  const chooser = chooserFor(['Pods', 'Mac'])
  const getUserMedia = vi.fn().mockRejectedValue(new DOMException('', name))
  const reportMicFailure = vi.fn()
  const deps = { media: { getUserMedia }, chooseMicDevice: () => chooser.chooseMicDevice(), reportMicFailure }
  await expect(openMicrophone(deps)).rejects.toMatchObject({ name })
  expect(getUserMedia.mock.calls.map(([{ audio }]) => audio)).toMatchObject(
    asked.map((deviceId) => ({ deviceId, echoCancellation: false })),
  )
  expect(reportMicFailure.mock.calls).toEqual([[name]])
})
