/*
 * Runs whole lines against a scripted service and checks them from outside: the events sent to the
 * service, the owner's callbacks and the state of the microphone tracks. A test builds one page,
 * opens lines on it, and then plays both the user, through the session's methods, and the service,
 * through `receive`. Reply generation and playback are reported separately, and many cases lie in
 * the gap between the two. The clock moves only when a test passes time, so fake timers must be in
 * force.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { textItemEvent } from '../../../shared/voice/realtime/client-events.ts'
import { RecentConversation } from '../../shared/conversation/recent-conversation.ts'
import { PendingExplanationOffer } from '../offers/pending-offer.ts'
import { fakeVoiceService } from './connection/peer.testing.ts'
import { choiceOf, fakeInputServices } from './input/input.testing.ts'
import { memoryStorage } from './line.testing.ts'
import { GreetingCadence } from './output/greeting-cadence.ts'
import { VoiceOutputPreparation } from './output/preparation.ts'
import { RealtimeLines } from './realtime-lines.ts'
import type { RealtimeOptions, RealtimeSession, RealtimeToolCall } from './session.ts'
import { RecordStore } from './state/record-store.ts'

/**
 * With 0 it still runs the timers that are due and lets settled promises call back, which is how
 * the tests wait for asynchronous handlers.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

/** A page whose lines have all their real parts, on fake devices and a scripted service. */
function openPage(choice = choiceOf()) {
  const { tracks, services: devices } = fakeInputServices(choice)
  const handOffHeldLine = vi.fn(() => true)
  // Reassigned by `openLine`, so that a second line on the same page gets a service of its own.
  let service = fakeVoiceService()
  const lines = new RealtimeLines({
    ...devices,
    ...service.services,
    // Reads `service` at the moment of the call. The spread above stays tied to the first service,
    // so without this override a later line would connect to the wrong peer.
    createPeerConnection: () => service.services.createPeerConnection(),
    jarn: {
      ...devices.jarn,
      realtimeToken: async () => ({ value: 'secret', expiresAt: 0, model: 'voice' }),
      busyQuiet: async () => ({ quiet: false, reasons: [] }),
      onAudioServiceGone: () => () => {},
    },
    records: new RecordStore(memoryStorage()),
    recent: new RecentConversation(),
    offers: new PendingExplanationOffer(),
    greetingCadence: new GreetingCadence(),
    outputPreparation: new VoiceOutputPreparation(),
    lastAskStartedAt: () => 0,
    taskNarrationEnabled: () => false,
    isMuted: () => false,
    onMuteChange: () => () => {},
    handOffHeldLine,
    refuseSecret: () => false,
    questionOpen: () => false,
    concernsTasks: () => false,
  })
  // Runs after a failed test as well, so that no open line reaches into the next one.
  onTestFinished(() => lines.dispose())

  async function openLine(options: Partial<RealtimeOptions> = {}) {
    // Must come before the line starts, because the page takes its peer from this variable. The
    // constants below keep an older line's helpers bound to its own service.
    service = fakeVoiceService()
    const { sent, receive, peer } = service
    const owner = {
      onStatus: vi.fn(),
      onSpokenLineLost: vi.fn(),
      interceptUserAsk: vi.fn(async (_ask: string) => false),
      onToolCall: vi.fn(async ({ args }: RealtimeToolCall) => `started: ${args.ask}`),
    }
    // The options come last, so a test can override both defaults. The greeting is off because the
    // tests count the requests.
    const session = lines.startRealtimeConversation({ pttMode: true, greet: false, ...options }, owner)
    await session.opened

    // Commits a spoken item and completes its transcript in one go. Tests in which the transcript
    // is late, partial or absent send the events themselves.
    async function transcribe(item_id: string, transcript: string) {
      receive(
        { type: 'input_audio_buffer.committed', item_id },
        { type: 'conversation.item.input_audio_transcription.completed', item_id, transcript },
      )
      await pass()
    }
    // Ends the generation only. The sound goes on until an `output_audio_buffer.stopped` or
    // `cleared` event.
    const finish = (id: string) => receive({ type: 'response.done', response: { id, status: 'completed' } })

    return {
      session,
      owner,
      peer,
      sent,
      receive,
      transcribe,
      finish,
      requests: () => sent.filter((event) => event.type === 'response.create'),
      // The item id comes from the text, so two holds in one test need different texts to count as
      // two items.
      async holdAndSay(text: string) {
        session.beginPttCapture()
        await pass(1000)
        session.endPttCapture()
        await transcribe(`item of ${text}`, text)
      },
      /** The response is generated, and its audio plays until the test stops it. */
      voiceSays(id: string, delta: string) {
        // The item id follows from the response id: for `r1` it is `item of r1`, the name that a
        // truncation has to use.
        receive(
          { type: 'response.created', response: { id } },
          { type: 'output_audio_buffer.started', response_id: id },
          {
            type: 'response.output_audio_transcript.delta',
            response_id: id,
            item_id: `item of ${id}`,
            delta,
          },
        )
        finish(id)
      },
    }
  }
  return { lines, tracks, openLine, handOffHeldLine }
}

it('answers a hold, and hears the next turn in a conversation window that waited for the answer', async () => {
  const { openLine, tracks } = openPage()
  const line = await openLine()
  await line.holdAndSay('How are you today?')
  expect(line.requests()).toEqual([{ type: 'response.create' }])

  line.voiceSays('r1', 'Very well.')
  line.session.openConversationWindow()
  await pass(500)
  // The response is done but its sound still plays, so the window that was asked for must not have
  // opened a microphone yet.
  expect(tracks.some((track) => track.enabled && track.readyState === 'live')).toBe(false)
  line.receive({ type: 'output_audio_buffer.stopped', response_id: 'r1' })
  await pass(1000)
  expect(tracks.at(-1)).toMatchObject({ enabled: true, readyState: 'live' })

  line.receive({ type: 'input_audio_buffer.speech_started', item_id: 'reply' })
  await line.transcribe('reply', 'Tell me a joke.')
  expect(line.owner.interceptUserAsk).toHaveBeenLastCalledWith('Tell me a joke.')
  // One request for the hold and one for the reply that was heard in the window. The owner's
  // callback resolves to false, which leaves both turns to the voice.
  expect(line.requests()).toHaveLength(2)
})

it('keeps the echo of a Bluetooth output from interrupting the voice in a line’s first window', async () => {
  const line = await openPage(choiceOf({ bluetoothOutput: true })).openLine({ lazyMic: true })
  line.session.openConversationWindow()
  await pass()
  // The last `session.update` is the one in force. With `interrupt_response` false, the service
  // does not cut the voice by itself when it detects speech.
  const { session } = line.sent.findLast((event) => event.type === 'session.update')!
  expect(session.audio.input.turn_detection).toMatchObject({ interrupt_response: false })
})

it.each<[string, (session: RealtimeSession) => unknown]>([
  ['a hold', (session) => session.beginPttCapture()],
  ['a conversation window', (session) => session.openConversationWindow()],
])('closes the microphone of %s when the line is to end after its speech', async (_, listen) => {
  // Without a pause, the speech and the stop arrive while the microphone may still be opening.
  // After 500 ms they meet one that has had time to open. Both orders must end the same way.
  for (const openingMs of [undefined, 500]) {
    const { openLine, tracks } = openPage()
    const { session } = await openLine({ lazyMic: true })
    listen(session)
    if (openingMs) await pass(openingMs)
    session.speak('Your timer is done.')
    // Not awaited, because the line still has something to say and is examined before it closes.
    void session.stopWhenQuiet('test')
    await pass(500)
    expect([session.closed, session.capturing]).toEqual([false, false])
    // The array match also fixes the length: one track was opened, it has ended, and no second one
    // took its place.
    expect(tracks).toMatchObject([{ readyState: 'ended' }])
  }
})

it('requests one reply when a typed ask follows a hold whose transcript has not arrived', async () => {
  const { session, receive, voiceSays, requests } = await openPage().openLine()
  session.beginPttCapture()
  await pass(1000)
  session.endPttCapture()
  // The commit arrives without a transcript, so the spoken turn is still unresolved when the typed
  // ask comes in.
  receive({ type: 'input_audio_buffer.committed', item_id: 'spoken' })
  session.askText('How are you today?')
  voiceSays('r1', 'Very well.')
  receive({ type: 'output_audio_buffer.stopped', response_id: 'r1' })
  // A long wait, so that a delayed second request for the spoken turn would show up in the count.
  await pass(10_000)
  expect(requests()).toHaveLength(1)
})

it('does not take the partial of a silenced hands-free turn for a barge-in on the next line', async () => {
  const { session, receive, voiceSays, sent } = await openPage().openLine({ pttMode: false })
  receive(
    { type: 'input_audio_buffer.committed', item_id: 'spoken' },
    { type: 'conversation.item.input_audio_transcription.delta', item_id: 'spoken', delta: 'Open the' },
  )
  // Silences the turn whose partial "Open the" has already arrived. That leftover text must not
  // count as speech over the line that starts next.
  session.interrupt({ hard: true })
  session.speak('Your timer is done.')
  voiceSays('r1', 'Your timer is done.')
  await pass(100)
  // A barge-in would cut `r1` and truncate its item, so the absence of that event is the proof.
  expect(sent.map(({ type }) => type)).not.toContain('conversation.item.truncate')
})

it('does not take the late transcript of the turn that the voice answers for a barge-in', async () => {
  const { receive, voiceSays, sent } = await openPage().openLine({ pttMode: false })
  receive(
    { type: 'input_audio_buffer.speech_started', item_id: 'spoken' },
    { type: 'input_audio_buffer.speech_stopped', item_id: 'spoken' },
    { type: 'input_audio_buffer.committed', item_id: 'spoken' },
  )
  voiceSays('r1', 'Once upon a time')
  // The text arrives while the voice is already speaking, but its item is the turn that `r1`
  // answers. Only the item id tells it from new speech, for which the playback would be cleared.
  receive({
    type: 'conversation.item.input_audio_transcription.delta',
    item_id: 'spoken',
    delta: 'Tell me a',
  })
  await pass(100)
  expect(sent.map(({ type }) => type)).not.toContain('output_audio_buffer.clear')
})

it('truncates a line that a press cuts, and says it again when the hold had no words', async () => {
  const line = await openPage().openLine()
  line.session.speak('The meeting is at three.')
  line.voiceSays('r1', 'The meeting is at three.')
  // The press comes 840 ms into the sound, and the truncation below names 800 ms. The second that
  // the hold lasts does not count, since the position is that of the press.
  await pass(840)
  await line.holdAndSay('Um.')

  expect(line.sent).toContainEqual(
    expect.objectContaining({ type: 'conversation.item.truncate', item_id: 'item of r1', audio_end_ms: 800 }),
  )
  // The repeated line uses the same request as the first time, and "Um." gets no request of its
  // own.
  const [first, ...later] = line.requests()
  expect(later).toEqual([first])
})

it('hands a line over that a press cancelled before its first sound', async () => {
  const { openLine, handOffHeldLine } = openPage()
  const line = await openLine()
  // No response event follows, so the press finds a line that was requested but has made no sound.
  line.session.speak('Your timer is done.')
  await line.holdAndSay('How are you today?')
  expect(handOffHeldLine).toHaveBeenCalledExactlyOnceWith('Your timer is done.', 'interrupted')
})

it('hands a line over whose sound was to follow the line that a press cut', async () => {
  const { openLine, handOffHeldLine } = openPage()
  const line = await openLine()
  line.session.speak('The meeting is at three.')
  line.voiceSays('r1', 'The meeting is at three.')
  line.session.speak('Your timer is done.')
  // `r2` is generated in full while `r1` still plays. It has a transcript but no
  // `output_audio_buffer.started`, so the user has heard nothing of it. `r1` was heard in part and
  // is not handed over.
  line.receive(
    { type: 'response.created', response: { id: 'r2' } },
    {
      type: 'response.output_audio_transcript.delta',
      response_id: 'r2',
      item_id: 'later',
      delta: 'Your timer is done.',
    },
  )
  line.finish('r2')
  await line.holdAndSay('How are you today?')
  expect(handOffHeldLine).toHaveBeenCalledExactlyOnceWith('Your timer is done.', 'interrupted')
})

it('hands a line over once when the user talks over the voice and then presses', async () => {
  const { openLine, handOffHeldLine } = openPage()
  const line = await openLine()
  line.session.speak('The meeting is at three.')
  line.voiceSays('r1', 'The meeting is at three.')
  line.session.speak('Your timer is done.')
  line.receive(
    { type: 'response.created', response: { id: 'r2' } },
    {
      type: 'response.output_audio_transcript.delta',
      response_id: 'r2',
      item_id: 'later',
      delta: 'Your timer is done.',
    },
  )
  line.finish('r2')
  // The service reports that it cleared the playback of `r1`. This and the press after it both cut
  // the waiting line off, yet it may be handed over only once.
  line.receive({ type: 'output_audio_buffer.cleared', response_id: 'r1' })
  await line.holdAndSay('How are you today?')
  expect(handOffHeldLine).toHaveBeenCalledExactlyOnceWith('Your timer is done.', 'interrupted')
})

it('answers a question after all when the press that cut its reply off had no words', async () => {
  const line = await openPage().openLine()
  await line.holdAndSay('How are you today?')
  await line.holdAndSay('Um.')
  await pass(1000)
  // The first request is for the question, and the second replaces the reply that the press cut
  // off. A wordless hold earns none itself.
  expect(line.requests()).toEqual([{ type: 'response.create' }, { type: 'response.create' }])
})

it('starts one task with the user’s words, however often the model calls for it', async () => {
  const line = await openPage().openLine()
  await line.holdAndSay('Open Notes')
  line.receive({ type: 'response.created', response: { id: 'r1' } })
  // Two calls with different ids but the same arguments, as when a model repeats itself within one
  // response.
  for (const call_id of ['c1', 'c2'])
    line.receive({
      type: 'response.function_call_arguments.done',
      response_id: 'r1',
      call_id,
      name: 'start_task',
      arguments: '{"ask":"Launch the Notes application and create a note"}',
    })
  line.finish('r1')
  await pass()

  // The task receives what the user said, "Open Notes", and not the model's longer wording.
  expect(line.owner.onToolCall).toHaveBeenCalledExactlyOnceWith({
    name: 'start_task',
    args: { ask: 'Open Notes' },
  })
  // Both calls get an output, though only one started a task, because the service's conversation
  // contains two calls.
  expect(
    line.sent.filter((event) => 'item' in event && event.item.type === 'function_call_output'),
  ).toHaveLength(2)
})

it('leaves no reply owed to a turn that a press interrupted and the owner then took', async () => {
  const line = await openPage().openLine()
  line.session.speak('One moment.')
  line.session.askText('What is a comet?')
  // Set after the typed ask and before the hold, so that the owner takes the spoken turn.
  line.owner.interceptUserAsk.mockResolvedValue(true)
  await line.holdAndSay('And open Notes')
  await pass(1000)
  // The comparison is exact. A request with further fields, such as one for a fixed line, does not
  // match; a bare one would be a reply to the user's turns.
  expect(line.requests()).not.toContainEqual({ type: 'response.create' })
})

it('stays silent after "stop" until the user speaks again', async () => {
  const line = await openPage().openLine()
  await line.holdAndSay('Stop.')
  // The result arrives after the user asked for silence, so it must produce no request, however
  // long the test waits.
  line.session.deliverAnswer('A late result.')
  expect(line.session.openConversationWindow()).toBe(false)
  await pass(10_000)
  expect(line.requests()).toEqual([])

  await line.holdAndSay('How are you today?')
  // A single bare request: the new turn ends the silence, and the late result is not spoken along
  // with it.
  expect(line.requests()).toEqual([{ type: 'response.create' }])
})

it('releases everything on a drop, and a new line continues with the history', async () => {
  const { openLine, tracks, lines } = openPage()
  const first = await openLine()
  await first.holdAndSay('How are you today?')
  first.voiceSays('r1', 'Very well.')
  first.peer.becomes('failed')
  await pass()

  // The sound of `r1` had not stopped when the connection failed, so its text counts as lost.
  expect(first.owner.onSpokenLineLost).toHaveBeenCalledWith('Very well.')
  expect(tracks.map(({ readyState }) => readyState)).toEqual(['ended'])
  // A timer left over here would belong to a line that is already closed.
  expect([lines.getActiveRealtime(), vi.getTimerCount()]).toEqual([null, 0])

  const second = await openLine({ sessionId: first.session.id })
  // Leaves out the first event sent, which is not part of the history. The turns must follow in
  // their original order.
  expect(second.sent.slice(1)).toEqual([
    textItemEvent('user', 'How are you today?'),
    textItemEvent('assistant', 'Very well.'),
  ])
})

it('lets an earlier line finish its sentence when a new one starts', async () => {
  const { openLine, lines } = openPage()
  const first = await openLine()
  first.session.speak('Done.')
  first.voiceSays('r1', 'Done.')
  const second = await openLine()
  // Two lines are open at once here, but only the new one is the page's active line.
  expect([first.session.closed, lines.getActiveRealtime()]).toEqual([false, second.session])

  first.receive({ type: 'output_audio_buffer.stopped', response_id: 'r1' })
  await pass(1000)
  expect([first.session.closed, second.session.closed]).toEqual([true, false])
})
