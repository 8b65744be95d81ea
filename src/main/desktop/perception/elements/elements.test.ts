import { expect, it } from 'vitest'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { computeAxDiff } from './ax-diff.ts'
import { compareTarget, hitMoved } from './compare-target.ts'
import { coveredShare } from './covered-share.ts'
import { mergeElementRows } from './merge.ts'
import { clipPixelRowsToWindow, parsePixelRows } from './pixel-rows.ts'
import { parsePointHit } from './point-hit.ts'

const box = (x: number, y: number, w: number, h: number) => ({ x, y, w, h })
const pixel = (id: string, x: number, y: number, more = {}) => ({
  id,
  label: id,
  source: 'pixel',
  ...box(x, y, 40, 10),
  ...more,
})
const element = (tag: string, bbox: GuideElement['bbox']) => ({
  index: 0,
  label: tag,
  tag,
  bbox,
  inViewport: true,
})

it('drops malformed and repeated pixel rows, and takes no menu tag', () => {
  const rows = [
    pixel('a', 0, 0, { w: 0 }),
    pixel('a', 1, 1, { tag: 'menubar' }),
    pixel('a', 2, 2),
    pixel('b', 0, 0, { label: ' ' }),
    null,
  ]
  expect(parsePixelRows(rows)).toMatchObject([{ id: 'a', x: 1, tag: 'text' }])
})

it('keeps the pixel rows that are in the window, on the display and under no control', () => {
  const rows = parsePixelRows([
    pixel('low', 0, 300),
    pixel('capped', 0, 350),
    pixel('high', 0, 200),
    pixel('caption', 10, 10),
    pixel('off', 600, 0),
    pixel('outside', 0, 900),
  ])
  const clip = clipPixelRowsToWindow(rows, box(0, 0, 800, 400))
  const ax = [
    element('webarea', box(0, 0, 500, 500)),
    element('row', box(0, 0, 400, 40)),
    element('button', box(0, 0, 80, 30)),
  ]
  const merged = mergeElementRows(ax, clip.rows, { x: 0, y: 0, width: 500, height: 500 }, { maxPixelRows: 2 })
  expect(merged.elements.slice(3)).toMatchObject([
    { index: 3, pixelId: 'high' },
    { index: 4, pixelId: 'low' },
  ])
  expect({ ...merged, ...clip }).toMatchObject({
    clipped: 1,
    coveredBy: { button: 1 },
    offDisplay: 1,
    capped: 1,
  })
})

it('lists added, changed and removed rows in that order, up to the limit', () => {
  const before = [
    { id: 'a', tag: 'AXCheckbox', label: 'Bold' },
    { id: 'b', label: 'Gone' },
  ]
  const after = [
    { id: 'a', tag: 'AXCheckbox', label: 'Bold', index: 4, value: '1', ax: { selected: true } },
    { tag: 'button', label: 'OK', x: 1, y: 1 },
  ]
  expect(computeAxDiff(before, after, { maxEntries: 2 })).toEqual({
    added: ['+button "OK"'],
    changed: ['~[4] checkbox "Bold" ="1" (sel)'],
    removed: [],
    totalChanges: 3,
    truncated: true,
  })
})

it('lists a row as added when another process uses the id of an older one', () => {
  const rowOf = (pid: number, label: string) => ({ tag: 'row', label, target: { id: '1', pid } })
  const [old, added] = [rowOf(1, 'Inbox'), rowOf(2, 'Allow')]
  expect(computeAxDiff([old], [old, added])).toMatchObject({ added: ['+row "Allow"'], changed: [] })
})

const aimed = { tag: 'button', label: 'Send', bbox: box(100, 100, 80, 30), target: { pid: 7 } }
it.each([
  ['the element itself', { label: 'Send' }, 'same'],
  ['its icon', { label: 'arrow', ...box(104, 104, 16, 16) }, 'same'],
  ['its picture', { tag: 'image', label: 'arrow', around: [{ tag: 'button', label: 'Send' }] }, 'same'],
  [
    "another button's picture in its place",
    { tag: 'image', label: 'arrow', around: [{ tag: 'button', label: 'Delete' }] },
    'target-changed',
  ],
  ["another app's control inside it", { label: 'Allow', pid: 9, ...box(104, 104, 16, 16) }, 'covered'],
  ['another element in its place', { label: 'Delete' }, 'target-changed'],
  ['its toolbar', { label: 'Tools', ...box(0, 90, 500, 50) }, null],
  ["Jarn's own window", { label: 'Stop', pid: 1 }, null],
  ['a neighbour', { label: 'Delete', ...box(150, 100, 80, 30) }, 'different-element'],
])('judges a hit on %s', (_name, facts, verdict) => {
  const hit = parsePointHit(JSON.stringify({ ok: true, pid: 7, tag: 'button', ...aimed.bbox, ...facts }))!
  expect(compareTarget(aimed, hit, { selfPid: 1, seen: { pids: [7] } })).toBe(verdict)
})

it('measures movement and counts overlapping changes once', () => {
  expect([10, 120].map((shift) => hitMoved(aimed.bbox, { ...aimed.bbox, x: 100 + shift }))).toEqual([
    false,
    true,
  ])
  expect(
    coveredShare(
      [
        [0, 0, 60, 50],
        [40, 0, 60, 50],
        [0, 20, 100, 10],
        [100, 0, 9, 99],
      ],
      box(0, 0, 100, 100),
    ),
  ).toBe(0.5)
})
