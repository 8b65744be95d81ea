/*
 * Checks how a hold of the talk key becomes one turn on the wire, and when the voice may reply to
 * it. Each test connects an input with fake tracks and a fake line, begins and ends captures while
 * time passes, and reads the events sent. Audio recorded before the device opened goes first, then
 * the live track takes over. After a commit the reply waits for the transcript and for the owner's
 * decision, with a time limit in case no transcript comes.
 */
import { expect, test } from 'vitest'
import { connectedInput } from '../input.testing.ts'

type Setup = Awaited<ReturnType<typeof connectedInput>>

/**
 * Shortens the sent events to a readable list: audio appears as its own content, and
 * "input_audio_buffer.commit" becomes "commit".
 */
const wire = ({ sent }: Setup) =>
  sent.map((event) => ('audio' in event ? event.audio : event.type.replace('input_audio_buffer.', '')))

/**
 * The interruption also empties the line in progress, as a real cut would. Code that wants to say
 * the line again has to remember its text before it interrupts.
 */
function speak({ line }: Setup, text: string): void {
  Object.assign(line.output, { audible: true, lineInProgress: text })
  line.interrupt.mockImplementation(() => Object.assign(line.output, { audible: false, lineInProgress: '' }))
}

test('a press silences the voice, and the turn holds the earlier audio before the live track', async () => {
  const setup = await connectedInput({ lazy: true })
  const { input, line, tracks, callbacks, pass } = setup
  const recorded = ['c']
  // Hands out "c" once. After the live track is on it offers "too late", which must not reach the
  // wire, because the track already carries that sound.
  const lateHead = () => ({
    chunks: input.deviceOpen && tracks[0]!.enabled ? ['too late'] : recorded.splice(0),
    ms: 32,
  })
  expect(input.beginPttCapture(undefined, { chunks: ['a', 'b'], ms: 64 }, lateHead)).toBe(true)
  expect(line.interrupt).toHaveBeenCalledOnce()
  expect(line.output.setMuted).toHaveBeenLastCalledWith(true)
  // A second press during the hold is accepted but changes nothing: "again" must not show up among
  // the sent audio.
  expect(input.beginPttCapture(undefined, { chunks: ['again'], ms: 32 })).toBe(true)

  await pass(1000)
  input.endPttCapture()
  // The repeated release must cause neither a second commit nor a second report to the owner.
  input.endPttCapture()
  expect(wire(setup)).toEqual(['clear', 'a', 'b', 'c', 'commit'])
  expect(line.output.setMuted).toHaveBeenLastCalledWith(false)
  expect(callbacks.onCaptureEnd.mock.calls).toEqual([[{ committed: true, reason: 'release' }]])
})

// The recording runs 500 ms behind. Switching to the live track at once would lose the sound in
// between, so the device waits until the recording has caught up or has brought nothing for long
// enough.
test.each([
  ['catches up', ['b'], 100],
  ['has stopped', [], 5000],
])('a re-opened device takes over when the lagging recording %s', async (_, queued, waitMs) => {
  const setup = await connectedInput({ lazy: true })
  const recorded = { chunks: ['a'], endAt: Date.now() - 500 }
  setup.input.beginPttCapture(undefined, null, () => ({
    ...recorded,
    chunks: recorded.chunks.splice(0),
    ms: 32,
  }))
  await setup.pass(100)
  expect(setup.sender.replaceTrack).not.toHaveBeenCalled()

  // The first case brings "b" with an end time of now, which closes the gap, and 100 ms suffice.
  // The second brings nothing more, so the takeover has to come from the wait itself.
  if (queued.length > 0) Object.assign(recorded, { chunks: [...queued], endAt: Date.now() })
  await setup.pass(waitMs)
  expect(wire(setup)).toEqual(['clear', 'a', ...queued])
  expect(setup.tracks).toMatchObject([{ enabled: true }])
})

// The device is still closed at the release, yet the 200 ms recorded by the page are enough to
// commit the turn.
test('a hold released before the device opened is sent with what the page recorded', async () => {
  const setup = await connectedInput({ lazy: true })
  setup.delayNextOpen()
  setup.input.beginPttCapture(undefined, null, () => ({ chunks: ['a'], ms: 200 }))
  await setup.pass(200)
  setup.input.endPttCapture()
  expect(wire(setup)).toEqual(['clear', 'a', 'commit'])
})

// Refusing must have no side effects: the voice keeps talking and the track stays off, because
// this line will not receive the words.
test.each<[string, (setup: Setup) => unknown]>([
  ['is closed', ({ line }) => Object.assign(line.life, { closed: true })],
  ['has lost its connection', ({ line }) => Object.assign(line.life, { inDropGrace: true })],
  ['is still connecting', ({ dataChannel }) => Object.assign(dataChannel, { readyState: 'connecting' })],
])('a line that %s refuses a press untouched', async (_, prepare) => {
  const setup = await connectedInput()
  prepare(setup)
  expect(setup.input.beginPttCapture()).toBe(false)
  expect(setup.line.interrupt).not.toHaveBeenCalled()
  expect(setup.tracks[0]!.enabled).toBe(false)
})

test('a cancelled hold clears its audio and awaits no transcript', async () => {
  const setup = await connectedInput()
  setup.input.beginPttCapture()
  await setup.pass(1000)
  setup.input.cancelPttCapture('notch-stop')
  // Long enough for the fallback reply to a missing transcript to show up, if the cancelled hold
  // had wrongly started that wait.
  await setup.pass(60_000)
  expect(wire(setup)).toEqual(['clear', 'clear'])
  expect(setup.callbacks.onCaptureEnd).toHaveBeenCalledWith({ committed: false, reason: 'notch-stop' })
  expect(setup.line.output.requestResponse).not.toHaveBeenCalled()
})

// Both holds end with the reason "too-short", so the message is what tells the user whether the
// key or the microphone was the cause.
test.each([
  [50, 'That was too quick. Hold the key down while you talk.'],
  [2000, 'The mic opened too late for that one. Hold it again.'],
])('a hold of %i ms without audio is dropped with its reason', async (ms, issue) => {
  const setup = await connectedInput({ lazy: true })
  setup.delayNextOpen()
  await setup.hold(ms)
  expect(wire(setup)).toEqual(['clear', 'clear'])
  expect(setup.callbacks.onMicIssue).toHaveBeenCalledWith(issue)
  expect(setup.callbacks.onCaptureEnd).toHaveBeenCalledWith({ committed: false, reason: 'too-short' })
})

test('a hold that only drew sends nothing and brings the cut line back; the next hold hears again', async () => {
  const setup = await connectedInput()
  const { input, line, tracks, pass } = setup
  speak(setup, 'It is sunny.')
  input.beginPttCapture()
  input.setPttDrawing(true)
  await pass(2000)
  // Drawing switches the track off, so two seconds of hold still contain no speech to send.
  expect(tracks[0]!.enabled).toBe(false)
  input.endPttCapture()
  expect(wire(setup)).not.toContain('commit')
  expect(line.output.speakAgain.mock.calls).toEqual([['It is sunny.']])

  input.beginPttCapture()
  // The drawing state must not carry over from the hold before, or this one would be deaf from its
  // start.
  expect(tracks[0]!.enabled).toBe(true)
  input.setPttDrawing(true)
  await pass(2000)
  // Speech after the drawing counts: one second with the track on again is enough for a commit.
  input.setPttDrawing(false)
  await pass(1000)
  input.endPttCapture()
  expect(wire(setup).at(-1)).toBe('commit')
})

test('a hold with only fillers gets no reply, and the cut line is said again once', async () => {
  const setup = await connectedInput()
  // The same line is cut twice, but it may be repeated only once, or each murmur would make the
  // voice start over.
  for (const _ of ['first', 'second']) {
    speak(setup, 'It is sunny.')
    await setup.hold()
    expect(await setup.transcribe('Uh, hmm.')).toBe(true)
  }
  await setup.pass(60_000)
  expect(setup.line.output.speakAgain.mock.calls).toEqual([['It is sunny.']])
  expect(setup.line.output.requestResponse).not.toHaveBeenCalled()
  expect(setup.callbacks.onCaptureEnd).toHaveBeenLastCalledWith({ committed: false, reason: 'no-ask' })
})

// If the owner takes the ask, the voice stays silent and forgets the words. Otherwise it replies
// once and keeps them as what it is thinking about.
test.each([
  [true, 0],
  [false, 1],
])('when the owner takes the ask is %s, the voice replies %i times', async (taken, replies) => {
  const { line, callbacks, hold, transcribe, pass } = await connectedInput()
  callbacks.interceptUserAsk.mockResolvedValue(taken)
  await hold()
  await transcribe('open Notes')
  await pass(60_000)
  expect(callbacks.interceptUserAsk.mock.calls).toEqual([['open Notes']])
  expect(line.output.requestResponse).toHaveBeenCalledTimes(replies)
  expect(line.turns.thinkingAbout).toBe(taken ? '' : 'open Notes')
})

test('the voice does not answer a turn that a press replaced while the owner was deciding', async () => {
  const { input, line, callbacks, hold, transcribe, pass } = await connectedInput()
  const decision = Promise.withResolvers<boolean>()
  callbacks.interceptUserAsk.mockReturnValue(decision.promise)
  await hold()
  await transcribe('how are you')
  input.beginPttCapture()
  // The newer hold is closed again before the decision arrives, so an open capture cannot be what
  // prevents the reply. The old turn itself has to count as replaced.
  input.cancelPttCapture('test')
  decision.resolve(false)
  await pass()
  expect(line.output.requestResponse).not.toHaveBeenCalled()
})

test('another turn’s transcript leaves the gate shut, and without its own the voice answers anyway', async () => {
  const { input, line, hold, pass } = await connectedInput()
  line.turns.commit('earlier')
  await hold()
  // The held turn has no committed id yet, so a transcript of "earlier" must not be mistaken for
  // its own. After "current" is committed the ids differ, and it is refused again.
  expect(input.settleTranscriptGate('hello', 'earlier')).toBe(false)
  line.turns.commit('current')
  expect(input.settleTranscriptGate('hello', 'earlier')).toBe(false)
  await pass(2000)
  expect(line.output.requestResponse).not.toHaveBeenCalled()
  // Without a transcript of its own the turn is not lost: the time limit passes and the voice
  // replies once, with the reason of the release.
  await pass(60_000)
  expect(line.output.requestResponse.mock.calls).toEqual([['release']])
})

// Words left unanswered are joined to the next ones: "remind me to" and "call mom" become one ask.
// If they already started a task, joining would ask for it twice, so the new words stand alone.
test.each([
  [false, 'remind me to call mom'],
  [true, 'call mom'],
])('an unanswered turn that started a task (%s) and the next words give %j', async (actionTaken, ask) => {
  const { input, line, callbacks, hold, transcribe } = await connectedInput()
  line.slot.actionTaken = actionTaken
  input.holdUnspoken('remind me to')
  await hold()
  await transcribe('call mom')
  expect(callbacks.interceptUserAsk).toHaveBeenCalledWith(ask)
  expect(line.turns.last?.text).toBe(ask)
})

test('a turn whose transcript never comes is answered only after a newer hold was cancelled', async () => {
  const { input, line, hold, pass } = await connectedInput()
  await hold()
  input.beginPttCapture()
  // The time limit passes while the newer hold is open, and a reply now would talk over the user.
  // It has to be put off, not dropped, so that it still comes after the cancel.
  await pass(20_000)
  expect(line.output.requestResponse).not.toHaveBeenCalled()
  input.cancelPttCapture('test')
  await pass(20_000)
  expect(line.output.requestResponse).toHaveBeenCalledOnce()
})
