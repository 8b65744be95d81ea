/*
 * Exercises scanning, learning and tooltip reading together, with stores in a temporary folder and
 * a plain function as the helper. The fixture joins a map and its tooltip scan to one clock, one
 * stop signal and one list of requests, so a test can move time, abort, and see what the helper
 * was asked. Order matters within a test: a tooltip run needs the scan before it, and what it
 * learns changes the next run.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import type { HelperInputs } from '../../../../shared/desktop/helper/commands.ts'
import { createKeyValueStores } from '../../../storage/key-value-store.ts'
import { HelperRunError, type RunHelper } from '../../helper/run-result.ts'
import { createTooltipScan } from './tooltip-scan.ts'
import { createUiMap } from './ui-map.ts'
import { createUiMapStore } from './ui-map-store.ts'

/**
 * Shared by all tests; the random store names in the fixture keep what one test learns out of the
 * others.
 */
const folder = mkdtempSync(join(tmpdir(), 'ui-map-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))
// `void` keeps the spy from being returned: Vitest would call a function returned by beforeEach as
// its clean-up.
beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}))

const toolbar = { role: 'AXToolbar', label: 'Tools' }
/** A button in the toolbar of a window of 1000 by 500 points. */
const button = (id: number, label: string, more: object = {}) => ({
  id,
  role: 'AXButton',
  label,
  labelSource: label ? 'title' : 'none',
  frame: { x: 100 + id * 100, y: 50, w: 50, h: 25 },
  group: toolbar,
  order: id,
  inContent: false,
  ...more,
})
/**
 * Buttons 0 to 3 are what a scan should report. Of the others, 4 repeats the window's title, 5 is
 * in the content, 6 lies outside the window, 7 has no valid frame, and the last isn't a row at
 * all.
 */
const scan = {
  ok: true,
  window: { subrole: 'AXStandardWindow', title: 'Letter', frame: { x: 100, y: 50, w: 1000, h: 500 } },
  rows: [
    button(0, 'New Note', { help: 'Makes a note', identifier: 'new', enabled: false }),
    button(1, ''),
    button(2, ''),
    button(3, ''),
    button(4, 'Letter'),
    button(5, '', { inContent: true }),
    button(6, 'Far Away', { frame: { x: 5000, y: 0, w: 10, h: 10 } }),
    button(7, 'No Place', { frame: null }),
    'nonsense',
  ],
}

/** An application whose helper sees the scan above, and reads the tooltips that the test gives. */
function fixture({ tooltips = [] as object[], reply = scan as object, bundle = 'org.editor', ...deps } = {}) {
  const asked: HelperInputs['uimap'][] = []
  const stop = new AbortController()
  const runHelperOnce: RunHelper = async (_, { input = '', signal } = {}) => {
    // Comes before the request is noted, so `asked` leaves out aborted runs.
    if (signal?.aborted) throw new HelperRunError('aborted', { code: 'ABORT_ERR' })
    const request = JSON.parse(input)
    asked.push(request)
    const answer = request.op === 'scan' ? reply : { ok: true, results: tooltips, restored: true }
    return { stdout: JSON.stringify(answer), stderr: '' }
  }
  // An object, so that the functions below see it when a test advances the time.
  const time = { now: 1000 }
  const all = {
    os: { name: 'darwin' as const },
    runHelperOnce,
    axControlAllowed: () => true,
    appOf: async () => ({ name: 'Editor', bundle }),
    appVersion: async () => '1.0',
    packControls: () => [{ label: 'New Note' }, { label: 'Share' }],
    store: createUiMapStore(createKeyValueStores(folder).open(`ui-map-${crypto.randomUUID()}`)),
    now: () => time.now,
    inputSignal: () => stop.signal,
    ...deps,
  }
  const map = createUiMap(all)
  return { ...all, ...map, asked, time, stop, runTooltipScan: createTooltipScan({ ...all, map }) }
}

test('finds the controls around a window’s content, and remembers those with names', async () => {
  const { uiMapScanBridge, uiMapLearnedBridge } = fixture()
  const found = await uiMapScanBridge({ pid: 7 })
  const place = { group: 'Tools', groupKind: 'toolbar', role: 'button', order: 0 }
  // The button starts where the window does, at (100, 50), so both offsets are 0. Its 50 of 1000
  // and 25 of 500 points both give 0.05.
  const rel = { x: 0, y: 0, w: 0.05, h: 0.05 }
  const learned = { ...place, label: 'New Note', source: 'ax', rel, pack: 'New Note', seen: 1, at: 1000 }
  expect(found).toMatchObject({
    ok: true,
    windowClass: 'AXStandardWindow',
    controls: [
      { ...place, id: 0, label: 'New Note', rel, unnamed: false, identifier: 'new', enabled: false },
      { id: 1, label: '', unnamed: true },
      { id: 2 },
      { id: 3 },
    ],
    learned: [learned],
  })
  // The second scan meets the same control again, which raises `seen` to 2 and adds no second
  // entry.
  await uiMapScanBridge({ pid: 7 })
  expect(await uiMapLearnedBridge({ pid: 7 })).toEqual({
    ok: true,
    app: 'Editor',
    learned: [{ ...learned, seen: 2 }],
  })
})

test('learns nothing about an unknown application', async () => {
  const { uiMapScanBridge, uiMapLearnedBridge } = fixture({ bundle: '' })
  // Controls are found even so; it is just learning that needs to know the application. The empty
  // objects match any control, so only their number is checked.
  expect(await uiMapScanBridge({ pid: 7 })).toMatchObject({
    ok: true,
    controls: [{}, {}, {}, {}],
    learned: [],
  })
  expect(await uiMapLearnedBridge({ pid: 7 })).toEqual({ ok: false, learned: [] })
})

// The helper's own error is passed on, but cut from 50 to 40 characters.
test.each([
  [{ ok: true }, 'no-window'],
  [{ ok: false, error: 'x'.repeat(50) }, 'x'.repeat(40)],
  [{ ok: false }, 'helper-failed'],
  [[], 'helper-failed'],
])('reports why there is no scan: %o', async (reply, error) => {
  expect(await fixture({ reply }).uiMapScanBridge({ pid: 7 })).toEqual({
    ok: false,
    error,
    controls: [],
    learned: [],
  })
})

test('names controls by their tooltips, each once', async () => {
  // `i` counts the points, not the ids: the targets are buttons 1, 2 and 3, so result 0 belongs to
  // button 1. The skipped "Bold" is neither learned nor counted as hovered. 'length' shows why `i`
  // must be a number: as a property of the target list it would yield 3 and pass for a row.
  const tooltips = [
    { i: 0, text: 'Share', window: true, via: 'help' },
    { i: 1, text: '', window: true },
    { i: 2, text: 'Bold', skipped: 'moved' },
    { i: 9, text: 'Nobody' },
    { i: 'length', text: 'Nobody' },
  ]
  const { uiMapScanBridge, runTooltipScan, asked, store } = fixture({ tooltips })
  await uiMapScanBridge({ pid: 7 })
  // Of these ids, 0 has a name, 99 has no row, and the second 1 is a duplicate, which leaves three
  // targets.
  expect(await runTooltipScan({ pid: 7, ids: [0, 1, '2', 1, 3, 99] })).toEqual({
    ok: true,
    learned: [{ id: 1, label: 'Share', via: 'help', frame: button(1, '').frame, pack: 'Share' }],
    drawnOnly: 1,
    hovered: 2,
    restored: true,
  })
  // Centres of the buttons: button 1 starts at 200 and is 50 wide, so its x is 225.
  expect(asked.at(-1)).toMatchObject({ op: 'tooltip', points: [{ x: 225 }, { x: 325 }, { x: 425 }] })
  const learned = store.controlsFor({ bundleId: 'org.editor', version: '1.0' })
  expect(learned.map(({ label, source }) => [label, source])).toEqual([
    ['New Note', 'ax'],
    ['Share', 'tooltip'],
  ])
  // Another version finds nothing, since controls count only for the version they were recorded
  // under.
  expect(store.controlsFor({ bundleId: 'org.editor', version: '2.0' })).toEqual([])

  const nothing = 'nothing-to-read: those controls already have names, or are not in the last scan'
  // Button 1 was nameless until the run above wrote "Share" into the last scan's row, so now
  // neither id is a target.
  expect(await runTooltipScan({ pid: 7, ids: [0, 1] })).toMatchObject({ ok: false, error: nothing })
})

test('reads no tooltips without a fresh scan, or after a stop', async () => {
  const { uiMapScanBridge, runTooltipScan, asked, time, stop } = fixture()
  const stale = { ok: false, error: 'no-fresh-scan: run find_command again first' }
  // Having no scan is refused in the same way as having an old one.
  expect(await runTooltipScan({ pid: 7, ids: [1] })).toMatchObject(stale)
  await uiMapScanBridge({ pid: 7 })
  stop.abort()
  expect(await runTooltipScan({ pid: 7, ids: [1] })).toMatchObject({ ok: false, error: 'aborted' })
  // Makes the scan of time 1000 exactly 60,000 ms old, the first age that is stale. That is
  // checked before the helper is asked, so the error is no longer 'aborted'.
  time.now += 60_000
  expect(await runTooltipScan({ pid: 7, ids: [1] })).toMatchObject(stale)
  // None of the three tooltip runs reached the helper.
  expect(asked.map(({ op }) => op)).toEqual(['scan'])
})
