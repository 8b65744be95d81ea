/*
 * Checks which controls a query finds and whether a tooltip scan was needed for it, with a fake
 * scan of one named button and one without a name.
 */
import { expect, test, vi } from 'vitest'
import type { Desktop } from '../deps.ts'
import { createWindowControls } from './window-controls.ts'

const at = (x: number) => ({ x, y: 0, w: 0.1, h: 0.1 })
const control = (id: number, label: string) => ({
  id,
  label,
  role: 'button',
  group: '',
  rel: at(id / 10),
  frame: at(id * 50),
  unnamed: !label,
})

// The last column counts tooltip scans. A learned label at x 0.2 matches control 2, whose place is
// 2 / 10, so no scan is needed there.
test.each([
  ['named controls that fit', 'bold text', [], ['Bold'], 0],
  ['the tooltips of buttons without a name', 'shrink', [], ['Shrink image'], 1],
  [
    'a name from an earlier tooltip',
    'shrink',
    [{ role: 'button', label: 'Shrink image', rel: at(0.2) }],
    ['Shrink image'],
    0,
  ],
  ['all names when none fits', 'export', [], ['Bold', 'Shrink image'], 1],
])('finds %s', async (_name, query, learned, labels, scans) => {
  const runTooltipScan = vi.fn(async () => ({ ok: true, learned: [{ id: 2, label: 'Shrink image' }] }))
  const uiMapScanBridge = async () => ({ ok: true, learned, controls: [control(1, 'Bold'), control(2, '')] })
  const find = createWindowControls({ appMenus: { uiMapScanBridge, runTooltipScan } } as unknown as Desktop)
  expect((await find({ pid: 7, query })).map(({ label }) => label)).toEqual(labels)
  expect(runTooltipScan).toHaveBeenCalledTimes(scans)
})
