/*
 * Feeds made-up helper output to the tab functions and checks what survives parsing, which
 * requests are refused, and how a remembered tab is found again. `setUp` prints one fixed answer
 * for both ways of calling the helper, and can switch the system or the access permission.
 */
import { expect, test, vi } from 'vitest'
import type { SystemName } from '../../../platform/operating-system.ts'
import { HelperRunError } from '../helper/run-result.ts'
import { createBrowserTabs, currentTabIndex } from './browser-tabs.ts'

function setUp(answer: unknown, { name = 'darwin' as SystemName, axControl = true } = {}) {
  // `JSON.stringify(undefined)` returns undefined, so an answer of undefined stands for a helper
  // that printed nothing.
  const printed = JSON.stringify(answer) ?? ''
  const runHelperOnce = vi.fn(async (_args: readonly string[]) => ({ stdout: printed, stderr: '' }))
  const tabs = createBrowserTabs({
    os: { name },
    readHelper: async () => printed,
    runHelperOnce,
    axControlAllowed: () => axControl,
    screenCaptureAllowed: () => true,
  })
  return { runHelperOnce, ...tabs }
}

test('lists each open web page once, up to a limit', async () => {
  const rows = Array.from({ length: 10 }, (_, at) => ({ app: ' Safari ', url: `https://a.example/${at}` }))
  // Each odd row fails differently: a repeat, an address that is not a web page, a missing app,
  // and two values that are not objects. None may take one of the eight places.
  const odd = [rows[0], { app: 'Safari', url: 'file:///etc/hosts' }, { url: 'https://a.example' }, null, 5]
  const tabs = await setUp([rows[0], ...odd, ...rows]).openBrowserTabs()
  expect(tabs).toEqual(rows.slice(0, 8).map(({ url }) => ({ browser: 'Safari', url })))
  for (const answer of [undefined, { ok: false, error: 'not-trusted' }])
    expect(await setUp(answer).openBrowserTabs()).toEqual([])
})

test('keeps a window’s titled tabs and drops malformed windows', async () => {
  const strip = {
    app: 'Safari',
    pid: 7,
    window: 1,
    x: 1,
    y: 2,
    w: 3,
    h: 4,
    url: 'about:blank',
    frontmost: 1,
    tabs: [{ index: 0, title: ' ' }, { index: 1, title: ' News ', selected: true }, 'tab'],
  }
  // A pid given as text or an empty app name drops the whole window, while a wrong `url` or
  // `frontmost` only falls back to its default. The remaining tab keeps index 1, although it is
  // now first in the list.
  expect(await setUp([{ ...strip, pid: '7' }, strip, { ...strip, app: '' }]).browserWindows()).toEqual([
    { ...strip, url: '', frontmost: false, tabs: [{ index: 1, title: 'News', selected: true }] },
  ])
  expect(await setUp([strip], { axControl: false }).browserWindows()).toEqual([])
})

test('keeps a window and a tab whose false flags the helper omits', async () => {
  const window = { app: 'Safari', pid: 7, window: 0, x: 1, y: 2, w: 3, h: 4 }
  const tab = { index: 0, title: 'News' }
  expect(await setUp([{ ...window, tabs: [tab] }]).browserWindows()).toEqual([
    { ...window, url: '', frontmost: false, tabs: [{ ...tab, selected: false }] },
  ])
})

test.each([
  [{ ok: true }, {}, { ok: true, pressed: false }],
  [undefined, {}, { ok: false, pressed: false, error: 'helper-failed' }],
  [{ ok: true }, { axControl: false }, { ok: false, pressed: false, error: 'privacy-gate' }],
  [{ ok: true }, { name: 'win32' as const }, { ok: false, pressed: false, error: 'unsupported' }],
])('the helper’s %j to a tab, with %j, gives %j', async (answer, system, result) => {
  expect(await setUp(answer, system).focusBrowserTab(7, 0, 2)).toEqual(result)
})

test('sends integer indexes, and no request without a process', async () => {
  const { focusBrowserTab, runHelperOnce } = setUp({ ok: true, pressed: true })
  for (const pid of [0, -1, Number.NaN])
    expect(await focusBrowserTab(pid, 0, 0)).toMatchObject({ error: 'usage' })
  // The numbers are rounded, not cut: 0.6 becomes window 1.
  await focusBrowserTab(7.2, 0.6, 2)
  expect(runHelperOnce.mock.calls.map(([args]) => args)).toEqual([['focustab', '7', '1', '2']])
  runHelperOnce.mockRejectedValue(new HelperRunError('helper-missing', { code: 'ENOENT' }))
  expect(await focusBrowserTab(7, 0, 0)).toMatchObject({ error: 'helper-failed' })
})

const strip = (...titles: string[]) => titles.map((title, index) => ({ index, title }))
// An exact title wins over the old index, and the nearest one is taken: from 3, the Inbox at 1 is
// closer than the one at 6. With equal distances the earlier tab wins. Titles that differ in their
// counters match only at the same index and when no other tab is alike. Without any title to
// compare, the index is returned as it came.
test.each([
  [strip('', 'Inbox', '', 'News', '', '', 'Inbox'), 3, ' Inbox ', 1],
  [strip('Inbox', 'News', 'Inbox'), 1, 'Inbox', 0],
  [strip('Inbox', 'Inbox'), 1, 'Inbox', 1],
  [strip('News', '(3) Inbox'), 1, 'Inbox (1,204)', 1],
  [strip('News', '(3) Inbox'), 0, 'Inbox', null],
  [strip('(4) Inbox', '(3) Inbox'), 1, 'Inbox', null],
  [strip('News', '(3)'), 1, '(4)', null],
  [strip('', ' '), 1, 'Inbox', 1],
  [strip('News'), 4, '', 4],
  [strip('News'), -1, 'Inbox', -1],
])('in %j the tab that was %i, "%s", is %s', (tabs, index, title, now) => {
  expect(currentTabIndex(tabs, index, title)).toBe(now)
})
