/*
 * Tests how asks that arrive as text get onto the line, using a line whose channel records what is
 * sent. The return value tells whether an ask was taken, and the sent items tell what the voice
 * model would see and in which order.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { lineWithAsks } from './line-asks.testing.ts'

beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}))

it('sends an ask’s context block as its own item first, and requests one reply', () => {
  const { line, asks, items } = lineWithAsks()
  expect(asks.askText('What is this? [screen]\napps open: Notes')).toBe(true)
  expect(items()).toEqual(['user: [screen]\napps open: Notes', 'user: What is this?'])
  expect(line.record.turns).toMatchObject([{ role: 'user', text: 'What is this?' }])
  expect(line.output.requestResponse).toHaveBeenCalledExactlyOnceWith('text-ask')
})

it('sends the hint for a repeat before the user’s own words', () => {
  const { asks, voiceSays, items } = lineWithAsks()
  voiceSays('It is in Lima.')
  // "Say that again" is screened as "say", which sends its hint during screening and then lets the
  // words follow.
  asks.askText('say that again')
  expect(items()).toEqual([expect.stringMatching(/^user: \[reply\]/), 'user: say that again'])
})

it('declines an ask during a task, on a closed channel, or when it is only context', () => {
  const { asks, dataChannel, sent } = lineWithAsks()
  expect(asks.askText('[now] Monday')).toBe(false)
  asks.setTaskActive(true)
  expect(asks.askText('hello there')).toBe(false)
  asks.setTaskActive(false)
  dataChannel.readyState = 'closed'
  expect(asks.askText('hello there')).toBe(false)
  // Checked once at the end, so no refusal may have sent even a part of its ask.
  expect(sent).toEqual([])
})

it('takes a typed key without sending it', () => {
  const { asks, sent } = lineWithAsks()
  // True means taken, not sent: the caller must not try the text elsewhere.
  expect(asks.askText(`use ghp_${'aB3'.repeat(12)}`)).toBe(true)
  expect(sent).toEqual([])
})

it('only requests the reply for words that the line has just heard', () => {
  const { line, asks, say, items } = lineWithAsks()
  say('How are  you?')
  // The extra space, the capital and the context block do not count in the comparison.
  expect(asks.answerTurn('how are you? [now] Monday')).toBe('heard')
  expect(items()).toEqual([])
  expect(line.output.requestResponse).toHaveBeenCalledExactlyOnceWith('loop-chat')
  expect(asks.answerTurn('Who are you?')).toBe('asked')
  expect(items()).toEqual(['user: Who are you?'])
})
