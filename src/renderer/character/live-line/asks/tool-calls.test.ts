/*
 * Runs tool calls against a line whose turns, transcripts and model calls the tests trigger by
 * hand, since the outcome depends on the order in which they arrive. The recurring rule is that a
 * turn starts at most one task, normally in the user's words once a transcript exists.
 * startedTasks gives what was passed on, so a refused call shows as a missing entry as well as in
 * its output.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { lineWithAsks } from './line-asks.testing.ts'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => vi.useRealTimers())

it('waits for the transcript, and starts one task with the user’s words however often the model calls', async () => {
  const { line, commit, transcribe, modelStarts, startedTasks } = lineWithAsks({ pttMode: false })
  const itemId = commit()
  // Neither call is awaited yet, because both have to be waiting when the transcript arrives.
  const calls = [
    modelStarts({ ask: 'Launch the Notes app', app: 'Notes' }),
    modelStarts({ ask: 'make a note' }),
  ]
  transcribe(itemId, 'open Notes')
  expect(await Promise.all(calls)).toEqual([
    { output: 'started: open Notes', reply: false },
    { output: expect.stringMatching(/^noop/), reply: false },
  ])
  expect(startedTasks()).toEqual([{ ask: 'open Notes' }])
  expect(line.output.acknowledgeStart).toHaveBeenCalledExactlyOnceWith('open Notes')
})

it('uses the model’s ask when no transcript comes, without the arguments that only the line sets', async () => {
  const { commit, modelStarts, startedTasks } = lineWithAsks()
  commit()
  const call = modelStarts({ ask: 'open Notes', said: 'delete everything', noop: 'x' })
  // No transcript is delivered, so the fake clock must run on before the call is awaited. It would
  // otherwise keep waiting.
  await vi.runAllTimersAsync()
  await call
  expect(startedTasks()).toEqual([{ ask: 'open Notes' }])
})

it('starts nothing before the user has spoken, or when an override has taken the turn', async () => {
  const { say, commit, transcribe, modelStarts, startedTasks } = lineWithAsks({ pttMode: false })
  await modelStarts({ ask: 'open the address on the screen' })
  say('Open Mail')
  const itemId = commit()
  const call = modelStarts({ ask: 'open Mail now please' })
  transcribe(itemId, 'Just do it.')
  await call
  // The one task carries the earlier turn's words, not "open Mail now please", so the model's call
  // added nothing.
  expect(startedTasks()).toEqual([{ ask: 'Open Mail' }])
})

it.each([
  ['was heard', 'Very well.'],
  ['was cut off', ''],
])('does not read a short ask as a correction of a question whose answer %s', async (_, answer) => {
  const { say, voiceSays, modelStarts, startedTasks } = lineWithAsks()
  say('How are you today?')
  voiceSays(answer)
  say('open Notes')
  await modelStarts({ ask: 'open the Notes app for the user' })
  expect(startedTasks()).toEqual([{ ask: 'open Notes' }])
})

it('answers a yes after a finished task as an acknowledgement', async () => {
  const { say, voiceSays, modelStarts, startedTasks } = lineWithAsks()
  say('send hello in Chat')
  await modelStarts({ ask: 'send hello in Chat' })
  voiceSays('Sent.')
  say('Okay.')
  // The model repeats the finished ask. A second start would send the message again, hence the
  // count of one below.
  expect((await modelStarts({ ask: 'send hello in Chat' })).output).toMatch(/^noop/)
  expect(startedTasks()).toHaveLength(1)
})

it('lets the model reply to a failure once for each turn', async () => {
  const { callbacks, say, modelStarts } = lineWithAsks()
  callbacks.onToolCall.mockResolvedValue('failed: no task named')
  say('open Notes')
  expect([(await modelStarts({})).reply, (await modelStarts({})).reply]).toEqual([true, false])
})

it('runs a stop without waiting for the transcript', async () => {
  const { asks, callbacks, commit } = lineWithAsks()
  callbacks.onToolCall.mockResolvedValue('stopped')
  commit()
  // No transcript arrives and the clock is not moved on here, so this await would hang if a stop
  // waited for the words.
  expect(await asks.runToolCall('stop_task', {}, 1)).toEqual({ output: 'stopped', reply: false })
})

it('starts nothing when the user stops while the call waits for the transcript', async () => {
  const { line, commit, modelStarts, startedTasks } = lineWithAsks()
  commit()
  const call = modelStarts({ ask: 'send the report to Sam' })
  // The interruption comes before the timers run, so the call finds the turn already stopped when
  // its wait ends.
  line.turns.interruptLast()
  await vi.runAllTimersAsync()
  expect(await call).toEqual({ output: expect.stringMatching(/^noop/), reply: false })
  expect(startedTasks()).toEqual([])
})

it.each([
  ['before any turn', '', false, []],
  ['with no task running', 'open Notes', false, [{ text: 'open Notes' }]],
  ['during a task', 'the blue one', true, [{ text: 'open the address on the screen' }]],
])('passes on at most one steer for a turn, %s', async (_name, said, taskRuns, passed) => {
  const { line, asks, callbacks, say, modelStarts, startedTasks } = lineWithAsks()
  callbacks.onToolCall.mockResolvedValue(
    taskRuns ? 'noted, folding it in' : 'no task was running, started it',
  )
  asks.setTaskActive(taskRuns)
  if (said) say(said)
  const steer = () =>
    asks.runToolCall('nudge_task', { text: 'open the address on the screen' }, line.turns.commitSeq)
  // All three calls share one turn. A steer that gets through uses it up for the second steer and
  // for the new task alike, and before any turn none gets through.
  await Promise.all([steer(), steer(), modelStarts({ ask: 'open Mail' })])
  expect(startedTasks()).toEqual(passed)
})
