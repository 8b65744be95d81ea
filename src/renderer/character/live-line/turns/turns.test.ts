/*
 * Tests interrupting, closing the conversation and answering function calls against a fake line.
 * The fake's interrupt runs the real interrupt function with the same offers that Closing gets, so
 * the closing tests pass through both. Closing phrases are judged by the real matchers, while an
 * open question and a concern with background tasks are switched by mocks. Outcomes are read from
 * the sent events, the slot and the mocked calls.
 */
import { describe, expect, it, vi } from 'vitest'
import { PendingExplanationOffer } from '../../offers/pending-offer.ts'
import { fakeLine } from '../line.testing.ts'
import type { ToolResult } from '../parts/asks.ts'
import { Closing } from './closing.ts'
import { interrupt } from './interrupt.ts'
import { answerFunctionCall } from './tool-calls.ts'

/**
 * setImmediate fires after the pending promise callbacks have run, which lets the unawaited
 * acknowledgement finish first.
 */
const settled = () => new Promise((resolve) => setImmediate(resolve))

function setUp() {
  const world = fakeLine()
  const offers = new PendingExplanationOffer()
  const offer = (kind: 'explain' | 'next-step') =>
    offers.set({ id: 'o', ask: 'do more', line: '', createdAt: Date.now(), kind })
  world.line.interrupt.mockImplementation((options) => interrupt(world.line, offers, options))
  // Commits and lands one turn, so each test starts with commitSeq 1 and a question that is being
  // answered. An early interrupt can hold that text.
  world.line.turns.commit('input')
  world.line.turns.land('what is the weather')
  const questionOpen = vi.fn(() => false)
  const concernsTasks = vi.fn(() => false)
  const closing = new Closing(world.line, { offers, questionOpen, concernsTasks })
  return { ...world, offers, offer, questionOpen, concernsTasks, closing }
}

describe('an interrupt', () => {
  it('cancels the response, truncates the item to what was heard, and then clears the audio', () => {
    const { line, sent, receive } = setUp()
    receive({ type: 'response.created', response: { id: 'r' } })
    // Playing audio means that the assistant was not merely thinking. With the soft reason
    // "press", the turn is then neither held nor dropped, and holdUnspoken is not called.
    line.output.playing = true
    line.input.audioContext = { outputLatency: 0.1 } as AudioContext
    // Of the 1500 ms played, the output latency of 0.1 s had not yet reached the user, which
    // leaves 1400 ms as heard.
    line.output.cutPlayback.mockReturnValue({ itemId: 'said', playedMs: 1500 })
    line.interrupt({ reason: 'press' })

    expect(sent).toEqual([
      { type: 'response.cancel' },
      { type: 'conversation.item.truncate', item_id: 'said', content_index: 0, audio_end_ms: 1400 },
      { type: 'output_audio_buffer.clear' },
    ])
    expect([line.slot.busy, line.slot.wasCancelled('r')]).toEqual([false, true])
    expect(line.input.holdUnspoken).not.toHaveBeenCalled()
  })

  // The rows are a soft interrupt, a stop recognised by its reason, and a hard interrupt. The
  // offer falls only with a stop, because its clearing depends on the reason and not on hard.
  it.each([
    { options: { reason: 'press' }, held: 'what is the weather', handOff: true, offerStands: true },
    { options: { reason: 'user Cancelled' }, held: null, handOff: false, offerStands: false },
    { options: { reason: 'microphone reply', hard: true }, held: null, handOff: false, offerStands: true },
  ])('with $options before any audio holds the turn $held', ({ options, held, handOff, offerStands }) => {
    const { line, offer, offers } = setUp()
    const isCurrent = line.turns.watch()
    offer('explain')
    // Takes the slot without any audio, so that the interrupt finds the assistant still thinking.
    line.slot.take('reply')
    line.interrupt(options)

    expect(line.input.holdUnspoken).toHaveBeenCalledExactlyOnceWith(held)
    expect(line.output.dropHeldLines).toHaveBeenCalledWith({ handOff })
    expect(offers.pending()).toBe(offerStands)
    // Only a hard interrupt supersedes the turn. After a soft one the watcher still reports it as
    // current.
    expect([line.turns.wasInterrupted('input'), !isCurrent()]).toEqual([!!options.hard, !!options.hard])
  })
})

describe('closing the conversation', () => {
  it('stops a running task for an explicit phrase only, and says nothing', async () => {
    const { line, closing, callbacks } = setUp()
    // A running task narrows what closes: "thanks" gets no acknowledgement line, and "stop
    // talking" is left to silence the voice while the task goes on.
    line.asks.taskActive = true
    expect(closing.handleConversationClosing('thanks')).toBe(false)
    expect(closing.handleConversationClosing('stop talking')).toBe(false)
    expect(closing.handleConversationClosing('stop')).toBe(true)
    await settled()
    expect(callbacks.onToolCall).toHaveBeenCalledExactlyOnceWith({ name: 'stop_task', args: {} })
    expect(line.output.setMuted).toHaveBeenLastCalledWith(true)
    expect(line.output.speak).not.toHaveBeenCalled()
  })

  // "No thanks" answers the question in the first row, so the conversation stays open. A pending
  // next-step offer makes the same words a closer, and so does a last line that merely asks for
  // anything else.
  it.each([
    ['Shall I send it?', undefined, false],
    ['Shall I send it?', 'next-step', true],
    ['Done. Anything else?', undefined, true],
  ] as const)('after "%s" with the offer %s, "no thanks" closes: %s', (lastLine, offerKind, closes) => {
    const { line, closing, offer } = setUp()
    line.goal.noteAssistantLine(lastLine)
    if (offerKind) offer(offerKind)
    expect(closing.handleConversationClosing('no thanks')).toBe(closes)
  })

  it.each([
    ['Very well, thanks. How are you today?', "I'm good, thanks.", false],
    ['Hey! How’s your morning going?', 'All good.', false],
    ['How can I help you?', "I'm good, thanks.", true],
    ['How are you today?', 'Stop.', true],
    ['It is sunny.', "I'm good.", true],
  ])('after "%s", "%s" closes: %s', (lastLine, said, closes) => {
    const { line, closing } = setUp()
    line.goal.noteAssistantLine(lastLine)
    expect(closing.handleConversationClosing(said)).toBe(closes)
  })

  // These phrases count as an interruption on a push-to-talk line without a running task. They
  // take the explicit path, which has no acknowledgement, so speak is never called.
  it.each([
    ['Can you stop?', true],
    ['Hold on a second.', true],
    ['Could you stop talking, please?', true],
    ['Warte mal.', true],
    ['Wait for Ben', false],
  ])('over an answer, "%s" only silences the voice: %s', (said, silences) => {
    const { line, closing, questionOpen } = setUp()
    expect(closing.handleConversationClosing(said)).toBe(silences)
    expect(line.output.speak).not.toHaveBeenCalled()
    // An open question switches that path off, so the same words must now pass on as a possible
    // answer.
    questionOpen.mockReturnValue(true)
    expect(closing.handleConversationClosing(said)).toBe(false)
  })

  it('does not end with "hold on" while an offer stands', () => {
    const { closing, offer, offers } = setUp()
    offer('next-step')
    // "Hold on" reads as a plain "wait" to the offer, so neither the conversation nor the offer
    // ends.
    expect([closing.handleConversationClosing('Hold on a second.'), offers.pending()]).toEqual([false, true])
    expect(closing.handleConversationClosing('Stop.')).toBe(true)
  })

  // Without a task, "cancel that" may refer to something just done, such as a timer. With one it
  // can mean the task, and the phrase closes the conversation and stops it.
  it('leaves "cancel that" to the window, unless a task runs', () => {
    const { line, closing } = setUp()
    expect(closing.handleConversationClosing('Okay, cancel that.')).toBe(false)
    line.asks.taskActive = true
    expect(closing.handleConversationClosing('Okay, cancel that.')).toBe(true)
  })

  it.each([
    ['thanks', false],
    ['goodbye', true],
  ])('ends a hands-free conversation after "%s": %s', (said, closes) => {
    // Built without setUp(), which has no option for a hands-free line. Only the returned value
    // matters here, so the fake's interrupt is not wired to the real one.
    const { line } = fakeLine({ pttMode: false })
    const services = {
      offers: new PendingExplanationOffer(),
      questionOpen: () => false,
      concernsTasks: () => false,
    }
    expect(new Closing(line, services).handleConversationClosing(said)).toBe(closes)
  })

  // With a question open, words that say the user is finished are its answer and must not stop the
  // task. "Stop." does not count as such an answer.
  it.each([
    ["I'm done.", false],
    ["That's all, thanks.", false],
    ["No, that's enough.", false],
    ['Stop.', true],
  ])('while a task waits for an answer, "%s" closes: %s', (said, closes) => {
    const { line, closing, questionOpen } = setUp()
    line.asks.taskActive = true
    questionOpen.mockReturnValue(true)
    expect(closing.handleConversationClosing(said)).toBe(closes)
  })

  it('leaves "stop that" to a background task, unless an ask runs', () => {
    const { line, closing, concernsTasks } = setUp()
    // Claims the phrase for a background task. Closing consults this only while no ask is running,
    // so the second call closes despite the mock.
    concernsTasks.mockReturnValue(true)
    expect(closing.handleConversationClosing('Stop that.')).toBe(false)
    line.asks.taskActive = true
    expect(closing.handleConversationClosing('Stop that.')).toBe(true)
  })

  it('acknowledges a soft closer after the stop, also a failed one, and stays closed', async () => {
    const { line, closing, callbacks } = setUp()
    // #acknowledge awaits the stop without a catch, so it speaks only if callTool settles this
    // rejection itself.
    callbacks.onToolCall.mockRejectedValue(new Error('no controller'))
    // Returns whether the line was open at the moment of speaking. The true expected below proves
    // that reopen() came before speak(), and the last check that the conversation was closed again
    // afterwards.
    line.output.speak.mockImplementation(() => !closing.closedByUser)
    closing.handleConversationClosing('thanks')
    expect(line.output.speak).not.toHaveBeenCalled()
    await settled()
    expect(line.output.speak).toHaveReturnedWith(true)
    expect(closing.closedByUser).toBe(true)
  })

  it('does not acknowledge over a newer turn', async () => {
    const { line, closing } = setUp()
    closing.handleConversationClosing('thanks')
    // The sequence number was captured during the call above, so this commit makes it differ from
    // 1 before the acknowledgement resumes. The line then stays muted and closed.
    line.turns.commit('newer')
    await settled()
    expect(line.output.speak).not.toHaveBeenCalled()
  })
})

describe('a function call', () => {
  const call = (args: string) =>
    ({
      type: 'response.function_call_arguments.done',
      response_id: 'r',
      call_id: 'c',
      name: 'nudge_task',
      arguments: args,
    }) as const

  // Both rows send the output, because the model's call needs its result. Only the turn that is
  // still current also requests a spoken reply.
  it.each([false, true])(
    'keeps the slot busy until its result is sent (superseded: %s)',
    async (superseded) => {
      const { line, sent } = setUp()
      const result = Promise.withResolvers<ToolResult>()
      line.asks.runToolCall.mockReturnValue(result.promise)
      // Left unawaited, since the result is still pending. The tool is started synchronously, so
      // the next check can already see it.
      const answered = answerFunctionCall(line, call('{"text":"faster"}'))
      // The 1 is the turn's commitSeq, used because no response is active in the slot.
      expect(line.asks.runToolCall).toHaveBeenCalledWith('nudge_task', { text: 'faster' }, 1)
      expect(line.slot.busy).toBe(true)

      if (superseded) line.turns.supersede()
      result.resolve({ output: 'noted', reply: true })
      await answered
      expect(sent).toMatchObject([{ item: { type: 'function_call_output', call_id: 'c', output: 'noted' } }])
      expect(line.slot.busy).toBe(false)
      expect(line.output.requestResponse).toHaveBeenCalledTimes(superseded ? 0 : 1)
    },
  )

  it('frees the slot and tells the model when it throws', async () => {
    const { line, sent } = setUp()
    vi.mocked(line.asks.runToolCall).mockRejectedValue(new Error('broken'))
    // Covers two failures at once: the broken JSON is replaced by empty arguments, and the
    // rejected call becomes an output that begins with "failed".
    await answerFunctionCall(line, call('{not json'))
    expect(sent).toMatchObject([{ item: { output: expect.stringMatching(/^failed/) } }])
    expect(line.slot.busy).toBe(false)
  })
})
