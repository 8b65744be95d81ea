/*
 * Tests the computer-turn client end to end against the practice service. createClient signs in an
 * account, records the requests that pass through its fetchImpl and can put screenshots into the
 * frame store, and asking builds a message that shows them by id. Many cases follow how a
 * screenshot travels, as an upload that the turn refers to or inline in the turn, and what happens
 * when uploads are lost or forbidden. The others cover what a request carries, how turns fail or
 * are aborted, and the modes that are single calls.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { serviceForTests } from '../../../practice/service/service.testing.ts'
import { configOf, createTestClient, PASSWORD } from '../account/client.testing.ts'
import { createEdgeAccess } from './call-frame.ts'
import { createComputerConfigCache } from './computer-config.ts'
import {
  type ComputerTurnDeps,
  type ComputerTurnRequest,
  createComputerTurnClient,
} from './computer-turns.ts'
import { createFrameStore } from './frame-store.ts'

const service = serviceForTests()
const PATH = '/functions/v1/desktop-computer-turn'
const LONG_TEXT = 'This reply comes in many pieces. '.repeat(10)

beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}))
afterEach(() => vi.restoreAllMocks())

interface Sent {
  headers: Record<string, string>
  body: Record<string, unknown>
  bytes: number
}

/** Creates a signed-in client and records its requests. */
async function createClient(changes: Partial<ComputerTurnDeps> = {}) {
  await service.signUp('ada@example.com')
  const { auth } = createTestClient(service.port)
  await auth.signInWithPassword('ada@example.com', PASSWORD)
  const sent: Sent[] = []
  const frames = createFrameStore()
  const client = createComputerTurnClient({
    ...createEdgeAccess(configOf(service.port), auth),
    frames,
    frameUploadWaitMs: 60_000,
    // Records the request before it is sent, so refused and unanswered ones are counted too. A
    // test that passes its own fetchImpl replaces this one, and sent then stays empty.
    fetchImpl(input, init) {
      const body = String(init?.body)
      sent.push({
        headers: init?.headers as Record<string, string>,
        body: JSON.parse(body),
        bytes: body.length,
      })
      return fetch(input, init)
    },
    ...changes,
  })!
  const putScreenshot = (megabytes = 0.01) => {
    // The filler contains the number of requests so far, so pictures put at different stages
    // differ. Two of the same size with no request between them have equal bytes.
    const bytes = Buffer.alloc(megabytes * 1_000_000, `screenshot ${sent.length}`)
    bytes.writeUInt32BE(0x89504e47)
    return frames.putFrame(bytes, { askId: 'ask' })
  }
  return { client, sent, frames, putScreenshot }
}

const asking = (...ids: string[]) => ({
  messages: [
    {
      role: 'user' as const,
      content: [{ type: 'text', text: 'Look.' }, ...ids.map((id) => ({ type: 'frame', id }))],
    },
  ],
})

it('sends a large screenshot once and refers to it afterwards', async () => {
  const { client, sent, putScreenshot } = await createClient()
  // The reply to this first turn confirms that the backend honours references to frames, which the
  // turns below make use of.
  expect(await client.turn(asking())).toMatchObject({ success: true, edgeCaps: { frameRefs: true } })
  const screenshot = putScreenshot(3)
  client.prepareFrame(screenshot)
  for (let turn = 0; turn < 3; turn++)
    expect(await client.turn(asking(screenshot))).toMatchObject({
      success: true,
      frames: { inline: 0, refs: 1, stubs: 0 },
      timings: { model: expect.any(Number) },
    })
  // Five requests: the turn without a picture, the upload, which alone exceeds 2000 bytes, and
  // three turns that merely refer to it.
  expect(sent.map(({ bytes }) => bytes > 2000)).toEqual([false, true, false, false, false])
})

it('refers to a screenshot already in the first turn when the config allows it', async () => {
  const config = createComputerConfigCache({ ...configOf(service.port), getAccessToken: async () => null })
  const { client, putScreenshot } = await createClient({ initialEdgeCaps: config.edgeCaps })
  // The client exists before this fetch. It was given edgeCaps as a function and not as a value,
  // so it can still see what the fetch brings.
  await config.refresh()
  expect(await client.turn(asking(putScreenshot()))).toMatchObject({ success: true, frames: { refs: 1 } })
})

it('sends inline pictures when the backend has lost the uploads', async () => {
  const { client, sent, frames, putScreenshot } = await createClient()
  await client.turn(asking())
  const screenshot = putScreenshot()
  await client.turn(asking(screenshot))
  // Of the two references passed, the empty one is not counted as released.
  expect(await client.releaseFrames([frames.liveReference(screenshot)!.ref, ''])).toBe(1)
  expect(await client.releaseFrames([])).toBe(0)
  // Emptied so that the counts below begin after the uploads are gone.
  sent.length = 0
  expect(await client.turn(asking(screenshot))).toMatchObject({
    success: true,
    frames: { inline: 1, refs: 0 },
  })
  // Recovering from the loss takes two requests within one turn, and the caller sees only the
  // successful result.
  expect(sent).toHaveLength(2)
  await client.turn(asking(screenshot, putScreenshot()))
  // This turn takes a single request although it shows a new picture, so nothing was uploaded
  // ahead of it.
  expect(sent).toHaveLength(3)
})

it('returns no thinking to the model once a picture before it has been left out', async () => {
  const { client, frames, putScreenshot } = await createClient()
  const first = putScreenshot()
  const messages: ComputerTurnRequest['messages'] = asking(first).messages
  const take = async () => {
    const reply = await client.stream({ messages, ask: 'press Save' }, {})
    expect(reply).toMatchObject({ success: true })
    return reply.content as { type: string; id: string }[]
  }
  const answer = (content: { type: string; id: string }[]) => {
    // The result needs the id of the tool call, so this relies on the model's reply ending with
    // one.
    const result = { type: 'tool_result', tool_use_id: content.at(-1)!.id, content: '{"ok":true}' }
    messages.push({ role: 'assistant', content }, { role: 'user', content: [result] })
  }
  // Looks at what reached the model in its latest request, not at the messages the client was
  // given, which keep their thinking throughout.
  const thinkingSent = () =>
    service.model
      .requests()
      .at(-1)!
      .body.messages.flatMap(({ content }) => content.filter(({ type }) => type === 'thinking'))
  answer(await take())
  answer(await take())
  // The second request carries the first reply with its thinking. The second reply is in the
  // messages by now but has not been sent yet.
  expect(thinkingSent()).toHaveLength(1)
  frames.markSent(first, 'gone')
  // Two earlier replies go into this turn, and the thinking of neither may reach the model.
  answer(await take())
  expect(thinkingSent()).toHaveLength(0)
  // The screen shows the picture again.
  putScreenshot()
  await take()
  // A new screenshot must not bring the thinking back: what was once left out stays out in later
  // turns.
  expect(thinkingSent()).toHaveLength(0)
})

it('sends inline pictures as soon as an upload is forbidden', async () => {
  const { client, putScreenshot } = await createClient()
  await client.turn(asking())
  const uploaded = putScreenshot()
  expect(await client.turn(asking(uploaded))).toMatchObject({ frames: { refs: 1 } })
  // Only one request is refused, the upload of the second picture. The turn still succeeds, but
  // the first picture goes inline as well, although its upload had worked.
  await service.control.begin({ path: PATH, answer: 403, times: 1 })
  const both = asking(uploaded, putScreenshot())
  expect(await client.turn(both)).toMatchObject({ success: true, frames: { inline: 2, refs: 0 } })
})

it('sends the device id and no user id when nobody is signed in', async () => {
  const { client, sent } = await createClient({ getAccessToken: async () => null })
  // A user id is given on purpose. Without a token it has to be dropped, while the device id goes
  // out.
  await client.turn({ ...asking(), distinctId: 'device', userId: 'someone' })
  expect(sent[0]!.body).toMatchObject({ distinctId: 'device' })
  expect(sent[0]!.body).not.toHaveProperty('userId')
})

it('uploads nothing more once an upload was forbidden', async () => {
  const { client, sent, putScreenshot } = await createClient()
  await client.turn(asking())
  await service.control.begin({ path: PATH, answer: 403, times: 1 })
  for (const frame of [putScreenshot(), putScreenshot()])
    expect(await client.turn(asking(frame))).toMatchObject({ success: true, frames: { inline: 1 } })
  // A body with frames is an upload. The second request is the refused one, and the two turns
  // after it go out without another attempt.
  expect(sent.map(({ body }) => 'frames' in body)).toEqual([false, true, false, false])
})

it('recognises a forbidden upload by its status alone', async () => {
  // This refusal is a long page and not JSON, so it names no kind of error and leaves the client
  // only the status to go by.
  const gateway = vi.fn(async () => new Response('<p>'.repeat(10_000), { status: 403 }))
  const { client, putScreenshot } = await createClient({
    // Only requests whose body contains the word upload in quotes are refused. Turns still reach
    // the practice service.
    fetchImpl: (address, init) =>
      String(init?.body).includes('"upload"') ? gateway() : fetch(address, init),
  })
  await client.turn(asking())
  // Different sizes make these two different pictures, so a single upload attempt means that the
  // client gave up after the first.
  for (const megabytes of [0.01, 0.02]) await client.turn(asking(putScreenshot(megabytes)))
  expect(gateway).toHaveBeenCalledOnce()
})

it('announces the turn’s capabilities, and identifies the caller only by the token', async () => {
  const { client, sent } = await createClient()
  // The unknown capability, config, distinctId and auth_user_id must not go out, since the token
  // already identifies the caller. The empty site does go out, and v1Tools appears in the body
  // although it is not given here.
  const request = {
    ...asking(),
    caps: ['axChain1', 'v1Tools1', 'unheardOf1'],
    config: true,
    distinctId: 'device',
    auth_user_id: 'someone',
    askId: 'ask-1',
    site: '',
  }
  // A line break in a header's value could begin another header, so this claudeModel must not be
  // sent at all.
  const headers = { model: 'best', claudeModel: 'claude\r\nx: y' }
  const texts: string[] = []
  service.model.queue({ kind: 'hands', text: LONG_TEXT })
  const reply = await client.stream(request, { headers, onText: (_delta, full) => texts.push(full) })
  expect(reply).toMatchObject({ success: true, stopReason: 'end_turn', edgeCaps: { frameRefs: true } })
  expect(texts.length).toBeGreaterThan(5)
  // onText passes the whole text so far with each piece, so its last call must match the text in
  // the final reply.
  expect(reply.content).toMatchObject([{ type: 'thinking' }, { type: 'text', text: texts.at(-1) }])

  const [{ body, headers: given }] = sent as [Sent]
  expect(Object.keys(body).sort()).toEqual(['askId', 'caps', 'messages', 'site', 'v1Tools'])
  // The one loop capability that was asked for comes first, then the five that each turn requests,
  // then the one for the caller's tools.
  expect(body.caps).toEqual([
    'axChain1',
    'frameRefs1',
    'stageTimings1',
    'launchAny1',
    'confirmDestructive1',
    'axRowState1',
    'v1Tools1',
  ])
  expect(given).toMatchObject({ 'x-jarn-model': 'best', 'x-jarn-ask': 'ask-1', Accept: 'text/event-stream' })
  expect(given).not.toHaveProperty('x-jarn-claude-model')
})

it.each([
  [
    { answer: 429, retryAfterMs: 2000 },
    { status: 429, kind: 'over_request_rate_limit', retryAfterMs: 2000 },
  ],
  [{ answer: 'nothing' as const }, { status: 0, timedOut: true }],
  [{ answer: 'cut' as const }, { status: 0, kind: 'network' }],
])('reports how a turn failed: %j', async (outage, failure) => {
  const { client } = await createClient()
  await service.control.begin({ path: PATH, ...outage })
  // The unanswered turn has to run into its limit, so that limit is short. The other failures get
  // 5 seconds, so that they are not reported as timeouts.
  const timeoutMs = outage.answer === 'nothing' ? 200 : 5000
  expect(await client.turn(asking(), { timeoutMs })).toMatchObject({ success: false, ...failure })
})

it('uses the default timeout when the given one is not a number', async () => {
  const { client } = await createClient()
  // A timer set to NaN fires almost at once, so passing the value on would end the turn before its
  // answer.
  expect(await client.turn(asking(), { timeoutMs: Number.NaN })).toMatchObject({ success: true })
})

it('aborts a streamed turn when the caller does', async () => {
  const { client } = await createClient()
  const caller = new AbortController()
  service.model.queue({ kind: 'hands', text: LONG_TEXT, fault: 'stall' })
  // The caller aborts at the first piece of text. What had arrived by then still comes back as
  // content, next to the flags for the failure.
  const reply = await client.stream(asking(), { signal: caller.signal, onText: () => caller.abort() })
  expect(reply).toMatchObject({
    success: false,
    aborted: true,
    streamFailed: true,
    content: [{ type: 'thinking' }, { text: expect.stringMatching(/^This/) }],
  })
})

it('stops reading an oversized answer', async () => {
  // One byte more than eight million is already too much. A turn reports that as its kind, a
  // single-call mode as its error.
  const { client } = await createClient({ fetchImpl: async () => new Response(' '.repeat(8_000_001)) })
  expect(await client.turn(asking())).toMatchObject({ success: false, kind: 'reply_too_large' })
  expect(await client.plan({})).toEqual({ status: 0, body: {}, error: 'reply_too_large' })
})

it('sends each mode as a single call and returns its status and body', async () => {
  const { client, sent } = await createClient()
  // The practice service knows none of these modes, and its 400 shows that a refusal's status and
  // body reach the caller.
  for (const mode of ['plan', 'verify', 'generate'] as const)
    expect(await client[mode]({ ask: 'Hello', userId: 'x' })).toMatchObject({
      status: 400,
      body: { kind: 'unknown_mode', message: expect.stringContaining(mode) },
    })
  // The client adds the mode, turns streaming off and drops the user id that was passed.
  expect(sent[0]!.body).toEqual({ ask: 'Hello', mode: 'plan', stream: false })
  await service.control.begin({ path: PATH, answer: 'nothing' })
  expect(await client.plan({}, { timeoutMs: 50 })).toEqual({ status: 0, body: {}, error: 'timeout' })
})

it('has no client without a backend', () => {
  // The port is never contacted, because without an address or a key no client is created.
  const deps = { ...configOf(1), frames: createFrameStore(), getAccessToken: async () => null }
  expect(createComputerTurnClient({ ...deps, supabaseUrl: '' })).toBeNull()
  expect(createComputerTurnClient({ ...deps, supabaseAnonKey: '' })).toBeNull()
})
