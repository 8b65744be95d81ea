import { beforeEach, expect, test, vi } from 'vitest'
import { createEvents } from '../../../platform/chromium/events.ts'
import type { PageEvents } from '../../../platform/pages.ts'
import type { AppWindow, WindowEvents } from '../../../platform/windows.ts'
import { revealAndRetry } from './reveal-and-retry.ts'

const MISSING = { errno: -6, code: 'ERR_FILE_NOT_FOUND' }

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  return () => vi.useRealTimers()
})

/** A window whose loads end as the list says; after it, they succeed. */
function openWindow(...loads: unknown[]) {
  const events = createEvents<WindowEvents>()
  const pageEvents = createEvents<PageEvents>()
  const load = vi.fn(async (_address: string) => {
    // An empty list gives undefined here, so the load succeeds.
    const failure = loads.shift()
    if (failure) throw failure
  })
  const window = { load, on: events.on, page: { on: pageEvents.on }, isVisible: () => true }
  const reveal = vi.fn()
  const failed = vi.fn()
  const loadPage = revealAndRetry({
    window: window as unknown as AppWindow,
    label: 'test',
    system: 'darwin',
    showAfterMs: 1000,
    retryDelaysMs: [100, 200],
    reveal,
    failed,
  })
  return { events, pageEvents, load, reveal, failed, loadPage }
}

test('reveals once, at the first paint or at the deadline', async () => {
  const painted = openWindow()
  painted.events.emit('ready-to-show')
  const late = openWindow()
  const closed = openWindow()
  closed.events.emit('closed')
  // Passes the deadline for all three windows; only the one that has neither painted nor closed is
  // revealed by it.
  await vi.advanceTimersByTimeAsync(5000)
  late.events.emit('ready-to-show')
  expect(painted.reveal.mock.calls).toEqual([['ready-to-show']])
  expect(late.reveal.mock.calls).toEqual([['timeout']])
  expect(closed.reveal).not.toHaveBeenCalled()
})

// The loads start at 0, 100 and 300 ms. With both pauses used up, the built page follows at once,
// and its failure is the one reported.
test('reloads after each pause, then tries the built page, then gives up', async () => {
  const { load, loadPage, failed, reveal } = openWindow(MISSING, MISSING, MISSING, MISSING)
  const loading = loadPage('http://server/a', 'file:///a')
  await vi.advanceTimersByTimeAsync(100)
  expect(load).toHaveBeenCalledTimes(2)
  await vi.advanceTimersByTimeAsync(200)
  await loading
  expect(load.mock.calls.flat()).toEqual([
    'http://server/a',
    'http://server/a',
    'http://server/a',
    'file:///a',
  ])
  // The text joins the error's `errno` and `code` with a space.
  const failure = { kind: 'load', error: '-6 ERR_FILE_NOT_FOUND', address: 'file:///a' }
  expect(failed.mock.calls).toEqual([[failure]])
  // Giving up cancels the reveal deadline, so a window without a page does not appear later.
  await vi.advanceTimersByTimeAsync(5000)
  expect(reveal).not.toHaveBeenCalled()
})

test('neither retries a load that another one replaced, nor a window that has closed', async () => {
  // An aborted load ends quietly, without a retry or a failure report.
  const replaced = openWindow({ code: 'ERR_ABORTED' })
  await replaced.loadPage('one')
  const waiting = openWindow(MISSING)
  void waiting.loadPage('one')
  await vi.advanceTimersByTimeAsync(50)
  // The second load starts during the first one's pause of 100 ms. When that pause ends, the first
  // finds it is no longer the latest and stops.
  await waiting.loadPage('two')
  const closed = openWindow(MISSING)
  void closed.loadPage('one')
  await vi.advanceTimersByTimeAsync(50)
  closed.events.emit('closed')
  await vi.advanceTimersByTimeAsync(5000)
  expect(replaced.load.mock.calls).toEqual([['one']])
  expect(waiting.load.mock.calls).toEqual([['one'], ['two']])
  expect(closed.load.mock.calls).toEqual([['one']])
})

// The first report marks the page as finished, which makes the second event a no-op.
test('reports a dead page process once', () => {
  const { pageEvents, failed } = openWindow()
  pageEvents.emit('process-gone', { reason: 'crashed', exitCode: 5 })
  pageEvents.emit('process-gone', { reason: 'crashed', exitCode: 5 })
  expect(failed.mock.calls).toEqual([[{ kind: 'process-gone', reason: 'crashed' }]])
})
