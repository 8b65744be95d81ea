/*
 * Drives the voice output on a fake line and checks which requests go out and in what order. Calls
 * on output make the requests, respond() acts as the service for one response, and receive passes
 * in raw events. Ending a response frees the slot, so the number of done() calls decides how far
 * the queue gets. The clock is fake, and advancing it runs the queue's rechecks and time limits.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { outputOnFakeLine } from '../output.testing.ts'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * The input of an answer without an ask. With one, a 'User asked:' line stands above this.
 */
const answer = (facts: string) => `Verified facts to speak aloud:\n${facts}`

describe('waiting for the response slot', () => {
  test('sends an owed reply first, then the lines in order', () => {
    const { output, requests, respond } = outputOnFakeLine()
    // speak also returns true for a line that has to wait, not just for one that is sent at once.
    for (const line of ['First.', 'Second.', 'Third.']) expect(output.speak(line)).toBe(true)
    // Asked for last but sent second, because an owed reply goes before waiting scripts. It does
    // not interrupt 'First.', which holds the slot.
    output.requestResponse('text-ask')
    expect(requests()).toEqual(['First.'])
    for (let response = 0; response < 3; response++) respond().done()
    expect(requests()).toEqual(['First.', 'reply', 'Second.', 'Third.'])
    expect(output.speaking).toBe(true)
    respond().done()
    expect(output.speaking).toBe(false)
  })

  test('a newer answer replaces the waiting answer and the waiting acknowledgement', () => {
    const { output, requests, respond } = outputOnFakeLine()
    // Takes the slot, so that the lines after it wait and can still be replaced.
    output.speak('Something else.')
    output.speak('Looking that up.', { loopAck: true })
    output.deliverAnswer('It is sunny.')
    // A conversational line counts as an answer: it replaces the delivered one and is sent in the
    // same form.
    output.speak('It is raining.', { conversational: true })
    respond().done()
    respond().done()
    expect(requests()).toEqual(['Something else.', answer('It is raining.')])
  })

  test('every line of an answer that the agent speaks in parts is said, but not after the next ask', () => {
    const { output, requests, respond } = outputOnFakeLine()
    const part = (text: string, ask: string) =>
      output.speak(text, { loopLine: true, conversational: true, ask })
    for (const text of ['One.', 'Two.', 'Three.', 'Four.']) part(text, 'count')
    respond().done()
    respond().done()
    // Two responses have ended, so 'Three.' is being said and 'Four.' still waits. The new ask
    // drops 'Four.' and leaves 'Three.' alone.
    part('Red.', 'a colour')
    respond().done()
    respond().done()
    // The ask stands above the facts in each input, so the last line is the spoken part.
    expect(requests().map((input) => input.split('\n').at(-1))).toEqual(['One.', 'Two.', 'Three.', 'Red.'])
  })

  test('holds a line back while the user speaks, holds the keys or waits for the transcript', () => {
    const { line, output, requests } = outputOnFakeLine()
    line.turns.speaking = true
    output.speak('Your timer is done.')
    vi.advanceTimersByTime(1000)
    // The next state begins before the previous one ends, so no recheck finds the user silent in
    // between.
    Object.assign(line.input, { capturing: true })
    line.turns.speaking = false
    vi.advanceTimersByTime(1000)
    Object.assign(line.input, { capturing: false, gateArmed: true })
    vi.advanceTimersByTime(1000)
    expect(requests()).toEqual([])
    // Clearing the flag raises no event. The line goes out at the next recheck, at most 200 ms
    // later.
    line.input.gateArmed = false
    vi.advanceTimersByTime(1000)
    expect(requests()).toEqual(['Your timer is done.'])
  })

  test('a request that the service never acknowledges does not block the next line', () => {
    const { output, requests } = outputOnFakeLine()
    output.requestResponse('text-ask')
    output.speak('Still here.')
    // The reply request never gets a response id, so a recheck reclaims its slot and the waiting
    // line can go.
    vi.advanceTimersByTime(10_000)
    expect(requests()).toEqual(['reply', 'Still here.'])
  })

  // Waiting lines are handed to the page only if handOff is set and the page is not narrating. In
  // the other two rows they are dropped.
  test.each([
    { handOff: true, narrating: false, held: ['A question?', 'The facts.'] },
    { handOff: true, narrating: true, held: [] },
    { handOff: false, narrating: false, held: [] },
  ])('an interrupt with $handOff, narrating $narrating, hands on $held', ({ handOff, narrating, held }) => {
    const { output, page, requests, respond } = outputOnFakeLine()
    page.narrating = narrating
    output.speak('Playing.')
    const playing = respond().start().say('Playing.')
    output.speak('A question?')
    output.deliverAnswer('The facts.')
    // Appears in no expected list: a waiting acknowledgement is not handed on with the question
    // and the facts.
    output.acknowledgeStart('open Notes')
    output.dropHeldLines({ handOff })
    playing.done()
    expect(page.held).toEqual(held)
    expect(requests()).toEqual(['Playing.'])
    // The line was dropped before it was said, so the duplicate guard must let it through now.
    output.speak('A question?')
    expect(requests()).toEqual(['Playing.', 'A question?'])
  })
})

test('hands the waiting lines on when the service hears the user talk over the voice', () => {
  const { line, output, page, receive, requests, respond } = outputOnFakeLine()
  line.window.isOpen = true
  for (const text of ['One.', 'Two.']) output.speak(text)
  respond().start().say('One.')
  // The service cancels its response and clears the audio once it hears the user. 'One.' was
  // already being said and is not handed on. 'Two.' goes to the page, so the queue sends nothing
  // in the second that follows, although the user has stopped talking.
  receive(
    { type: 'input_audio_buffer.speech_started', item_id: 'user' },
    { type: 'response.done', response: { id: 'response-1', status: 'cancelled' } },
    { type: 'output_audio_buffer.cleared', response_id: 'response-1' },
    { type: 'input_audio_buffer.speech_stopped', item_id: 'user' },
  )
  vi.advanceTimersByTime(1000)
  expect([requests(), page.held]).toEqual([['One.'], ['Two.']])
})

describe('refusals', () => {
  test('a closed channel takes nothing', () => {
    const { output, dataChannel } = outputOnFakeLine()
    dataChannel.readyState = 'closed'
    expect([output.speak('Hi.'), output.deliverAnswer('Hi.'), output.narrate('greeting', 'Hi.')]).toEqual([
      false,
      false,
      false,
    ])
  })

  test('after the user closed the conversation, only a notice is said', () => {
    const { line, output, sent, requests } = outputOnFakeLine()
    line.closing.closedByUser = true
    output.requestResponse('text-ask')
    // deliverAnswer returns true although nothing is sent, while a plain line is turned down with
    // false.
    expect([output.deliverAnswer('Late.'), output.speak('Late.')]).toEqual([true, false])
    expect(sent).toEqual([])
    expect(output.speak('Your timer is done.', { notice: true })).toBe(true)
    expect(requests()).toEqual(['Your timer is done.'])
  })

  test('says a line and an acknowledgement once for each ask', () => {
    const { output, page, requests, respond } = outputOnFakeLine()
    const say = (line: string) => {
      expect(output.speak(line)).toBe(true)
      respond().done()
    }
    // 'One sec!' is a second acknowledgement in the same ask, and 'it is four' differs from the
    // line before it only in case and full stop. Both are left out, yet speak still returns true
    // for them.
    for (const line of ['On it.', 'One sec!', 'It is four.', 'it is four']) say(line)
    page.askStartedAt = 2
    say('It is four.')
    // The ask is unchanged here, so it is the minute that lets the same line pass again.
    vi.advanceTimersByTime(60_000)
    say('It is four.')
    expect(requests()).toEqual(['On it.', 'It is four.', 'It is four.', 'It is four.'])
  })

  test('says a repeated notice again before the first ask', () => {
    const { output, page, requests, respond } = outputOnFakeLine()
    // Zero stands for no ask so far. Repeated lines then pass, but a second acknowledgement is
    // still left out.
    page.askStartedAt = 0
    for (const line of ['Time is up.', 'Time is up.', 'On it.', 'One sec!']) {
      output.speak(line)
      respond().done()
    }
    expect(requests()).toEqual(['Time is up.', 'Time is up.', 'On it.'])
  })

  test('a line that is spoken again passes the duplicate guard and is still read in full', () => {
    const { output, sent, respond } = outputOnFakeLine()
    output.speak('A long story.', { readInFull: true })
    respond().done()
    output.speakAgain('A long story.')
    expect(sent).toHaveLength(2)
    // Compares the whole events, so the larger token limit of the first reading must return even
    // though speakAgain is not given readInFull.
    expect(sent[1]).toEqual(sent[0])
  })

  test('refuses a greeting while the voice speaks, and queues a finding', () => {
    const { output, requests, respond } = outputOnFakeLine()
    output.speak('Busy.')
    // A greeting has to go out at once or not at all, while a finding may wait for the slot.
    expect([output.narrate('greeting', 'Say hello.'), output.narrate('finding', 'Tests pass.')]).toEqual([
      false,
      true,
    ])
    respond().done()
    expect(requests()).toEqual(['Busy.', expect.stringContaining('Tests pass.')])
  })
})

describe('the start of a task', () => {
  test.each([
    ['was silent', '', [expect.stringMatching(/, I'll open your notes\.$/)]],
    ['spoke', 'Opening them.', []],
  ])('is acknowledged once when the voice model %s', (_, said, lines) => {
    const { line, output, requests, respond } = outputOnFakeLine()
    // No request came before this, so the response is the service's own and does not show up in
    // requests().
    const reply = respond().call('start_task')
    line.asks.taskActive = true
    output.noteTaskStarted()
    // Waits while the reply still holds the slot. If the reply turns out to have said something,
    // the queue removes this line before sending.
    output.acknowledgeStart('open my notes')
    reply.say(said).done()
    // A second acknowledgement of the same task, which is left out in both rows.
    output.speak('Opening Notes.', { loopAck: true })
    respond().done()
    expect(requests()).toEqual(lines)
  })

  test('an opener stands for the acknowledgement of its own task only', () => {
    const { line, output, page, requests, respond } = outputOnFakeLine()
    output.narrate('opener', 'compare the flights')
    respond().done()
    line.asks.taskActive = true
    for (const ack of ['Comparing them.', 'Opening Notes.']) {
      output.noteTaskStarted()
      // Each acknowledgement falls in a new ask, so the limit of one per ask cannot be what
      // silences 'Comparing them.'. The opener does that, and it is used up by the time the second
      // task starts.
      page.askStartedAt += 1
      output.speak(ack, { loopAck: true })
    }
    expect(requests()).toEqual([expect.stringContaining('compare the flights'), 'Opening Notes.'])
  })
})

test('records a reply with its names as they are written', () => {
  const { line, respond } = outputOnFakeLine()
  respond().say('Ask Cla').say('wd.').done()
  expect(line.record.turns).toMatchObject([{ role: 'assistant', text: 'Ask Claude.' }])
})

// The conversation must hold the played line as a text of its own. More text after it does no
// harm, but 'It is 45.' merely begins with the same characters.
test.each([
  ['It is 4.', true],
  ['It is 4. The shop closes at 6.', true],
  ['It is 45.', false],
])('with the text "%s" in the conversation, a played line is deleted from it: %s', (held, covered) => {
  const { line, output, sent, respond, hear } = outputOnFakeLine()
  const deleted = () => sent.filter(({ type }) => type === 'conversation.item.delete')
  line.record.holdText('assistant', held)
  output.speak('It is 4.')
  const reading = respond().start().say('It is four.').done()
  // The response has ended but its sound is still heard, so the item must stay until playback has
  // stopped and gone quiet.
  hear(0.1, 500)
  expect(deleted()).toEqual([])
  reading.stop()
  hear(0, 1000)
  expect(deleted()).toMatchObject(covered ? [{ item_id: 'item-1' }] : [])
  // The record keeps the line as it was given, not 'It is four.' as the voice transcribed it.
  expect(line.record.turns).toMatchObject([{ text: 'It is 4.' }])
})

test('does not count a retold answer as part of the service’s conversation', () => {
  const { line, output, respond } = outputOnFakeLine()
  output.deliverAnswer('The flight leaves at noon.')
  respond().start().say('It leaves at noon.').done()
  expect(line.record.turns).toHaveLength(1)
  // The answer was requested with `conversation: 'none'`, so the service does not have it,
  // although the record gains a turn.
  expect(line.record.holds('assistant', 'The flight leaves at noon.')).toBe(false)
  expect(output.cutPlayback('a press')).toBeUndefined()
})

test('asks once more for a line whose response failed before it said anything', () => {
  const { output, requests, respond } = outputOnFakeLine()
  output.speak('Your timer is done.')
  output.speak('Next.')
  respond().done('failed')
  // The first failure puts the line back ahead of 'Next.'. The second finds it already retried, so
  // 'Next.' follows.
  respond().done('failed')
  expect(requests()).toEqual(['Your timer is done.', 'Your timer is done.', 'Next.'])
})

test.each(['line', 'reply'])(
  'asks again for a %s that the service refused because a cancelled response was still running',
  (kind) => {
    const { line, output, receive, requests, respond } = outputOnFakeLine()
    const refuse = () =>
      receive({ type: 'error', error: { code: 'conversation_already_has_active_response' } })
    output.speak('Old.')
    respond()
    // The response was created but never reported as done, so the service can still refuse what is
    // sent next.
    line.slot.cancel()
    if (kind === 'line') output.speak('New.')
    else output.requestResponse('text-ask')
    refuse()
    vi.advanceTimersByTime(1000)
    // Unlike a failed response, a refused one is not limited to a single retry: two refusals give
    // three requests in all.
    refuse()
    vi.advanceTimersByTime(1000)
    respond().done()
    const again = kind === 'line' ? 'New.' : 'reply'
    expect(requests()).toEqual(['Old.', again, again, again])
    expect(output.speaking).toBe(false)
  },
)

test('lets the service’s own reply play that crossed with the request for a line', () => {
  const { line, output, receive, requests, respond, sentTypes } = outputOnFakeLine()
  output.speak('The build is done.')
  const reply = respond()
  // The response already took the id of the line's request, though it is the service's own reply.
  // From here it must be judged as a reply, or its words would not match the script and could be
  // cut.
  receive({ type: 'error', error: { code: 'conversation_already_has_active_response' } })
  reply.start().say('I am very well today, thanks for asking.').done()
  expect(line.record.turns).toMatchObject([{ text: 'I am very well today, thanks for asking.' }])
  // The refused line waits for the reply to end and is then requested again.
  expect(requests()).toEqual(['The build is done.', 'The build is done.'])
  expect(sentTypes()).not.toContain('output_audio_buffer.clear')
})

test.each(['line', 'reply'])('stops speaking when the service never acknowledges a %s', (kind) => {
  const { output } = outputOnFakeLine()
  if (kind === 'line') output.speak('Hello.')
  else output.requestResponse('text-ask')
  // With an empty queue, rechecks still go on while the active request has no id, and one of them
  // frees the slot.
  vi.advanceTimersByTime(60_000)
  expect(output.speaking).toBe(false)
})

test('leaves no timer running after teardown, also when a reply is then requested', () => {
  const { line, output, dataChannel, respond, hear } = outputOnFakeLine()
  for (const text of ['First.', 'Second.']) output.speak(text)
  respond().start().say('First.')
  // Teardown comes in mid-playback with 'Second.' still waiting, when timers are most likely to be
  // running.
  hear(0.1, 300)
  line.life.closed = true
  dataChannel.readyState = 'closed'
  output.dispose()
  // Must return before it schedules a recheck, since nothing would clear that timer after dispose.
  output.requestResponse('late')
  expect(vi.getTimerCount()).toBe(0)
})
