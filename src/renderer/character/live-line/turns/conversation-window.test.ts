/*
 * Drives a ConversationWindow on a fake line with fake timers, so that spans of many seconds run
 * at once and Date.now() moves with them. The tests read the outcome from the events sent to the
 * service, the owner's callbacks and the calls on the input. They cover opening, re-arming,
 * refusal, waiting for speech to end, the single extension and the transcript gate.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fakeLine } from '../line.testing.ts'
import {
  CONVO_WINDOW_MS,
  CONVO_WINDOW_QUEUE_MAX_MS,
  CONVO_WINDOW_SPEECH_GRACE_MS,
  ConversationWindow,
} from './conversation-window.ts'
import { conversationWindowSessionUpdate } from './turn-detection.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function setUp() {
  const world = fakeLine()
  const detections = () =>
    world.sent.flatMap((event) =>
      event.type === 'session.update' ? [event.session.audio.input.turn_detection] : [],
    )
  return { ...world, window: world.use('window', new ConversationWindow(world.line)), detections }
}

it('switches turn detection on once, moves only its end when asked again, and switches it off at the end', () => {
  const { window, line, detections, callbacks } = setUp()
  const start = Date.now()
  // With Bluetooth output the first session update already carries interrupt_response false, so
  // the microphone callback has nothing to correct.
  line.input.bluetoothOutput = true
  window.open(200)
  vi.advanceTimersByTime(900)
  window.open(200)
  vi.advanceTimersByTime(1000)

  // Each request for 200 ms is raised to the minimum of 1000. The first ends at start + 1000, and
  // the second, made at 900, moves the end to start + 1900.
  expect(callbacks.onConversationWindow.mock.calls.flat()).toEqual([start + 1000, start + 1900, null])
  expect(detections()).toMatchObject([
    { type: 'semantic_vad', create_response: false, interrupt_response: false },
    null,
  ])
  expect(line.input.windowOpened).toHaveBeenCalledOnce()
  expect(line.input.windowClosed).toHaveBeenCalledExactlyOnceWith({ keepDevice: false })
})

it('can also end a turn by its silence alone', () => {
  const { session } = conversationWindowSessionUpdate(true, { mode: 'server', silenceDurationMs: 800 })
  expect(session.audio.input.turn_detection).toMatchObject({
    type: 'server_vad',
    silence_duration_ms: 800,
    create_response: false,
  })
})

it.each([
  ['closing', { closedByUser: true }],
  ['asks', { taskActive: true }],
  ['input', { capturing: true }],
  ['input', { muted: true }],
  ['life', { closed: true }],
] as const)('is refused, not queued, with %s %j', (part, state) => {
  const { window, line, sent } = setUp()
  Object.assign(line[part], state)
  // Speech alone would queue the request. Setting it here proves that the other refusals are
  // checked first, and the timer count of 0 proves that no poll was started.
  line.output.speaking = true
  expect(window.open()).toBe(false)
  window.close('nothing is open')
  expect([sent, vi.getTimerCount()]).toEqual([[], 0])
})

it.each([
  { speaksMs: 3000, closed: false, opens: true },
  { speaksMs: 3000, closed: true, opens: false },
  { speaksMs: CONVO_WINDOW_QUEUE_MAX_MS + 1000, closed: false, opens: false },
])(
  'waits for speech of $speaksMs ms; closed meanwhile: $closed; opens: $opens',
  ({ speaksMs, closed, opens }) => {
    const { window, line } = setUp()
    line.output.speaking = true
    expect(window.open()).toBe(true)
    // In the last row the speech lasts 31,000 ms, so the poll at 30,100 finds the 30,000 ms
    // deadline passed and drops the request.
    vi.advanceTimersByTime(speaksMs)
    expect(window.isOpen).toBe(false)
    if (closed) window.close('task started')
    line.output.speaking = false
    vi.advanceTimersByTime(500)
    expect(window.isOpen).toBe(opens)
  },
)

it('gives a user who is still speaking one extension', () => {
  const { window, receive } = setUp()
  window.open()
  receive({ type: 'input_audio_buffer.speech_started', item_id: 'a' })
  // The span of 8000 ms plus the grace of 10,000 puts the end at 18,000, so the window is still
  // open at 17,999.
  vi.advanceTimersByTime(CONVO_WINDOW_MS + CONVO_WINDOW_SPEECH_GRACE_MS - 1)
  expect(window.isOpen).toBe(true)
  vi.advanceTimersByTime(1)
  expect(window.isOpen).toBe(false)
})

it('arms the transcript gate for a detected turn, but not for a hold that took the window over', () => {
  const { window, receive, line } = setUp()
  window.open()
  receive(
    { type: 'input_audio_buffer.speech_started', item_id: 'a' },
    { type: 'input_audio_buffer.speech_stopped', item_id: 'a' },
    { type: 'input_audio_buffer.committed', item_id: 'a' },
    { type: 'input_audio_buffer.speech_started', item_id: 'b' },
  )
  // Item "b" is cut off in mid-speech, so its id is forgotten and its later commit arms nothing.
  window.close('press', { keepDevice: true })
  receive({ type: 'input_audio_buffer.committed', item_id: 'b' })
  expect(line.input.armTranscriptGate).toHaveBeenCalledExactlyOnceWith('conversation-window', true)
})
