/*
 * Checks the turn bridge, the click dry run and the frame captioner without a backend or a real
 * clock. The bridge tests share a fake api whose reply function plays the main process: it can
 * emit events, abort the signal or return a chosen reply. The dry run goes through that same
 * bridge, so its request and the reading of the reply are tested together.
 */
import { describe, expect, it, vi } from 'vitest'
import type { ComputerTurnEvent } from '../../../shared/ipc/computer-turns.ts'
import { clickDry } from './dry-runs.ts'
import { createFrameCaptioner } from './screen-texts.ts'
import { type ComputerTurnApi, computerTurnBridge } from './turn-bridge.ts'

/**
 * Hands out the listener set so that a test can emit events itself and see whether the bridge has
 * unsubscribed.
 */
function bridgeWith(reply: ComputerTurnApi['call']) {
  const listeners = new Set<(event: ComputerTurnEvent) => void>()
  const api = {
    call: vi.fn(reply),
    stream: reply,
    cancel: vi.fn(),
    putFrame: async () => ({}),
    onEvent(listener: (event: ComputerTurnEvent) => void) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
  return { api, listeners, bridge: computerTurnBridge(api) }
}

describe('the computer-turn bridge', () => {
  it('streams only its own events, also past a callback that throws', async () => {
    const { bridge, listeners } = bridgeWith(async ({ requestId }) => {
      // Two of the three events carry the stream's own id, so onText must run twice although it
      // throws each time. The set must be empty once the stream has settled.
      for (const id of ['other', requestId, requestId])
        for (const listener of listeners) listener({ requestId: id, kind: 'text', delta: 'a', full: 'a' })
      return { success: true }
    })
    const onText = vi.fn(() => {
      throw new Error('broken')
    })
    expect(await bridge.stream({}, { onText })).toEqual({ success: true })
    expect([onText.mock.calls.length, listeners.size]).toEqual([2, 0])
  })

  it('cancels a running turn on abort, and sends nothing after it', async () => {
    const stop = new AbortController()
    // The abort comes while the call is running, so a cancel goes out. The later plan finds the
    // signal already aborted and returns before it reaches the api, which keeps the call count at
    // 1.
    const { bridge, api } = bridgeWith(async () => stop.abort())
    await expect(bridge.turn({}, { signal: stop.signal })).rejects.toMatchObject({ name: 'AbortError' })
    expect(api.cancel).toHaveBeenCalledWith(api.call.mock.calls[0]?.[0].requestId)
    expect(await bridge.plan({}, { signal: stop.signal })).toEqual({ status: 0, body: {}, error: 'aborted' })
    expect(api.call).toHaveBeenCalledTimes(1)
  })

  it('throws on a timeout unless a stream broke off with it', async () => {
    const turnFor = (reply: object) => bridgeWith(async () => reply).bridge.turn({})
    await expect(turnFor({ timedOut: true })).rejects.toMatchObject({ name: 'TimeoutError' })
    await expect(turnFor({ timedOut: true, streamFailed: true })).resolves.toBeDefined()
  })
})

it('a click dry run without elements says so to the model and reports the proposed click', async () => {
  // The second coordinate is a string: both entries go through Number, so [4, '5'] is reported as
  // [4, 5].
  const content = [{ type: 'tool_use', name: 'left_click', input: { coordinate: [4, '5'] } }]
  const result = await clickDry(
    { ask: 'press Save', app: { name: 'Notes' }, frame: { data: 'AAAA', width: 8, height: 6 } },
    {
      now: () => 0,
      platform: 'darwin',
      bridge: bridgeWith(async () => ({ success: true, content })).bridge,
      knowledge: async () => '',
      turnExtras: () => ({ caps: [], clientTools: [], headers: {} }),
    },
  )
  expect(result).toMatchObject({
    ok: true,
    pixelsOnly: true,
    toolUses: [{ tool: 'computer', action: 'left_click', coordinate: [4, 5] }],
  })
  expect(result.blocks).toContainEqual(expect.stringMatching(/^NO ELEMENT LIST this turn — Notes exposes/))
})

it('captions a frame with what changed since the last one', () => {
  // The captioner reads this variable through its clock. Moving it to 1500 makes the second
  // caption say +1.5s, counted from the captioner's creation at 0.
  let now = 0
  const { caption } = createFrameCaptioner(() => now)
  expect(caption({ app: 'Notes' })).toBe('[screenshot +0.0s; first frame]')
  now = 1500
  expect(caption({ app: 'Files' })).toBe('[screenshot +1.5s; since +0.0s frame: front app Notes → Files]')
})
