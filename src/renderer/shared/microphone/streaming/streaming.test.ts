/*
 * Runs `startStreamingMic` through the real speech client, replacing only the socket, the tap and
 * the batch transcriber. `startCapture` wires these fakes together and hands back the controls
 * with which a test feeds audio, opens the socket and plays the service's messages. The tests
 * cover both ways in which a capture can end: with the streamed text, or with a batch transcript
 * of everything recorded.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { soon } from '../../../../../tests/soon.testing.ts'
import { fakeTap } from '../fake-tap.testing.ts'
import { type StreamingMicDeps, startStreamingMic } from './streaming-mic.ts'

afterEach(() => void vi.unstubAllGlobals())

/** Starts a capture on the real client, with a socket that the test plays and opens. */
async function startCapture({ token = 'token' } = {}) {
  const sent: { audio_base_64: string; commit: boolean }[] = []
  const socket = Object.assign(new EventTarget(), {
    readyState: 0,
    send: (data: string) => sent.push(JSON.parse(data)),
    close: vi.fn(),
  })
  const createSocket = vi.fn(function createSocket() {
    return socket
  })
  // The stub replaces the whole constructor, static constants included, so `OPEN` is put back for
  // code that compares `readyState` with it.
  vi.stubGlobal('WebSocket', Object.assign(createSocket, { OPEN: 1 }))
  const device = fakeTap()
  const texts: string[] = []
  const transcribe = vi.fn<StreamingMicDeps['transcribe']>(async () => 'the whole recording')
  const deps = {
    baseUri: 'ws://speech.example',
    fetchSttToken: async () => token,
    keyterms: () => [],
    correctTranscript: (text: string) => text.replace('yarn', 'Jarn'),
    openTap: device.openTap,
    transcribe,
  } as Partial<StreamingMicDeps> as StreamingMicDeps
  const capture = await startStreamingMic(deps, { onText: (text) => texts.push(text), onLevel() {} })
  const receive = (message_type: string, text = '') =>
    socket.dispatchEvent(new MessageEvent('message', { data: JSON.stringify({ message_type, text }) }))
  async function connect() {
    await soon(() => createSocket.mock.calls.length).toBe(1)
    socket.readyState = 1
    socket.dispatchEvent(new Event('open'))
    await soon(() => sent).not.toEqual([])
  }
  return { capture, device, socket, sent, texts, transcribe, receive, connect }
}

it('joins the corrected segments, and ends with the text that the last commit brings', async () => {
  const { capture, device, socket, sent, texts, receive, connect } = await startCapture()
  device.hear(0.1, 100)
  await connect()
  device.hear(0.1, 100)
  receive('partial_transcript', 'hey')
  receive('committed_transcript', 'hey yarn')
  receive('partial_transcript', 'open')
  // Not awaited yet: the part of `stop` that runs at once aborts the mic and sends the commit. A
  // committed text settles the capture only after that abort, so the service's answer has to come
  // after this line.
  const final = capture.stop()
  // The chunk buffered before the connection, the live chunk, and then the empty commit from
  // `stop`.
  expect(sent.map(({ commit }) => commit)).toEqual([false, false, true])
  receive('committed_transcript', 'open Notes')
  expect(await final).toBe('hey Jarn open Notes')
  expect(texts).toEqual(['hey', 'hey Jarn', 'hey Jarn open', 'hey Jarn open Notes'])
  expect(device.isOpen()).toBe(false)
  expect(socket.close).toHaveBeenCalled()
})

it.each(['an authentication error', 'a dropped socket'])(
  'transcribes all of the audio after %s',
  async (failure) => {
    const { capture, device, socket, transcribe, receive, connect } = await startCapture()
    device.hear(0.1, 100)
    await connect()
    receive('partial_transcript', 'the')
    // No close event is sent here, so the loss shows only when the next chunk is sent and the
    // client throws.
    if (failure === 'a dropped socket') socket.readyState = 3
    else receive('auth_error')
    device.hear(0.1, 100)
    expect(await capture.stop()).toBe('the whole recording')
    // One millisecond at 24 kHz is 24 samples of two bytes, or 48 bytes. The 200 ms therefore
    // include the audio heard before and after the failure.
    expect(transcribe.mock.lastCall?.[0]?.size).toBe(44 + 200 * 48)
  },
)

it.each([
  ['there is no token', ''],
  ['the connection is not open yet', 'token'],
])('transcribes the recording when %s', async (_reason, token) => {
  // `connect` is not called, so in both cases `stop` finds no stream and goes to the batch without
  // waiting for a final text.
  const { capture, device, sent, transcribe } = await startCapture({ token })
  device.hear(0.1, 100)
  expect(await capture.stop()).toBe('the whole recording')
  expect(transcribe.mock.lastCall?.[0]?.size).toBe(44 + 100 * 48)
  expect(device.isOpen()).toBe(false)
  expect(sent).toEqual([])
})
