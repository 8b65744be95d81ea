import { expect, test } from 'vitest'
import type { EdgeBridgeResult } from '../../../shared/ipc/backend.ts'
import { routeBridgeResponse } from './bridge-calls.ts'
import { runEdgeCall } from './edge-call.ts'
import { NetworkState } from './network-state.ts'

test.each<[Partial<EdgeBridgeResult>, object]>([
  [{ status: 200, body: { a: 1 } }, { ok: true }],
  [{ status: 204 }, { cls: 'bad-response' }],
  [
    { status: 200, captivePortal: true },
    { cls: 'offline', response: { status: 200 } },
  ],
  [
    { status: 0, error: 'timeout' },
    { cls: 'timeout', error: { message: 'Request deadline exceeded' } },
  ],
  [
    { status: 0, error: 'aborted' },
    { cls: 'aborted', error: { message: 'Stopped' } },
  ],
  [{ status: 600 }, { cls: 'offline', error: { message: 'route bridge: no-reply' } }],
  [{ status: 0 }, { cls: 'offline', error: { message: 'route bridge: no-reply' } }],
  [
    { status: 0, error: 'network' },
    { cls: 'offline', error: { message: 'route bridge: network' } },
  ],
])('converts the main process’s answer: %o', async (result, expected) => {
  const send = async () => routeBridgeResponse({ ok: false, status: 0, body: null, ...result })
  expect(await runEdgeCall({ send, state: new NetworkState(), sleep: async () => {} })).toMatchObject(
    expected,
  )
})

test('passes on the backend’s retry delay', async () => {
  const waits: number[] = []
  const send = async () => routeBridgeResponse({ ok: false, status: 429, body: null, retryAfterMs: 700 })
  await runEdgeCall({ send, state: new NetworkState(), sleep: async (ms) => waits.push(ms) })
  expect(waits).toEqual([700])
})
