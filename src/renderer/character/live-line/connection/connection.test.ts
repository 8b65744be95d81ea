/*
 * Covers the connection from the offer to the events that follow it: the rewrite of the Opus
 * parameters, the explanation of a refused offer, the sending of events and the dispatch of
 * incoming ones. The dispatcher tests feed server events through a fake line and check which
 * response or turn they are credited to, above all when events of a cancelled one arrive late.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { textItemEvent } from '../../../../shared/voice/realtime/client-events.ts'
import type { ServerEvent } from '../../../../shared/voice/realtime/server-events.ts'
import { fakeLine } from '../line.testing.ts'
import { RESPONSE_ACK_TIMEOUT_MS } from '../state/response-slot.ts'
import { dispatchMessage } from './dispatch.ts'
import { sdpFailure } from './failures.ts'
import { preferHighQualityOpusSdp } from './opus-sdp.ts'

// Restored here and not in the test, so that a failing test cannot leave fake timers to the next
// one.
afterEach(() => vi.useRealTimers())

const OPUS = 'a=rtpmap:111 opus/48000/2'
const RATES = 'maxplaybackrate=48000;sprop-maxcapturerate=48000;maxaveragebitrate=64000'
const WANTED = `a=fmtp:111 minptime=10;useinbandfec=1;usedtx=0;${RATES}`

// The rows pin what the rewrite must preserve. A known parameter changes in place whatever its
// case, foreign ones such as stereo stay, and the empty part between two semicolons goes. An added
// line takes the offer's own line ending, and payload 11 must not be mistaken for 111.
it.each([
  [
    'extends the parameters',
    `${OPUS}\r\na=fmtp:111 minptime=10;useinbandfec=1\r\n`,
    `${OPUS}\r\n${WANTED}\r\n`,
  ],
  [
    'overwrites a parameter in place',
    `${OPUS}\na=fmtp:111 USEDTX=1; stereo=1;;cbr`,
    `${OPUS}\na=fmtp:111 usedtx=0;stereo=1;cbr;minptime=10;useinbandfec=1;${RATES}`,
  ],
  ['adds the line with CRLF', `${OPUS}\r\na=fmtp:11 x=1\r\n`, `${OPUS}\r\n${WANTED}\r\na=fmtp:11 x=1\r\n`],
  ['adds the line with LF', `${OPUS}\nm=application\n`, `${OPUS}\n${WANTED}\nm=application\n`],
  ['leaves an offer without Opus', 'a=rtpmap:0 PCMU/8000\r\n', 'a=rtpmap:0 PCMU/8000\r\n'],
])('the offer rewrite %s', (_, offer, expected) => {
  expect(preferHighQualityOpusSdp(offer)).toBe(expected)
})

// A wait of 900 seconds is cut to 300, and an unreadable one becomes 20. Several rows share status
// 429, so the error's message or type must tell a passing limit from a terminal one.
it.each([
  [500, '<html>', '', { message: 'Voice connection failed (HTTP 500)', retryAfterMs: 0, terminal: false }],
  [429, {}, '900', { message: 'Voice is rate-limited. Try again in 300s', retryAfterMs: 300_000 }],
  [429, {}, 'soon', { message: 'Voice is rate-limited. Try again in 20s', retryAfterMs: 20_000 }],
  [
    429,
    { message: 'Concurrent limit' },
    '',
    { message: expect.stringMatching(/^Too many/), terminal: false },
  ],
  [
    404,
    { code: 'model_not_found' },
    '',
    { message: expect.stringContaining('JARN_VOICE_MODEL'), terminal: true },
  ],
  [429, { type: 'insufficient_quota' }, '', { message: expect.stringMatching(/credit/), terminal: true }],
  [
    403,
    { message: 'Country, region, or territory not supported' },
    '',
    { code: 'unsupported_country_region_territory', terminal: true },
  ],
])('explains a refused offer: %i %j', async (status, error, retryAfter, expected) => {
  // A string stands for a body that is not JSON, which must still give a message, built from the
  // status.
  const body = typeof error === 'string' ? error : JSON.stringify({ error })
  const reply = new Response(body, { status, headers: { 'retry-after': retryAfter } })
  expect(await sdpFailure(reply)).toMatchObject(expected)
})

it('reports an event as lost when it is too large, the send throws or the channel is closed', () => {
  const { line, dataChannel, sent } = fakeLine()
  // Fewer characters than the limit, but more bytes.
  expect(line.channel.send(textItemEvent('user', 'é'.repeat(140_000)))).toBe(false)
  // In UTF-8 each "é" takes two bytes, so the refused text has 280,000 bytes and this one 140,000.
  // The limit must lie between them.
  expect(line.channel.send(textItemEvent('user', 'e'.repeat(140_000)))).toBe(true)
  // Throws only once, so the last refusal below comes from the channel's state and not from this
  // mock.
  vi.spyOn(dataChannel, 'send').mockImplementationOnce(() => {
    throw new Error('the send queue is full')
  })
  expect(line.channel.send({ type: 'response.create' })).toBe(false)
  dataChannel.readyState = 'closing'
  expect(line.channel.send({ type: 'response.create' })).toBe(false)
  expect(sent).toHaveLength(1)
})

describe('the dispatcher', () => {
  const created = (id: string): ServerEvent => ({ type: 'response.created', response: { id } })
  const done = (id: string): ServerEvent => ({ type: 'response.done', response: { id, status: 'completed' } })
  // The response's id doubles as its words, so the collected text shows whose words got through.
  const says = (id: string): ServerEvent => ({
    type: 'response.output_audio_transcript.delta',
    response_id: id,
    item_id: 'item',
    delta: id,
  })
  const hears = (item_id: string, delta: string): ServerEvent => ({
    type: 'conversation.item.input_audio_transcription.delta',
    item_id,
    delta,
  })

  it('ignores malformed and unknown messages', () => {
    const { line } = fakeLine()
    // The last message has a known type but no response, and must not occupy the slot.
    for (const message of ['{', 'null', '{"type":"rate_limits.updated"}', '{"type":"response.created"}'])
      dispatchMessage(line, message)
    expect(line.slot.busy).toBe(false)
  })

  it.each([true, false])(
    'keeps a cancelled response from being taken for the next one (acknowledged before the cancel: %s)',
    (acknowledged) => {
      const { line, receive } = fakeLine()
      const said: string[] = []
      line.channel.on('response.output_audio_transcript.delta', ({ delta }) => said.push(delta))
      line.slot.take('reply')
      if (acknowledged) receive(created('old'))
      line.slot.cancel()
      line.slot.take('read-aloud')
      // Here the old response is acknowledged only after the next one has been requested, so its
      // id must not be given to the new request.
      if (!acknowledged) receive(created('old'))

      receive(says('old'), done('old'), created('new'), says('new'))
      expect(said).toEqual(['new'])
      expect(line.slot.active).toMatchObject({ id: 'new', kind: 'read-aloud' })

      // Records the state at the moment of the call: the slot must be free before the output
      // drains, or the next queued item could not take it.
      line.output.drain.mockImplementation(() => said.push(`drained while busy=${line.slot.busy}`))
      receive(done('new'))
      expect(said.at(-1)).toBe('drained while busy=false')
    },
  )

  it('does not drop a later response when a cancelled request was never acknowledged', () => {
    vi.useFakeTimers()
    const { line, receive } = fakeLine()
    line.slot.take('reply')
    line.slot.cancel()
    // One millisecond past the timeout, the line stops expecting the cancelled request's
    // acknowledgement, so the next created response counts as a new one.
    vi.advanceTimersByTime(RESPONSE_ACK_TIMEOUT_MS + 1)
    receive(created('later'))
    expect(line.slot.active?.id).toBe('later')
  })

  it('drops the late words of an interrupted turn, and starts the next partial afresh', () => {
    const { line, receive, callbacks } = fakeLine()
    receive({ type: 'input_audio_buffer.committed', item_id: 'a' }, hears('a', 'open'))
    line.turns.interruptLast()
    receive(hears('a', ' Notes'), hears('b', 'what'), hears('b', ' time'))
    // Partials grow within one item, so "what" and " time" give "what time". The late " Notes" is
    // missing, and "open" is not carried over into item b.
    expect(callbacks.onUserPartial.mock.calls.flat()).toEqual(['open', 'what', 'what time'])
  })
})
