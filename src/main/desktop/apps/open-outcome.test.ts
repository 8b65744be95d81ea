import { expect, test, vi } from 'vitest'
import { frontIsOpened, type OpenReadinessDeps, withReadyAfterOpen } from './open-outcome.ts'

const notes = { app: 'Notes', bundle: 'com.apple.Notes' }
const finder = { app: 'Finder', bundle: 'com.apple.finder' }

test.each([
  [notes, 'notes', null, true],
  [notes, 'N', notes, true],
  [notes, 'Notes', { app: 'Notes', bundle: 'other.notes' }, false],
  [{ app: 'Notes', bundle: '' }, 'N', notes, true],
  [{ app: '', bundle: '' }, '', { app: '' }, false],
  [null, 'Notes', notes, false],
])('recognises the opened application: %o for %s', (front, asked, identity, expected) => {
  expect(frontIsOpened(front, asked, identity)).toBe(expected)
})

/** Opens Notes while Finder is in front. */
function open(deps: Partial<OpenReadinessDeps>, result: unknown = { ok: true }) {
  let time = 0
  const handler = vi.fn(() => result)
  const decorate = withReadyAfterOpen({
    enabled: () => true,
    resolve: async () => notes,
    front: async () => finder,
    feedFront: () => null,
    feedMoved: async () => 'unavailable',
    now: () => time,
    sleep: async (ms) => {
      time += ms
    },
    ...deps,
  })
  return decorate(handler)(null, ' Notes ')
}

test('reports how the opened application was detected in front', async () => {
  expect(await open({ front: async () => notes })).toEqual({ ok: true, ready: true, via: 'already' })
  const fronts = [finder, finder, notes]
  expect(await open({ front: async () => fronts.shift()! })).toEqual({ ok: true, ready: true, via: 'poll' })

  let seq = 1
  const stream: Partial<OpenReadinessDeps> = {
    feedFront: () => ({ ...(seq > 2 ? notes : finder), seq }),
    feedMoved: async () => {
      seq++
      return 'passed'
    },
    sleep: () => new Promise(() => {}),
  }
  expect(await open(stream)).toEqual({ ok: true, ready: true, via: 'event' })
})

test.each<[string, Partial<OpenReadinessDeps>]>([
  ['nothing comes to the front', {}],
  [
    'the stream says at once that nothing comes',
    { feedFront: () => ({ ...finder, seq: 1 }), feedMoved: async () => 'passed' },
  ],
  [
    'nothing can be read',
    { front: () => Promise.reject(new Error('no')), resolve: () => Promise.reject(new Error('no')) },
  ],
])('times out when %s', async (_, deps) => {
  expect(await open(deps)).toEqual({ ok: true, ready: false })
})

test('leaves the result unchanged for a failed open, or where detection is unavailable', async () => {
  const failed = { ok: false, error: 'not-found' }
  expect(await open({}, failed)).toBe(failed)
  const opened = { ok: true }
  expect(await open({ enabled: () => false }, opened)).toBe(opened)
})
