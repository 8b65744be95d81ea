import { expect, test } from 'vitest'
import { probeTarget, withReachability } from './site-reachability.ts'

test.each([
  [' Example.com/a?b ', 'https://example.com/'],
  ['HTTP://user:key@example.com:81/a', 'http://example.com:81/'],
  ['localhost:3000/a', 'http://localhost:3000/'],
  ['192.168.1.5:443', 'https://192.168.1.5/'],
  ['ftp://example.com', ''],
  ['mailto:mara@example.com', ''],
  ['http://', ''],
  [undefined, ''],
])('probes a site at its origin: %s', (url, expected) => {
  expect(probeTarget(url)).toBe(expected)
})

const opened = { ok: true, app: 'Safari' }

test.each<[string, () => Promise<{ reachable: boolean; reason?: string }>, object]>([
  [
    'is not there',
    async () => ({ reachable: false, reason: 'dns' }),
    { ...opened, reachable: false, reachReason: 'dns' },
  ],
  ['fails for another reason', async () => ({ reachable: false, reason: 'other' }), opened],
  ['answers', async () => ({ reachable: true }), opened],
  ['can’t be asked', () => Promise.reject(new Error('no')), opened],
  ['takes too long', () => new Promise(() => {}), opened],
])('reports a site that %s', async (_, probe, expected) => {
  const open = withReachability(probe, 10)
  expect(await open(() => opened)(null, { url: 'example.com' })).toEqual(expected)
  expect(await open(() => ({ ok: false }))(null, { url: 'example.com' })).toEqual({ ok: false })
  expect(await open(() => opened)(null, { url: 'mailto:mara@example.com' })).toBe(opened)
})
