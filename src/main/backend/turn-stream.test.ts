/*
 * Checks that readTurnStream rebuilds a model's message from server-sent events. The tests share
 * one list of events that lacks the closing message_stop. What a test appends to it decides
 * between a whole answer and a partial one, while the assembled content stays the same.
 */
import { expect, it, vi } from 'vitest'
import { readTurnStream } from './turn-stream.ts'

const event = (type: string, data: object) =>
  `event: ${type}\r\ndata: ${JSON.stringify({ type, ...data })}\r\n\r\n`
const delta = (index: number, type: string, data: object) =>
  event('content_block_delta', { index, delta: { type, ...data } })
const stop = (index: number) => event('content_block_stop', { index })

/**
 * Some events must leave no trace: a delta for block 9, which never started, a meta event that
 * holds a list, and data that is not JSON. Block 3 gets no stop event but keeps its text.
 */
const EVENTS = [
  event('message_start', { message: { model: 'm', usage: { input_tokens: 3, output_tokens: 0 } } }),
  event('content_block_start', { index: 0, content_block: { type: 'thinking', thinking: '' } }),
  delta(0, 'thinking_delta', { thinking: 'Hm' }),
  delta(0, 'signature_delta', { signature: 's' }),
  stop(0),
  event('content_block_start', { index: 1, content_block: { type: 'text', text: '' } }),
  delta(1, 'text_delta', { text: 'I will ' }),
  delta(1, 'text_delta', { text: 'click.' }),
  delta(9, 'text_delta', { text: 'lost' }),
  stop(1),
  event('content_block_start', { index: 2, content_block: { type: 'tool_use', id: 't', name: 'computer' } }),
  delta(2, 'input_json_delta', { partial_json: '{"x":' }),
  delta(2, 'input_json_delta', { partial_json: '5}' }),
  stop(2),
  event('content_block_start', { index: 3, content_block: { type: 'text', text: 'Later' } }),
  delta(3, 'text_delta', { text: '.' }),
  'event: jarn_meta\ndata: [1]\n\n',
  'event: jarn_meta\ndata: {"timings":{"model":1}}\n\n',
  'data: no JSON\n\n',
  event('message_delta', { delta: { stop_reason: 'tool_use' }, usage: { output_tokens: 7 } }),
]
/**
 * The tool's input is parsed from its two joined pieces when the block stops.
 */
const CONTENT = [
  { type: 'thinking', thinking: 'Hm', signature: 's' },
  { type: 'text', text: 'I will click.' },
  { type: 'tool_use', id: 't', name: 'computer', input: { x: 5 } },
  { type: 'text', text: 'Later.' },
]

it('assembles the message and reports its progress', async () => {
  // An observer's error is swallowed, so this listener still gets the second piece.
  const onText = vi.fn(() => {
    throw new Error('a listener that fails')
  })
  const onBlock = vi.fn()
  const stream = new Response([...EVENTS, event('message_stop', {})].join(''))
  expect(await readTurnStream(stream, 10_000, { onText, onBlock })).toEqual({
    success: true,
    content: CONTENT,
    stopReason: 'tool_use',
    model: 'm',
    usage: { input_tokens: 3, output_tokens: 7 },
    timings: { model: 1 },
  })
  // Only the first text block, index 1, is reported here; the delta of block 3 is not.
  expect(onText.mock.calls).toEqual([
    ['I will ', 'I will '],
    ['click.', 'I will click.'],
  ])
  // The time is left out because it differs from run to run.
  expect(onBlock.mock.calls.map(([index, type, name, , phase]) => [index, type, name, phase])).toEqual([
    [0, 'thinking', undefined, 'start'],
    [0, 'thinking', undefined, 'stop'],
    [1, 'text', undefined, 'start'],
    [1, 'text', undefined, 'stop'],
    [2, 'tool_use', 'computer', 'start'],
    [2, 'tool_use', 'computer', 'stop'],
    [3, 'text', undefined, 'start'],
    [-1, 'message_stop', undefined, 'stop'],
  ])
})

// The error event ends the read, so the message_stop after it cannot make the answer whole.
it.each([
  ['ends early', ''],
  ['reports an error', event('error', { error: { type: 'overloaded_error' } }) + event('message_stop', {})],
])('returns the partial message of a stream that %s', async (_name, end) => {
  const reply = await readTurnStream(new Response(EVENTS.join('') + end), 10_000, {})
  expect(reply).toMatchObject({ success: false, streamFailed: true, content: CONTENT })
  expect(reply.kind).toBe(end ? 'overloaded_error' : undefined)
})

it('reads a last event whose closing blank line is missing', async () => {
  // readEvents feeds one more line feed at the end, which completes this event. The event has no
  // name, so its type comes from the data.
  const body = `${EVENTS.join('')}data: {"type":"message_stop"}\n`
  expect(await readTurnStream(new Response(body), 10_000, {})).toMatchObject({ success: true })
})
