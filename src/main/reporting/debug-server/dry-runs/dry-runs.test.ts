import sharp from 'sharp'
import { expect, it, vi } from 'vitest'
import type { AppWindow } from '../../../../platform/windows.ts'
import { answerDryRoute } from './answer.ts'
import { clickDryRoute } from './click.ts'
import { createStagingGrants } from './staging-grants.ts'

/** A character window that answers each dry run with `reply`. */
function windowWith(reply: (input: { ask: string }) => unknown) {
  const run = async (script: string) => {
    // The page's function is called with one JSON argument.
    const input = /\? window\.\w+\((.*)\) : \{/s.exec(script)![1]!
    return reply(JSON.parse(input))
  }
  const page = { run: vi.fn(run), isDestroyed: () => false }
  return { page, isDestroyed: () => false } as unknown as AppWindow
}

const save = { label: 'Save', role: 'AXButton', frame: { x: 0, y: 0, w: 9, h: 9 }, source: 'ax' }
const captureOf = (width: number, height: number) => ({
  app: { name: 'Notes' },
  image: 'notes.png',
  width,
  height,
  controls: [save],
})
const pictureOf = async (width: number, height: number) => {
  const create = { width, height, channels: 3, background: 'white' } as const
  return (await sharp({ create }).png().toBuffer()).toString('base64')
}

it('maps proposed points from the frame that the model saw onto a larger capture', async () => {
  const seen = vi.fn()
  const uses = [{ coordinate: [720, 50] }, { coordinate: [1, 2, 3] }, { index: 3 }]
  const route = clickDryRoute(() =>
    windowWith((input) => {
      seen(input)
      return { ok: true, acted: true, toolUses: uses }
    }),
  )
  const capture = captureOf(2880, 200)
  const { status, body } = await route(
    JSON.stringify({ ask: ' Save it ', capture, image: await pictureOf(2880, 200) }),
  )
  expect([status, body]).toMatchObject([
    undefined,
    {
      ok: true,
      acted: false,
      sentFrame: { width: 1440, height: 100 },
      capture: { width: 2880, height: 200, scale: 1 },
      toolUses: [{ ...uses[0], capturePoint: { x: 1440, y: 100 } }, uses[1], uses[2]],
    },
  ])
  const { ask, frame, elements } = seen.mock.calls[0]![0]
  expect([ask, elements.at(-1)]).toEqual([
    'Save it',
    { index: 2, tag: 'button', label: 'Save', enabled: true },
  ])
  expect(await sharp(Buffer.from(frame.data, 'base64')).metadata()).toMatchObject({
    format: 'jpeg',
    width: 1440,
    height: 100,
  })
})

it('reports a page that gives no reply as a run that failed and did not act', async () => {
  const capture = captureOf(20, 10)
  const route = clickDryRoute(() => windowWith(() => null))
  const { body } = await route(JSON.stringify({ ask: 'Save', capture, image: await pictureOf(20, 10) }))
  expect(body).toMatchObject({
    ok: false,
    acted: false,
    error: 'no reply from the renderer',
    sentFrame: { width: 20 },
  })
})

const INPUT_REQUIRED = 'ask and captureDir (absolute) or capture + image required'
it.each([
  ['a blank ask', { ask: ' ', captureDir: '/captures' }, INPUT_REQUIRED],
  ['a relative folder', { captureDir: 'captures' }, INPUT_REQUIRED],
  ['a folder with a NUL character', { captureDir: '/cap\0tures' }, INPUT_REQUIRED],
  ['a folder and a capture', { captureDir: '/captures', capture: {} }, INPUT_REQUIRED],
  ['a folder without a capture', { captureDir: '/nowhere' }, 'no capture.json in /nowhere'],
  [
    'an invalid capture',
    { capture: { ...captureOf(10, 10), image: '' }, image: 'AAAA' },
    'capture: image: a plain file name ending .png, .jpg or .jpeg',
  ],
  [
    'an image of another size',
    { capture: captureOf(20, 10), image: pictureOf(30, 10) },
    'image does not match the capture size',
  ],
  [
    'an image that is cut off',
    {
      capture: captureOf(20, 10),
      image: pictureOf(20, 10).then((image) => image.slice(0, 44)),
    },
    'image could not be decoded',
  ],
])('refuses a click dry run with %s', async (_what, { image, ...fields }: Record<string, unknown>, error) => {
  const route = clickDryRoute(() => windowWith(() => expect.unreachable('The page was called.')))
  const body = JSON.stringify({ ask: 'Save', ...fields, image: await image })
  expect(await route(body)).toMatchObject({ status: 400, body: { ok: false, error } })
})

it('names the function that answered, and refuses to guess between two calls with the same ask', async () => {
  const grants = createStagingGrants()
  const callAnswer = (ask: string) => grants.takeStagingGrant({ body: { ask } } as never)
  const dryRun = (edgeFn: string | undefined, reply: (input: { ask: string }) => unknown) =>
    answerDryRoute(() => windowWith(reply), grants)(JSON.stringify({ ask: 'Why?', edgeFn }))
  const next = 'desktop-answer-next'

  const answered = ({ ask }: { ask: string }) => ({ ok: true, staged: callAnswer(ask) })
  expect(await dryRun(undefined, answered)).toEqual({
    body: { ok: true, staged: false, edgeFn: 'desktop-answer' },
  })
  expect(await dryRun(next, answered)).toEqual({ body: { ok: true, staged: true, edgeFn: next } })
  expect(await dryRun(next, () => ({ ok: false }))).toEqual({
    body: { ok: false, edgeFn: 'desktop-answer' },
  })

  const bothRun = Promise.withResolvers<void>()
  let runs = 0
  const together = async ({ ask }: { ask: string }) => {
    if (++runs === 2) bothRun.resolve()
    await bothRun.promise
    callAnswer(ask)
    return { ok: true }
  }
  const replies = await Promise.all([dryRun(next, together), dryRun(next, together)])
  for (const { body } of replies)
    expect(body).toMatchObject({ ok: false, edgeFn: next, error: expect.stringMatching(/^another answer/) })

  const failing = dryRun(next, () => Promise.reject(new Error('The page has ended.')))
  expect(await failing).toEqual({
    status: 500,
    body: { ok: false, edgeFn: next, error: 'The page has ended.' },
  })
  // No grant outlives its run.
  expect(callAnswer('Why?')).toBe(false)
})
