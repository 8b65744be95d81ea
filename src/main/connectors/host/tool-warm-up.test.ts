/*
 * Drives one warm function through its outcomes, with fake timers and a listing that the test
 * resolves by hand. Each call builds on the state that the calls before it left, so their order
 * matters.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ConnectorConnection } from '../../../shared/connectors/connection.ts'
import { createConnectorWarm, WARM_MIN_GAP_MS } from './tool-warm-up.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('lists the tools once for the same connections, at once for typing and later for speech', async () => {
  const connections = [{ id: 'c1', connectedAt: 1 }] as ConnectorConnection[]
  const listing = Promise.withResolvers<[]>()
  const allTools = vi.fn((): Promise<[]> => listing.promise)
  const warm = createConnectorWarm({
    host: () => ({ connections: () => connections, allTools }),
    deferMs: 500,
  })
  expect(await warm('other')).toBe('none')
  const spoken = warm('ptt')
  const typed = warm('typing')
  expect(allTools).toHaveBeenCalledOnce()
  await vi.advanceTimersByTimeAsync(500)
  listing.resolve([])
  expect(await Promise.all([spoken, typed])).toEqual(['joined', 'warmed'])
  expect(await warm('typing')).toBe('fresh')

  // A new connectedAt changes the identity, so the earlier listing no longer counts as fresh. The
  // failed run records nothing, which is why the next call lists again at once.
  connections[0] = { ...connections[0]!, connectedAt: 2 }
  allTools.mockRejectedValueOnce(new Error('offline'))
  expect(await warm('typing')).toBe('failed')
  expect(await warm('typing')).toBe('warmed')
  // Exactly 60,000 ms later the strict comparison fails, so the listing is stale.
  vi.advanceTimersByTime(WARM_MIN_GAP_MS)
  expect(await warm('typing')).toBe('warmed')
  connections[0] = { ...connections[0]!, needsReauth: true }
  expect(await warm('typing')).toBe('none')
})
