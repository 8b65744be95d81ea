/*
 * Drives spoken turns through the real asks code and checks where each one ends up: at the
 * transcript gate, in a started task, in a reply from the voice, or nowhere. `say` commits a turn
 * and delivers its transcript at once, while `commit` and `transcribe` apart let a transcript
 * arrive late. The gate and the output are mocks, so most checks read their calls, and
 * `startedTasks` shows what reached the owner as a tool call.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { PUSHBACK_WINDOW_MS } from './ask-history.ts'
import { lineWithAsks } from './line-asks.testing.ts'

beforeEach(() => {
  // The faked clock also drives `Date.now()`, so the ages of asks and offers are exact to the
  // millisecond.
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => vi.useRealTimers())

it('records a spoken ask, arms the override for it and passes it to the gate', () => {
  const { line, callbacks, say } = lineWithAsks()
  say(' Hey, could you draft an email to Sam? ')
  const text = 'Hey, could you draft an email to Sam?'
  expect(callbacks.onTurn).toHaveBeenCalledWith(expect.objectContaining({ role: 'user', text }))
  expect(line.output.armOverride).toHaveBeenLastCalledWith({
    ask: 'draft an email to Sam',
    seq: 1,
    deliverable: true,
  })
  expect(line.input.settleTranscriptGate).toHaveBeenCalledExactlyOnceWith(text, 'item-1')
  // A plain question has nothing to start, so it must disarm the override that the email ask left
  // behind.
  say('What is the capital of Peru?')
  expect(line.output.armOverride).toHaveBeenLastCalledWith(null)
})

it('drops a spoken key: it is not recorded, answered or run, and its item is deleted', async () => {
  const { line, callbacks, storage, sent, say, modelStarts } = lineWithAsks()
  const key = `ghp_${'aB3'.repeat(12)}`
  say(`save the key ${key}`)
  // The voice model heard the key in the audio and may still call the tool, so the dropped turn
  // must not be able to start a task.
  await modelStarts({ ask: `save ${key}` })
  expect(sent).toEqual([{ type: 'conversation.item.delete', item_id: 'item-1' }])
  expect(line.interrupt).toHaveBeenCalledWith(expect.objectContaining({ hard: true }))
  expect([line.turns.last, storage.items.size]).toEqual([undefined, 0])
  for (const unused of [callbacks.onTurn, callbacks.onToolCall, line.input.settleTranscriptGate])
    expect(unused).not.toHaveBeenCalled()
})

it('leaves a turn of fillers to the gate without recording it', () => {
  const { line, say } = lineWithAsks()
  say('Um.')
  expect(line.record.turns).toEqual([])
  // The gate still gets the raw words, or it would go on waiting for this turn's transcript.
  expect(line.input.settleTranscriptGate).toHaveBeenCalledOnce()
})

it('does not act on a transcript that arrives after a newer turn was committed', () => {
  const { line, commit, transcribe } = lineWithAsks()
  const first = commit()
  commit()
  // Turn 1 lands while turn 2 is the newest. Its words are recorded, but they are kept back for
  // turn 2 and leave the gate alone.
  transcribe(first, 'open the')
  expect(line.record.turns).toHaveLength(1)
  expect(line.input.clearTranscriptGate).not.toHaveBeenCalled()
})

describe('a turn that a newer one overtook', () => {
  // Leaves "Send hello" from turn 1 waiting to join turn 2, whose transcript is still to come.
  function overtake() {
    const fake = lineWithAsks()
    const [first, second] = [fake.commit(), fake.commit()]
    fake.transcribe(first, 'Send hello')
    return {
      ...fake,
      second,
      offered: () => fake.line.input.settleTranscriptGate.mock.calls.map(([text]) => text),
    }
  }

  it.each([
    ['to Sam in Chat', ['Send hello to Sam in Chat']],
    ['Um.', ['Send hello']],
    ['Never mind.', ['Never mind.']],
  ])('followed by %j is offered as %j', (newer, asks) => {
    const { second, transcribe, offered } = overtake()
    // A filler counts as no words of its own, so "Send hello" goes on alone. A closing such as
    // "Never mind." discards the earlier words instead of joining them.
    transcribe(second, newer)
    expect(offered()).toEqual(asks)
  })

  it('joins a newer turn whose commit the service reports only after the transcript', () => {
    const { line, say } = lineWithAsks()
    // False with the gate still armed means that it waits for a turn not yet reported, so the
    // words are kept for the next number, 2.
    line.input.settleTranscriptGate.mockReturnValueOnce(false)
    say('Send hello')
    say('to Sam')
    expect(line.input.settleTranscriptGate).toHaveBeenLastCalledWith('Send hello to Sam', 'item-2')
  })

  it('does not join a later turn when the newer one never got its transcript', () => {
    const { say, offered } = overtake()
    // This is turn 3, and the kept words were meant for turn 2 at the latest, so they are dropped.
    say('Open Notes')
    expect(offered()).toEqual(['Open Notes'])
  })

  it('does not run again after the voice model has started it', async () => {
    const { asks, second, transcribe, offered } = overtake()
    // The call spends turn 1, so its words may no longer start anything and do not join turn 2.
    await asks.runToolCall('start_task', { ask: 'send hello' }, 1)
    transcribe(second, 'Open Notes')
    expect(offered()).toEqual(['Open Notes'])
  })
})

it('requests the reply at once when the transcription fails', () => {
  const { line, commit, receive } = lineWithAsks()
  receive({ type: 'conversation.item.input_audio_transcription.failed', item_id: commit() })
  expect(line.output.requestResponse).toHaveBeenCalledOnce()
})

it('hands an edit on a hands-free line to the agent', () => {
  const { say, startedTasks } = lineWithAsks({ pttMode: false })
  // No gate takes a hands-free turn, so the edit goes through the denial override, which the fake
  // turns into a task.
  say('Fix the header')
  expect(startedTasks()).toEqual([{ ask: 'Fix the header' }])
})

describe('an insistence', () => {
  it.each([
    ['Open Notes please', 'Just do it.', PUSHBACK_WINDOW_MS, [{ ask: 'Open Notes' }]],
    ['Open Notes please', 'Yes you can!', 0, [{ ask: 'Open Notes' }]],
    ['Open Notes please', 'Just do it.', PUSHBACK_WINDOW_MS + 1, []],
    ['How do I export a PDF?', 'Show me.', 100_000, [{ ask: 'export a PDF' }]],
    ['How do I export a PDF?', 'Show me.', 121_000, []],
    ['Who wrote Emma?', 'Just do it.', 0, []],
  ])('after %j, as %j and %i ms later, starts %j', (ask, insistence, waitMs, tasks) => {
    const { say, voiceSays, startedTasks } = lineWithAsks()
    say(ask)
    voiceSays('That is not something I do.')
    // The age limit is inclusive: an action ask still counts at 60,000 ms and no longer at 60,001.
    // A how-to question has its own, longer limit, which lies between 100,000 and 121,000 ms.
    vi.advanceTimersByTime(waitMs)
    say(insistence)
    expect(startedTasks()).toEqual(tasks)
  })

  it('does not start an ask again while its task runs, or after it has finished', () => {
    const { asks, say, startedTasks } = lineWithAsks()
    say('Send hello in Chat')
    asks.setTaskActive(true)
    say('Just do it.')
    // An ask spoken during the task must be closed with it, or the insistence after the task would
    // start it.
    say('Send goodbye in Chat')
    asks.setTaskActive(false)
    say('Just do it.')
    expect(startedTasks()).toEqual([])
  })

  it('starts the ask again when its first start failed', async () => {
    const { callbacks, say, modelStarts, startedTasks } = lineWithAsks()
    // The failed start must leave the ask open. `startedTasks` lists both calls, the failed one
    // included.
    callbacks.onToolCall.mockResolvedValueOnce('failed: busy')
    say('Open Notes')
    await modelStarts({ ask: 'open notes' })
    say('Try again.')
    expect(startedTasks()).toEqual([{ ask: 'Open Notes' }, { ask: 'Open Notes' }])
  })
})

describe('a bare reply', () => {
  it.each([
    [false, [[{ committed: false, reason: 'unfinished' }]]],
    [true, []],
  ])('that is unfinished gets no answer (a newer capture is open: %s)', (capturing, notices) => {
    const { line, callbacks, say } = lineWithAsks()
    // While a newer capture is open, the older turn must not report that capturing has ended.
    line.input.capturing = capturing
    say('Can you open the')
    expect(line.input.clearTranscriptGate).toHaveBeenCalledWith('bare reply: wait')
    expect(line.input.settleTranscriptGate).not.toHaveBeenCalled()
    expect(callbacks.onCaptureEnd.mock.calls).toEqual(notices)
  })

  it('is ignored during a task, unless the task has asked a question', () => {
    const { line, asks, questionOpen, say } = lineWithAsks()
    asks.setTaskActive(true)
    say('Yes.')
    expect(line.input.settleTranscriptGate).not.toHaveBeenCalled()
    questionOpen.mockReturnValue(true)
    say('Yes.')
    // The count covers both replies, so this also shows that the first "Yes." stayed away from the
    // gate.
    expect(line.input.settleTranscriptGate).toHaveBeenCalledOnce()
  })

  it('that asks for a repeat is answered by the voice and not offered to the owner', () => {
    const { line, say, voiceSays, items } = lineWithAsks()
    voiceSays('It is in Lima.')
    say('Say that again?')
    // The voice's last line is quoted in the request, so the model is told what to repeat.
    expect(items()).toEqual([expect.stringMatching(/^user: \[reply\] Repeat .*It is in Lima/)])
    expect(line.output.requestResponse).toHaveBeenCalledOnce()
    expect(line.input.settleTranscriptGate).not.toHaveBeenCalled()
  })

  it.each([
    ['Thanks.', [{ ask: 'Open the budget file, a different one than Budget 2024' }]],
    ['Tell me a joke.', []],
  ])('that rejects the pick, after %j, starts %j', (remark, tasks) => {
    const { asks, say, voiceSays, startedTasks } = lineWithAsks()
    say('Open the budget file')
    asks.setTaskActive(true)
    asks.setTaskActive(false)
    // Thanks leave the finished task in reach of "Another one." A joke request turns the talk to
    // chat, where the same words may mean another joke, so no task starts.
    say(remark)
    // This line names the pick that is then turned down, and "Budget 2024" ends up in the new ask
    // as the one to avoid.
    voiceSays('I opened Budget 2024.')
    say('Another one.')
    expect(startedTasks()).toEqual(tasks)
  })
})

it.each([
  ['Fine.', true],
  ['One moment.', true],
  ['Oh, okay.', true],
  ['Alright, thanks.', true],
  ['Tell me a joke.', false],
])('starts nothing by itself after %j, and keeps the standing offer: %s', (reply, stands) => {
  const { line, offers, say, startedTasks } = lineWithAsks()
  offers.set({ id: '1', ask: 'show it', line: 'Want me to show you?', createdAt: Date.now() })
  // Neither a filler nor a new request is a reply to the offer, so both go on to the gate. The new
  // request also withdraws the offer.
  say(reply)
  expect([startedTasks(), offers.pending()]).toEqual([[], stands])
  expect(line.input.settleTranscriptGate).toHaveBeenCalledOnce()
})

// Declining can still start a task: "Just do it here." runs the offer's `declineAsk`, while "No
// thanks." starts nothing and gets a spoken line.
it.each([
  ['Absolutely.', 0, 'confirmed', [{ ask: 'save it as a note' }], []],
  ['Just do it here.', 0, 'declined', [{ ask: 'run it here' }], []],
  ['No thanks.', 0, 'declined', [], ['Okay, I’ll leave it there.']],
  ['Yes.', 121_000, 'stale', [], ['That offer is no longer pending. Tell me what you’d like to do next.']],
])('takes %j after %i ms as a %s reply to the standing offer', (reply, waitMs, kind, tasks, spoken) => {
  const { line, callbacks, offers, say, startedTasks } = lineWithAsks()
  offers.set({
    id: '1',
    ask: 'save it as a note',
    line: 'Want me to do it in the background?',
    declineAsk: 'run it here',
    kind: 'next-step',
    createdAt: Date.now(),
  })
  // The offer was stamped before the clock moves, so `waitMs` is its age when the reply comes.
  vi.advanceTimersByTime(waitMs)
  say(reply)
  expect(callbacks.onOfferReply).toHaveBeenCalledWith(expect.objectContaining({ kind }))
  expect(startedTasks()).toEqual(tasks)
  expect(line.output.speak.mock.calls.flat()).toEqual(spoken)
  expect(line.input.settleTranscriptGate).not.toHaveBeenCalled()
})
