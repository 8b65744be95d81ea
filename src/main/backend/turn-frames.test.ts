/*
 * Checks how inflateFrames replaces screenshots by pictures, references or stubs. The tests share
 * one frame store, which remembers the form a frame was sent in, so they take new pictures from
 * put to start without such a form. The helper place runs one turn and reduces the sent messages
 * to a list of forms. Repeated calls with the same frames act as successive turns.
 */
import { expect, it, vi } from 'vitest'
import type { TurnMessage } from '../../shared/backend/protocol/computer-turn.ts'
import { createFrameStore, type UploadFrame } from './frame-store.ts'
import { inflateFrames } from './turn-frames.ts'

const frames = createFrameStore()
let pictures = 0

/** A new picture of a hundred characters. */
function put(): string {
  // The counter makes the bytes differ. Three header bytes and 72 more are 75, which Base64 turns
  // into 75 / 3 * 4 = 100 characters, the unit behind the budgets below.
  pictures += 1
  return frames.putFrame(Buffer.concat([Buffer.from([0xff, 0xd8, 0xff]), Buffer.alloc(72, `${pictures} `)]), {
    askId: 'ask',
  })
}

const noUpload: UploadFrame = () => Promise.reject(new Error('no references are taken'))

const message = (...ids: string[]): TurnMessage => ({
  role: 'user',
  content: ids.map((id) => ({ type: 'frame', id })),
})

async function place(
  messages: TurnMessage[],
  { upload, budget = 1000 }: { upload?: UploadFrame; budget?: number },
) {
  const signal = new AbortController().signal
  const placed = await inflateFrames(messages, {
    frames,
    refsOn: () => Boolean(upload),
    upload: upload ?? noUpload,
    uploadWaitMs: 50,
    budget,
    signal,
  })
  // A picture block reports its source type, base64 or frame_ref. A stub has no source and reports
  // text, as ordinary text does. Tool results give a nested list.
  const forms = (content: unknown): unknown[] =>
    (content as { type: string; content?: unknown; source?: { type: string } }[]).map((block) =>
      block.type === 'tool_result' ? forms(block.content) : (block.source?.type ?? block.type),
    )
  return { ...placed, forms: placed.messages.flatMap(({ content }) => forms(content)) }
}

const upload = async ({ id }: { id: string }) => ({ ref: `ref-${id}`, expiresAt: Date.now() + 600_000 })

it('leaves messages without frames unchanged', async () => {
  const messages: TurnMessage[] = [
    { role: 'user', content: [{ type: 'text', text: 'Hello' }] },
    { role: 'assistant', content: [{ type: 'tool_use', id: 't' }] },
  ]
  const { messages: sent, counts } = await inflateFrames(messages, {
    frames,
    refsOn: () => false,
    upload: noUpload,
    uploadWaitMs: 50,
    budget: 0,
    signal: new AbortController().signal,
  })
  expect(sent).toBe(messages)
  expect(counts).toEqual({ inline: 0, refs: 0, stubs: 0 })
})

it('finds frames inside tool results and counts each place', async () => {
  const [one, two] = [put(), put()]
  const result = { type: 'tool_result', tool_use_id: 't', content: message(one, two).content }
  const messages: TurnMessage[] = [
    message(one),
    { role: 'user', content: [{ type: 'text', text: 'See' }, result, { type: 'frame', id: 'fr_gone' }] },
  ]
  const { forms, counts } = await place(messages, {})
  expect(forms).toEqual(['base64', 'text', ['base64', 'base64'], 'text'])
  // The first picture counts twice because it is used in two messages. The id fr_gone was never
  // stored, so it becomes the stub.
  expect(counts).toEqual({ inline: 3, refs: 0, stubs: 1 })
})

it('shows a dropped picture again once the screen shows it again', async () => {
  const picture = Buffer.concat([Buffer.from([0xff, 0xd8, 0xff]), Buffer.alloc(72, 'the start page ')])
  const show = () => frames.putFrame(picture, { askId: 'ask' })
  const messages = [message(show()), message(put()), message(put())]
  // 300 characters exceed 290, so the oldest picture goes and 200 remain, under the trim target of
  // 217.5.
  expect((await place(messages, { budget: 290 })).forms).toEqual(['text', 'base64', 'base64'])
  const later = [...messages, message(show())]
  // The same bytes get the same id, so this picture now weighs 200 and is the last one used. The
  // total of 400 shrinks to 200 by dropping the two others.
  expect((await place(later, { budget: 290 })).forms).toEqual(['base64', 'text', 'text', 'base64'])
})

it('drops the oldest pictures first, to well below the budget', async () => {
  const [first, often, last] = [put(), put(), put()]
  const messages = [message(first), message(often, often, often), message(last)]
  expect((await place(messages, { budget: 500 })).counts).toEqual({ inline: 5, refs: 0, stubs: 0 })
  // 500 exceeds 480, so pictures go until at most 360 characters are left: 400 remain without the
  // first, 100 without the one used three times.
  expect((await place(messages, { budget: 480 })).counts).toEqual({ inline: 1, refs: 0, stubs: 4 })
  // A single picture stays even when it exceeds the budget.
  expect((await place([message(last)], { budget: 10 })).counts).toEqual({ inline: 1, refs: 0, stubs: 0 })
})

it('sends a frame in the same form from turn to turn', async () => {
  const [stubbed, inline, referenced] = [put(), put(), put()]
  // 200 exceeds 150, so this turn marks the first frame as gone and the second as inline. Both
  // keep these forms below, although the budget has room and uploads work.
  await place([message(stubbed, inline)], { budget: 150 })
  const messages = [message(stubbed, inline, referenced)]
  for (let turn = 0; turn < 2; turn++)
    expect((await place(messages, { upload })).forms).toEqual(['text', 'base64', 'frame_ref'])
  frames.forgetReferences()
  expect((await place(messages, { upload })).forms).toEqual(['text', 'base64', 'base64'])
})

it('limits the wait for an upload, and sends nothing for an aborted turn', async () => {
  const never = vi.fn(() => new Promise<undefined>(() => {}))
  // The upload never settles, so the picture is sent after a wait of 50 ms.
  expect((await place([message(put())], { upload: never })).forms).toEqual(['base64'])
  const frame = put()
  const stopped = inflateFrames([message(frame)], {
    frames,
    refsOn: () => true,
    upload: never,
    uploadWaitMs: 5000,
    budget: 1000,
    signal: AbortSignal.timeout(10),
  })
  await expect(stopped).rejects.toThrow()
  expect(never).toHaveBeenCalledTimes(2)
  // The abort is raised before any frame is marked, so the store has no form for this one.
  expect(frames.sentAs(frame)).toBeUndefined()
})
