import { expect, it, vi } from 'vitest'
import {
  DEVICE_HEADER,
  installDeviceAttribution,
  installMainFetchDeviceAttribution,
} from './device-header.ts'

const BASE = 'https://backend.example/'
const FUNCTION = 'https://backend.example/functions/v1/tts'

it('adds the device header to pages’ function calls, replacing their own', () => {
  const changeRequestHeaders = vi.fn()
  installDeviceAttribution({ changeRequestHeaders }, '', () => 'device-1')
  expect(changeRequestHeaders).not.toHaveBeenCalled()
  let device = ''
  installDeviceAttribution({ changeRequestHeaders }, BASE, () => device)
  const [prefix, change] = changeRequestHeaders.mock.calls[0]!
  expect(prefix).toBe('https://backend.example/functions/v1/')
  expect(change({ a: 'b' })).toEqual({ a: 'b' })
  device = 'device-1'
  expect(change({ a: 'b', 'X-Jarn-Device': 'forged' })).toEqual({ a: 'b', [DEVICE_HEADER]: 'device-1' })
})

it.each<[string, RequestInfo | URL, RequestInit | undefined, string | null]>([
  ['a text', FUNCTION, undefined, 'device-1'],
  ['an address', new URL(FUNCTION), { headers: { a: 'b' } }, 'device-1'],
  ['a request', new Request(FUNCTION, { headers: { a: 'b' } }), undefined, 'device-1'],
  ['a caller that names a device', FUNCTION, { headers: { [DEVICE_HEADER]: 'phone' } }, 'phone'],
  ['another path', 'https://backend.example/auth/v1/user', undefined, null],
  ['another host', 'https://other.example/functions/v1/tts', undefined, null],
])('adds the device header to the main process’s calls: %s', (_name, input, init, device) => {
  const plainFetch = vi.fn<typeof fetch>()
  const target = { fetch: plainFetch }
  installMainFetchDeviceAttribution(BASE, () => 'device-1', target)
  const once = target.fetch
  installMainFetchDeviceAttribution(BASE, () => 'device-2', target)
  expect(target.fetch).toBe(once)
  target.fetch(input, init)
  const sent = new Request(...(plainFetch.mock.calls[0] as Parameters<typeof fetch>)).headers
  expect(sent.get(DEVICE_HEADER)).toBe(device)
  if (init?.headers || input instanceof Request)
    expect([...sent.keys()]).toContain(device === 'phone' ? DEVICE_HEADER : 'a')
})
