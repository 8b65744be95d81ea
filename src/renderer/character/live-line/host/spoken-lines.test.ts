/*
 * Checks what the voice speaks when lines arrive before it has connected, and when typed words
 * arrive while it is speaking. Most tests hold the connection back, let the page park lines or
 * start timers, then connect by hand and compare what was spoken or narrated. The order matters:
 * whatever is parked, dropped or left to grow stale is settled before `connect()`, which flushes
 * the rest.
 */
import { expect, it } from 'vitest'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { openWindow } from '../../window/app.testing.ts'
import { openWithLine } from './line-window.testing.ts'
import { OPENER_AFTER_MS } from './spoken-lines.ts'

/**
 * The null outcome must be set before the ask, since the ask opens the line and the line has to
 * stay unconnected until a test calls `connect()`. The ask must be one that opens a line, or
 * `lines[0]` is undefined.
 */
async function askWhileConnecting(ask: string) {
  const page = await openWindow()
  page.voice.outcome = null
  await page.ask(ask)
  async function say(kind: 'ack' | 'answer', text: string) {
    page.send({ kind: 'say', line: { at: 0, kind, text } })
    await page.wait()
  }
  return { ...page, say, line: page.voice.lines[0]! }
}

// An acknowledgement survives the flush only as the last parked task line. Alone it has index 0 of
// 1 and is spoken; followed by "Notes is open." it has index 0 of 2 and is filtered out.
it.each([
  [[], ['On it.']],
  [['Notes is open.'], ['Notes is open.']],
])("after a typed ask's acknowledgement and the lines %j, it speaks %j", async (later, spoken) => {
  const page = await askWhileConnecting('open Notes')
  await page.say('ack', 'On it.')
  for (const text of later) await page.say('answer', text)
  page.line.connect()
  expect(page.line.spoken()).toEqual(spoken)
})

// Loop lines queue up even after their task has ended. Other lines without a task share one slot,
// where the second sentence would replace the first.
it.each([true, false])('speaks every sentence of a parked answer (task has ended: %s)', async (hasEnded) => {
  const page = await askWhileConnecting('capital of France')
  const sentences = ['It is Paris.', 'Paris lies on the Seine.']
  for (const text of sentences) page.send({ kind: 'say', line: { at: 0, kind: 'answer', text } })
  if (hasEnded) page.app.controller.task.setState({ active: false })
  await page.wait()
  page.line.connect()
  expect(page.line.spoken()).toEqual(sentences)
})

// The spoken form differs from the answer's text: a link shrinks to its host, and a list loses its
// heading and numbers. Comparing raw text would miss the match and repeat the answer.
it.each([
  ["It's open. The shop closes at ten tonight.", ["It's open.", 'The shop closes at ten tonight.']],
  ['See https://a.example/hours for the opening hours.', ['See a.example for the opening hours.']],
  ['You have two meetings:\n1. Standup\n2. Review', ['Standup. Review.']],
])('does not say the answer %j again when its ask ends', async (answer, lines) => {
  const page = await openWithLine()
  await page.hear('what do my notes say about it')
  for (const text of lines) page.send({ kind: 'say', line: { at: 0, kind: 'answer', text } })
  page.answer(answer)
  await page.end()
  expect(page.line.spoken()).toEqual(lines)
})

it.each(['a stop', 'a new ask'])('drops the parked lines after %s', async (what) => {
  const page = await askWhileConnecting('open Notes')
  await page.say('answer', 'Notes is open.')
  await (what === 'a stop' ? page.stop() : page.ask('open Calendar'))
  page.line.connect()
  expect(page.line.spoken()).toEqual([])
})

// Without a task there is one answer slot, so the later line overwrites the earlier. Mapping over
// all lines also proves that both calls shared one connection.
it('speaks only the last of the lines that were parked while no task ran', async () => {
  const page = await openWindow()
  page.voice.outcome = null
  await page.app.speech.speak('The first line.')
  await page.app.speech.speak('The second line.')
  page.voice.lines[0]!.connect()
  expect(page.voice.lines.map(({ spoken }) => spoken())).toEqual([['The second line.']])
})

// The opener is parked at 1500 ms. Connecting 5000 ms later exceeds its 3800 ms limit, and an
// acknowledgement clears it at once.
it.each([
  ['speaks an opener when the loop has said nothing', 0, false, 1],
  ['drops an opener that the connect outlasted', 5000, false, 0],
  ['drops the opener once the loop has spoken', 0, true, 0],
])('%s', async (_, connectMs, loopSpeaks, openers) => {
  const page = await askWhileConnecting('why is the sky blue during the day')
  await page.wait(OPENER_AFTER_MS + connectMs)
  if (loopSpeaks) await page.say('ack', 'Let me see.')
  page.line.connect()
  expect(page.line.session.narrate).toHaveBeenCalledTimes(openers)
})

it('opens no line for a typed workspace command', async () => {
  const page = await openWindow()
  await page.ask('list my workspaces')
  expect(page.voice.lines).toEqual([])
})

// One answer arrives before the connect and one after, so both the flush and the direct path must
// respect the hold.
it('does not speak over a hold that the page records itself', async () => {
  const page = await askWhileConnecting('open Notes')
  page.main.emit(IPC_DOMAIN.ptt, 'ptt:down', 'act')
  await page.say('answer', 'Notes is open.')
  page.line.connect()
  await page.say('answer', 'It has three notes.')
  expect(page.line.spoken()).toEqual([])
})

it.each([
  ['lets the user hear a voice that they have just picked', 2000, 1],
  ['says nothing in a picked voice once the connect took too long', 11_000, 0],
])('%s', async (_, connectMs, previews) => {
  const page = await openWindow()
  page.voice.outcome = null
  page.main.emit(IPC_DOMAIN.voice, 'realtime:voicePicked')
  await page.wait(connectMs)
  page.voice.lines[0]!.connect()
  expect(page.voice.lines[0]!.session.narrate).toHaveBeenCalledTimes(previews)
})

// The single "stop" in `said()` is the second one; the first was used up by the interrupt.
it('only stops the voice when "stop" is typed over an answer', async () => {
  const page = await openWithLine()
  page.line.session.speaking = true
  await page.ask('stop')
  expect(page.line.session.interrupt).toHaveBeenCalledWith({ reason: 'stop-voice' })
  page.line.session.speaking = false
  await page.ask('stop')
  expect(page.said()).toEqual(['stop'])
})

it('lets a typed "cancel" answer the question that the voice reads out', async () => {
  const page = await openWithLine()
  const answers: string[] = []
  // `push` returns the new length, so this claim accepts whatever text it gets.
  page.app.intake.claims.register('task-question', (text) => answers.push(text) > 0)
  page.line.session.speaking = true
  await page.ask('cancel')
  expect(answers).toEqual(['cancel'])
})
