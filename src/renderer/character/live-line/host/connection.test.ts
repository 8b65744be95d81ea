/*
 * Drives a whole window against a fake voice service, to check when a line is opened, replaced,
 * ended or brought back. A test sets `voice.outcome` before the ask that opens a line, or starts
 * with a live line and drops or ends it. It then reads the island's state, the asks that reached
 * the loop, and `voice.lines`. That list keeps ended lines too, so its length tells how many
 * connects were tried, and `lines[1]` is the line that followed the first.
 */
import { expect, it } from 'vitest'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { openWindow } from '../../window/app.testing.ts'
import { IDLE_TIMEOUT_MS } from '../life/idle.ts'
import { openWithLine } from './line-window.testing.ts'

it.each(['refuse', 'fail'] as const)(
  'answers every ask through the loop, and shows no line, when the service does %s',
  async (outcome) => {
    const page = await openWindow()
    page.voice.outcome = outcome
    await page.ask('tell me a joke')
    await page.end()
    await page.ask('how are you doing')
    page.answer('Very well.')
    await page.end()

    expect(page.requests().map(({ said }) => said)).toEqual(['tell me a joke', 'how are you doing'])
    expect(page.island().answer).toBe('Very well.')
    expect(page.island().realtime).toBeUndefined()
    // Two asks, but one line: `attachAmbient` opens none while the slot is paused, so the second
    // ask goes to the loop without another connect.
    expect(page.voice.lines).toHaveLength(1)
  },
)

it.each([
  ['tells once, below the answer, why there is no voice', true, 'Set the key.'],
  ['says nothing of a connect that may work the next time', false, ''],
])('%s', async (_, terminal, notice) => {
  const page = await openWindow()
  page.main.answer(IPC_DOMAIN.island, 'jarn:island:peek', () => ({ closed: false }))
  // With no outcome the connect stays pending, so the test itself can report the error through
  // `onStatus`.
  page.voice.outcome = null
  // The second round expects an empty notice in both cases, which is what proves "once" for the
  // terminal error.
  for (const voiceNotice of [notice, '']) {
    await page.ask('how are you doing')
    page.voice.lines.at(-1)!.on.onStatus('error', 'Set the key.', { terminal, retryAfterMs: 0 })
    // Nine seconds is longer than the 4000 ms that a parked ask waits for a line, so by now the
    // loop has the ask.
    await page.wait(9000)
    page.answer('Very well.')
    await page.end()
    expect(page.island()).toMatchObject({ answer: 'Very well.', voiceNotice })
    await page.wait(6 * 60_000)
  }
  // Each round opened its own line. The second notice is thus empty although a connect was tried
  // and failed again, not because none was made.
  expect(page.voice.lines).toHaveLength(2)
})

it('lets no callback of an ended line act', async () => {
  const page = await openWithLine()
  page.press('end')
  // Opens a second line, so that late callbacks of the first one have a live line and its view to
  // disturb.
  page.app.line.host.attachAmbient()
  await page.wait()

  expect(await page.hear('open Notes')).toBe(true)
  expect(await page.tool('start_task', { ask: 'open Notes' })).toMatch(/^failed/)
  page.line.on.onSpokenLine('Old words')
  page.line.drop()
  // Long enough for a reconnect to show itself. The drop of the ended line must start none, so the
  // count below stays at two.
  await page.wait(20_000)
  expect(page.said()).toEqual([])
  expect(page.island().realtime).toMatchObject({ status: 'live', spokenLine: '', turns: [] })
  expect(page.voice.lines).toHaveLength(2)
})

it('continues the conversation after a drop, and says the lost line on the new line', async () => {
  const page = await openWithLine()
  await page.hear('open Notes')
  page.send({ kind: 'say', line: { at: 0, kind: 'answer', text: 'Notes is open.' } })
  await page.wait()
  expect(page.line.spoken()).toEqual(['Notes is open.'])
  page.line.drop()
  // The loss is reported after the drop, when no line is live, so the text has to be kept until
  // the next one connects.
  page.line.on.onSpokenLineLost('Notes is open.')
  expect(page.island().realtime).toMatchObject({ reconnecting: true })

  await page.wait(1000)
  expect(page.voice.lines.map(({ session }) => session.id)).toEqual(['conversation-1', 'conversation-1'])
  expect(page.voice.lines[1]!.spoken()).toEqual(['Notes is open.'])
  // The task of "open Notes" is still running, and a new session knows nothing of it until it is
  // told.
  expect(page.voice.lines[1]!.session.setTaskActive).toHaveBeenLastCalledWith(true)
  expect(page.island().realtime).toMatchObject({ status: 'live', reconnecting: false })
})

it.each<[string, boolean, (page: Awaited<ReturnType<typeof openWithLine>>) => unknown]>([
  ['during a conversation', true, () => {}],
  ['while muted', false, ({ press }) => press('toggleMute')],
  ['after a sleep of the computer', false, ({ wait }) => wait(IDLE_TIMEOUT_MS)],
])('when a hands-free line drops %s, the next one listens by itself: %s', async (_, listens, happen) => {
  const page = await openWithLine({ handsFree: true })
  page.line.say("I'm listening.")
  await happen(page)
  page.line.drop()
  await page.wait(1000)
  // `pttMode` is the inverse of hands-free: a line that listens by itself has it false.
  expect(page.voice.lines[1]!.options).toMatchObject({ sessionId: 'conversation-1', pttMode: !listens })
})

// Nothing was heard on this line, so it is still ambient and no task runs. `noteVoiceDropped`
// skips the reconnector only when both hold.
it('does not reconnect an idle line that was opened only to speak', async () => {
  const page = await openWithLine()
  page.line.drop()
  await page.wait(20_000)
  expect(page.voice.lines).toHaveLength(1)
  expect(page.island().realtime).toBeNull()
})

it('leaves the line to the Reconnect button when every try has failed', async () => {
  const page = await openWithLine()
  // A heard turn makes this more than an ambient line. Without it the drop would start no
  // reconnect, and there would be no tries to fail.
  await page.hear('how are you')
  page.voice.outcome = 'fail'
  page.line.drop()
  await page.wait(16_500)
  expect(page.island().realtime).toMatchObject({ status: 'error', reconnecting: false, ambient: false })

  page.voice.outcome = 'connect'
  page.press('reconnect')
  await page.wait()
  expect(page.island().realtime).toMatchObject({ status: 'live', sessionId: 'conversation-1' })
})

it('ends the line and deletes the stored conversations when the account changes', async () => {
  const page = await openWithLine()
  await page.hear('how are you')
  // The stored list is empty, yet the key itself must be gone after the change of account.
  page.stored.set('jarn.realtimeSessions', '[]')
  await page.signInAs('grace')
  expect(page.line.session.stop).toHaveBeenCalled()
  expect(page.stored.has('jarn.realtimeSessions')).toBe(false)
  expect(page.island().realtime).toBeNull()

  page.press('reconnect')
  await page.wait()
  // Reconnect normally keeps the conversation, as in the test above. Here it must start a new one,
  // without the turns of the previous account.
  expect(page.island().realtime).toMatchObject({ sessionId: 'conversation-2', turns: [] })
})

// Both kinds of line are interrupted, but `stopAssistantResponse` ends only a hands-free one. The
// count is 1 or 0 for the session and for the call to the main process alike.
it.each([
  [true, 1],
  [false, 0],
])('a stop with handsFree %s ends the line %i times', async (handsFree, ends) => {
  const page = await openWithLine({ handsFree })
  await page.hear('open Notes')
  page.stop()
  expect(page.stops()).toHaveLength(1)
  expect(page.line.session.interrupt).toHaveBeenCalledWith({ hard: true, reason: 'notch-stop' })
  expect(page.line.session.stop).toHaveBeenCalledTimes(ends)
  expect(page.main.calls(IPC_DOMAIN.voice, 'jarn:realtime:end')).toHaveLength(ends)
})

it('replaces the line with a hands-free one, which continues the latest conversation', async () => {
  const page = await openWithLine()
  await page.hear('how are you')
  const stored = { id: 'latest', turns: [], linkedAsks: [], startedAt: Date.now(), endedAt: Date.now() }
  // Stored after the line was opened, so the id "latest" on the new line shows that the
  // conversation was looked up at the time of the ask.
  page.stored.set('jarn.realtimeSessions', JSON.stringify([stored]))
  expect(await page.hear("let's talk hands-free")).toBe(true)

  expect(page.line.session.stop).toHaveBeenCalledOnce()
  expect(page.voice.lines[1]!.options).toMatchObject({ sessionId: 'latest', pttMode: false })
  expect(page.voice.lines[1]!.spoken()).toEqual(["I'm listening."])
  expect(page.island().realtime).toMatchObject({ status: 'live', handsFree: true, ambient: false })
  expect(page.said()).toEqual([])
})

it('asks the loop for a hands-free conversation when the service refuses one', async () => {
  const page = await openWindow()
  await page.ask('keep listening')
  await page.wait()
  // The ask was held back while the line connected. Once refused, it is started with its own
  // source, so it still counts as typed.
  expect(page.requests()).toMatchObject([{ said: 'keep listening', via: 'typed' }])
  expect(page.voice.lines).toHaveLength(1)
})

it('keeps the task that began while the service was about to refuse a hands-free conversation', async () => {
  const page = await openWindow()
  // Holds the connect open, so that "open Notes" can start a task before the refusal arrives.
  page.voice.outcome = null
  await page.ask('keep listening')
  await page.ask('open Notes')
  page.voice.lines[0]!.refuse()
  await page.wait()
  // When the refusal comes, `tryHandsFreeAsk` finds a task active and lets its own ask go, because
  // starting it would replace the newer one.
  expect(page.requests().map(({ said }) => said)).toEqual(['open Notes'])
})

it('lets an ended line finish its sentence, until the user stops it', async () => {
  const page = await openWithLine()
  // A drain cause lets the voice finish: the island clears at once while the session runs on. The
  // stop then has to reach a line that the slot no longer shows, through `cutDrainingVoice`.
  page.app.line.endRealtimeConvo('idle')
  expect(page.island().realtime).toBeNull()
  expect(page.line.session.stop).not.toHaveBeenCalled()
  page.stop()
  expect(page.line.session.stop).toHaveBeenCalledOnce()
})
