import { expect, it, vi } from 'vitest'
import { createFrameStore, type FrameLimits } from './frame-store.ts'

const JPEG = [0xff, 0xd8, 0xff]

/** The minimum of a picture that the store inspects. */
const picture = (content: string, head = JPEG) =>
  Buffer.concat([Buffer.from(head), Buffer.from(content.padEnd(12))])

function createStore(limits: Partial<FrameLimits> = {}) {
  const clock = { now: 1_000_000 }
  const store = createFrameStore({ now: () => clock.now, ...limits })
  const put = (askId: string, ...contents: string[]) =>
    contents.map((content) => {
      clock.now += 1
      return store.putFrame(picture(content), { askId })
    })
  const kept = (ids: string[]) => ids.filter((id) => store.resolveFrame(id)).length
  const upload = vi.fn(async ({ id }: { id: string }) => ({
    ref: `ref-${id}`,
    expiresAt: clock.now + 600_000,
  }))
  return { store, clock, put, kept, upload }
}

it('stores a picture once, whatever its input format', () => {
  const { store } = createStore()
  const bytes = picture('one')
  const base64 = bytes.toString('base64')
  const forms = [bytes, base64, `data:image/webp;base64,${base64}`]
  const ids = forms.map((form, at) => store.putFrame(form, { askId: `ask-${at}`, width: 10 + at }))
  expect(new Set(ids)).toEqual(new Set([expect.stringMatching(/^fr_[\da-f]{32}$/)]))
  expect(store.stats()).toMatchObject({ frames: 1, asks: 3, chars: base64.length })
  expect(store.resolveFrame(ids[0]!)).toEqual({
    id: ids[0],
    mediaType: 'image/jpeg',
    base64,
    size: 15,
    width: 10,
  })
})

it.each([
  ['RIFF....WEBP', 'image/webp'],
  ['\x89PNG........', 'image/png'],
  ['\xff\xd8\xff........', undefined],
  ['GIF89a......', undefined],
])('reads the type of %j from the bytes', (bytes, type) => {
  const { store } = createStore()
  const id = store.putFrame(Buffer.from(bytes, 'latin1'), { askId: 'ask' })
  expect(store.resolveFrame(id)?.mediaType).toBe(type)
  expect(id === '').toBe(!type)
})

it.each([
  ['nine frames of eight', { maxFramesPerAsk: 8 }, 9, 6],
  ['two frames of one', { maxFramesPerAsk: 1 }, 2, 1],
  ['too many characters', { maxCharsPerAsk: 100, keepCharsPerAsk: 60 }, 6, 3],
  ['one frame above the limit', { maxCharsPerAsk: 10 }, 1, 1],
])('trims an ask’s oldest frames: %s', (_name, limits, count, left) => {
  const { put, kept } = createStore(limits)
  const ids = put('ask', ...Array.from({ length: count }, (_, at) => `frame ${at}`))
  expect(kept(ids)).toBe(left)
  expect(kept(ids.slice(-left))).toBe(left)
})

it.each([
  ['more asks than may live', { maxLiveAsks: 2 }, 0],
  ['more characters than all may have', { maxTotalChars: 40 }, 0],
  ['more asks that are over', { maxAsks: 1, askIdleMs: 1000 }, 1000],
])('drops the ask that has been idle the longest: %s', (_name, limits, idleMs) => {
  const { store, clock, put, kept } = createStore(limits)
  const [first, second, again] = [put('a', 'one'), put('b', 'two'), put('a', 'one')]
  clock.now += idleMs
  const third = put('c', 'three')
  expect([first, second, again, third].map(kept)).toEqual([1, 0, 1, 1])
  expect(store.dropAsk('b')).toEqual([])
})

it('shares one upload among callers, and retries only some time after a failure', async () => {
  const { store, clock, put, upload } = createStore()
  const [id = ''] = put('ask', 'one')
  upload.mockRejectedValueOnce(new Error('offline'))
  expect(await store.ensureReference(id, upload)).toBeNull()
  expect(await store.ensureReference(id, upload)).toBeNull()
  expect(upload).toHaveBeenCalledTimes(1)
  clock.now += 60_000
  const both = await Promise.all([store.ensureReference(id, upload), store.ensureReference(id, upload)])
  expect(both).toEqual([store.liveReference(id), store.liveReference(id)])
  expect(upload).toHaveBeenCalledTimes(2)
  clock.now += 590_000
  expect(store.liveReference(id)).toBeNull()
})

it('returns the references that no ask needs any more', async () => {
  const { store, put, upload } = createStore()
  const [shared = '', own = ''] = put('a', 'shared', 'own')
  put('b', 'shared')
  for (const id of [shared, own]) await store.ensureReference(id, upload)
  store.markSent(shared, 'ref')
  expect(store.dropAsk('a')).toEqual([`ref-${own}`])
  expect(store.forgetReferences()).toEqual([`ref-${shared}`])
  expect([store.liveReference(shared), store.sentAs(shared)]).toEqual([null, 'inline'])
  expect(store.stats()).toMatchObject({ asks: 1, frames: 1, references: 0 })
})
