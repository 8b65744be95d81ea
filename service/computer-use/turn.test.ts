/*
 * Sends whole turns through a test service and checks the replies, the errors and what the model
 * was sent. A few controls rendered as text stand for the screen, so an expected tool call can be
 * traced to a label and its index. The helper that posts a body adds a signed-in user's token, and
 * the one built on it adds the screen and reads the JSON. Tests that need a reply of a certain
 * kind queue it on the service's model first.
 */
import { expect, it } from 'vitest'
import { serviceForTests } from '../../practice/service/service.testing.ts'
import type { FrameReply, TurnReply } from '../../src/shared/backend/protocol/computer-turn.ts'
import { axViewOf, renderAxView } from '../../src/shared/desktop/accessibility-view.ts'

const service = serviceForTests()
const PATH = '/functions/v1/desktop-computer-turn'
const PNG = 'iVBORw0KGgo='

/**
 * The indexes have gaps so that a call has to carry the index of the control and not its place in
 * the list: Save is third but has index 7.
 */
const CONTROLS = renderAxView(
  axViewOf([
    { index: 3, tag: 'textfield', label: 'Search' },
    { index: 4, tag: 'textarea', label: 'Message' },
    { index: 7, tag: 'button', label: 'Save' },
  ]),
)
const SCREEN = { role: 'user', content: [{ type: 'text', text: CONTROLS }] }

const post = async (body: object, headers?: Record<string, string>) =>
  service.call(PATH, { token: await service.token(), body, headers })
/**
 * The body is spread last, so a test that passes its own messages replaces the default screen.
 */
const turn = async (body: object) =>
  (await post({ messages: [SCREEN], ...body })).json() as Promise<TurnReply>

// The two cases with cmd+s differ only in the toolset flag: by default the key tool of the
// computer toolset is called, and with false the service's own act_sequence. Print is on no
// control, so that task ends as unresolved.
it.each<[string, object, object]>([
  ['press Save', {}, { name: 'act_sequence', input: { steps: [{ op: 'ax_click', index: 7 }] } }],
  [
    'send hi in Chat',
    {},
    {
      input: {
        steps: [
          { op: 'ax_type', index: 4, text: 'hi' },
          { op: 'key', text: 'return' },
        ],
      },
    },
  ],
  ['press cmd+s', {}, { name: 'key', toolset_name: 'computer' }],
  ['press cmd+s', { toolset: false }, { name: 'act_sequence' }],
  ['press Print', {}, { name: 'finish', input: { unresolved: true } }],
])('relays the task "%s" %j and returns the tool call', async (ask, more, call) => {
  expect(await turn({ ask, ...more })).toMatchObject({
    success: true,
    stopReason: 'tool_use',
    content: [{ type: 'thinking' }, call],
  })
})

it.each([
  ['{"ok":true}', { wrap_up: 'Done: press Save.' }],
  ['{"ok":false}', { wrap_up: '{"ok":false}', unresolved: true }],
])('finishes after the result %s', async (status, input) => {
  const { content } = await turn({ ask: 'press Save' })
  // The tool call is the last block of the reply, after the thinking, and a result must carry the
  // id of the call it answers.
  const result = { type: 'tool_result', tool_use_id: content.at(-1)!.id, content: status }
  const messages = [SCREEN, { role: 'assistant', content }, { role: 'user', content: [result] }]
  expect((await turn({ ask: 'press Save', messages })).content).toMatchObject([
    { type: 'thinking' },
    { name: 'finish', input },
  ])
})

it('replaces a frame reference by its picture, for its owner only', async () => {
  const { ref } = (await (
    await post({ frames: { op: 'upload', mediaType: 'image/png', data: PNG } })
  ).json()) as FrameReply
  // The upload returned only a reference, and the message carries that in place of the picture.
  const result = {
    type: 'tool_result',
    tool_use_id: 'a',
    content: [{ type: 'image', source: { type: 'frame_ref', ref } }],
  }
  const messages = [
    SCREEN,
    { role: 'assistant', content: [{ type: 'tool_use', id: 'a', name: 'screenshot', input: {} }] },
    { role: 'user', content: [result] },
  ]
  expect(await turn({ messages })).toMatchObject({ success: true })
  // Message 2 holds the tool result. The model must get the picture's data there, since it knows
  // nothing of the reference.
  expect(service.model.requests()[0]!.body.messages[2]!.content).toMatchObject([
    { content: [{ source: { type: 'base64', media_type: 'image/png', data: PNG } }] },
  ])

  // The same messages fail for a second account, because a reference is looked up together with
  // the user who asks.
  const { access_token: token } = await service.signUp('bob@example.com')
  expect(await (await service.call(PATH, { token, body: { messages } })).json()).toMatchObject({
    kind: 'frame_not_found',
  })
  // Without a token there is no user whose pictures could be released.
  expect((await service.call(PATH, { body: { frames: { op: 'release', refs: [ref] } } })).status).toBe(403)
})

it.each([
  [
    'an unanswered tool call',
    [SCREEN, { role: 'assistant', content: [{ type: 'tool_use', id: 'a' }] }, SCREEN],
    'has no result',
  ],
  [
    'a picture of another type',
    [
      {
        role: 'user',
        content: [{ type: 'image', source: { type: 'base64', media_type: 'image/webp', data: PNG } }],
      },
    ],
    'not image/webp',
  ],
  ['a frame placeholder', [{ role: 'user', content: [{ type: 'frame', id: 'fr_1' }] }], 'unknown type'],
])("passes on the model's rejection of %s", async (_, messages, reason) => {
  expect(await turn({ messages })).toMatchObject({
    kind: 'model_rejected',
    message: expect.stringContaining(reason),
  })
})

it('ends a stream with the envelope before the stop, a cut one with an error, and a rate limit with its wait', async () => {
  // The queued replies are used in order, one for each of the three requests below.
  service.model.queue(
    { kind: 'hands' },
    { kind: 'hands', fault: 'cut' },
    { kind: 'hands', status: 429, retryAfterSeconds: 2 },
  )
  const stream = () => post({ messages: [SCREEN] }, { accept: 'text/event-stream' })
  // Collects just the event names: the lookbehind leaves out the "event: " prefix, and the m flag
  // lets it match at each line.
  const events = async () => (await (await stream()).text()).match(/(?<=^event: )\w+/gm)
  expect((await events())?.slice(-2)).toEqual(['jarn_meta', 'message_stop'])
  expect((await events())?.slice(-2)).toEqual(['content_block_stop', 'error'])
  // Though the request accepts a stream, the limit arrives before the first event, so it can still
  // be a plain 429 with JSON. The wait of 2 seconds is passed on as 2000 ms.
  const limited = await stream()
  expect([limited.status, await limited.json()]).toMatchObject([429, { retryAfterMs: 2000 }])
})
