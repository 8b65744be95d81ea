import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { NavigationKind, Page, ProcessGone } from '../../platform/pages.ts'
import { createPageGuard } from './page-guard.ts'
import { RECREATE_COOLDOWN_MS, RECREATE_MAX, RECREATE_WINDOW_MS } from './recreate-budget.ts'

beforeEach(() => {
  vi.useFakeTimers()
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

let pages = 0
function fakePage(address = 'jarn-app://pages/island.html') {
  pages += 1
  let judge: (address: string, kind: NavigationKind) => boolean = () => true
  let refused: (what: 'window' | 'guest', address: string) => void = () => {}
  let gone: (details: ProcessGone) => void = () => {}
  const page = {
    id: pages,
    address: () => address,
    isDestroyed: () => false,
    judgeNavigation: (allow: typeof judge) => {
      judge = allow
    },
    onRefused: (listener: typeof refused) => {
      refused = listener
    },
    on: (_event: string, listener: typeof gone) => {
      gone = listener
      return () => {}
    },
  } as unknown as Page
  return {
    page,
    move: (to: string) => judge(to, 'navigation'),
    ask: (what: 'window' | 'guest', to: string) => refused(what, to),
    die: (reason: string) => gone({ reason, exitCode: 5 }),
  }
}

function setUp() {
  const deps = {
    openAddress: vi.fn(async () => {
      throw new Error('no browser')
    }),
    isAppShuttingDown: vi.fn(() => false),
    processGoneDisposition: vi.fn((): 'ignore' | 'after_sleep' | 'report' => 'report'),
    reportError: vi.fn(),
    track: vi.fn(),
  }
  return { ...deps, guard: createPageGuard(deps) }
}

test('keeps a page on its document and refuses new windows', () => {
  const { guard, reportError, openAddress } = setUp()
  const { page, move, ask } = fakePage()
  guard.hardenPageContents(page, { name: 'notch' })

  expect(move('jarn-app://pages/island.html#tab')).toBe(true)
  expect(move('https://example.com/login?token=secret')).toBe(false)
  expect(reportError.mock.calls).toEqual([
    [
      'notch window blocked a navigation away from its own document',
      {
        where: 'window_hardening.navigation_denied',
        level: 'warning',
        data: { window: 'notch', kind: 'navigation', scheme: 'https' },
      },
    ],
  ])
  expect(move('file:///Users/anna/Desktop/diagnosis.pdf')).toBe(false)
  expect(console.log).toHaveBeenCalledWith('[jarn-window] notch: navigation DENIED → file: diagnosis.pdf')
  expect(console.warn).not.toHaveBeenCalled()

  for (const to of ['https://example.com/a', 'file:///etc/passwd', 'jarn://open']) ask('window', to)
  ask('guest', 'https://example.com/b')
  expect(openAddress.mock.calls).toEqual([['https://example.com/a']])
})

test('recreates a repeatedly crashing window a few times, then once after a pause', async () => {
  const { guard, reportError } = setUp()
  const { page, die } = fakePage()
  const recreate = vi.fn()
  guard.hardenPageContents(page, { name: 'character', recreate })
  const deaths = async (count: number) => {
    for (let n = 0; n < count; n += 1) die('crashed')
    await vi.advanceTimersByTimeAsync(0)
  }
  await deaths(RECREATE_MAX)
  expect(recreate).toHaveBeenCalledTimes(RECREATE_MAX)
  await deaths(3)
  expect(recreate).toHaveBeenCalledTimes(RECREATE_MAX)
  await vi.advanceTimersByTimeAsync(RECREATE_COOLDOWN_MS)
  expect(recreate).toHaveBeenCalledTimes(RECREATE_MAX + 1)
  await deaths(1)
  expect(recreate).toHaveBeenCalledTimes(RECREATE_MAX + 2)
  expect(reportError).toHaveBeenCalledTimes(RECREATE_MAX + 4)

  // Deaths that are far apart never use the budget up.
  for (let n = 0; n < 2 * RECREATE_MAX; n += 1) {
    await vi.advanceTimersByTimeAsync(RECREATE_WINDOW_MS)
    await deaths(1)
  }
  expect(recreate).toHaveBeenCalledTimes(3 * RECREATE_MAX + 2)
})

test('does not recreate a page that exited cleanly or with the application', async () => {
  const { guard, isAppShuttingDown, processGoneDisposition, reportError, track } = setUp()
  const { page, die } = fakePage()
  const recreate = vi.fn(() => Promise.reject(new Error('no display')))
  guard.hardenPageContents(page, { name: 'character', recreate })
  die('clean-exit')
  isAppShuttingDown.mockReturnValue(true)
  die('crashed')
  expect([recreate.mock.calls, reportError.mock.calls]).toEqual([[], []])

  isAppShuttingDown.mockReturnValue(false)
  processGoneDisposition.mockReturnValue('after_sleep')
  die('killed')
  await vi.advanceTimersByTimeAsync(0)
  expect(track.mock.calls).toEqual([
    ['process_gone_after_sleep', { kind: 'renderer', window: 'character', reason: 'killed', exit_code: 5 }],
  ])
  expect(reportError.mock.calls).toEqual([
    [
      expect.objectContaining({ message: 'no display' }),
      { where: 'window_hardening.recreate_failed', data: { window: 'character', reason: 'killed' } },
    ],
  ])
})

test('reports unhandled process deaths once for each kind', () => {
  const { guard, reportError, processGoneDisposition, track } = setUp()
  const covered = fakePage('jarn-app://pages/index.html')
  const bare = fakePage()
  guard.hardenPageContents(covered.page, { name: 'character', recreate: () => {} })
  guard.hardenPageContents(bare.page, { name: 'notch' })
  const crash = { reason: 'crashed', exitCode: 11 }

  guard.onRenderProcessGone(covered.page, crash)
  guard.onRenderProcessGone(bare.page, { reason: 'clean-exit', exitCode: 0 })
  guard.onRenderProcessGone(bare.page, crash)
  guard.onRenderProcessGone(bare.page, crash)
  guard.onRenderProcessGone(fakePage('http://localhost/odd').page, { reason: 'killed', exitCode: 9 })
  guard.onChildProcessGone({ type: 'GPU', ...crash })
  guard.onChildProcessGone({ type: 'Utility', serviceName: 'network.mojom.NetworkService', ...crash })
  expect(reportError.mock.calls.map(([text, { level, data }]) => [text, level, data])).toEqual([
    ['renderer process gone', 'error', { window: 'notch', ...crash }],
    ['renderer process gone', 'warning', { window: 'unknown', reason: 'killed', exitCode: 9 }],
    ['child process gone', 'warning', { type: 'GPU', service: '', ...crash }],
    ['child process gone', 'error', { type: 'Utility', service: 'network.mojom.NetworkService', ...crash }],
  ])

  processGoneDisposition.mockReturnValue('after_sleep')
  guard.onChildProcessGone({ type: 'Utility', reason: 'killed', exitCode: 9 })
  processGoneDisposition.mockReturnValue('ignore')
  guard.onChildProcessGone({ type: 'Zygote', reason: 'killed', exitCode: 9 })
  expect(track.mock.calls).toEqual([
    [
      'process_gone_after_sleep',
      { kind: 'child', type: 'Utility', service: '', reason: 'killed', exit_code: 9 },
    ],
  ])
  expect(reportError).toHaveBeenCalledTimes(4)
})
