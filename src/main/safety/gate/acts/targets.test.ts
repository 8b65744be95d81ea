/*
 * Checks how a pointer target from an earlier observation is held against what the screen shows
 * now. Rows stand for what was observed and hits for what lies under the point, and the cases feed
 * pairs of them to the lookup, the inspection, the label match and the stale gate. Plain
 * rectangles, fixed change lists and settable clocks replace the desktop, so a case can sit
 * exactly on a limit. The stale gate carries state from one check to the next, which is why its
 * cases each build their own.
 */
import { describe, expect, it } from 'vitest'
import type { Frame } from '../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { layoutSnapshot } from '../../../../shared/desktop/layout-shift.ts'
import { compareTarget } from '../../../desktop/perception/elements/compare-target.ts'
import type { PointHit } from '../../../desktop/perception/elements/point-hit.ts'
import type { DirtyRect } from '../../../desktop/perception/geometry.ts'
import { inspectPoint } from './inspect-point.ts'
import { layoutShiftReason } from './layout-check.ts'
import { createObservationMemory } from './observation-memory.ts'
import { createStaleVoidGate, labelsMatch } from './stale-void.ts'

/**
 * Spans x 100 to 180 and y 100 to 120, with the far edges outside; the point below is its centre.
 */
const BOX = { x: 100, y: 100, w: 80, h: 20 }
const POINT = { x: 140, y: 110 }
const row = (label: string, bbox: Frame = BOX, tag = 'button'): GuideElement => ({
  index: 0,
  tag,
  label,
  bbox,
  inViewport: true,
})
/**
 * Agrees with the row "Save" in label and frame, so a case states just the facts that differ.
 */
const hit = (facts: Partial<PointHit> = {}): PointHit => ({
  role: 'AXButton',
  label: 'Save',
  frame: BOX,
  ...facts,
})

it('finds the smallest row at a point until the observation is 30 s old', () => {
  let now = 29_999
  const memory = createObservationMemory(() => now)
  // "Save" and "Twin" both cover 80 × 20 = 1600 square pixels, and the stable sort keeps the
  // earlier one.
  memory.record({ at: 0, elements: [row('Form', { x: 0, y: 0, w: 500, h: 500 }), row('Save'), row('Twin')] })
  expect(memory.computerElementAt(POINT)?.label).toBe('Save')
  // 100 + 80 = 180 is the right edge, which no longer belongs to the button, so the form behind it
  // is found.
  expect(memory.computerElementAt({ x: 180, y: 110 })?.label).toBe('Form')
  // An age equal to the limit already counts as stale, and the lookup then searches an empty list.
  now = 30_000
  expect(memory.computerElementAt(POINT)).toBeUndefined()
})

// The control that lies elsewhere still contains the point and keeps the label, so its frame alone
// makes it shifted. For a group, the aimed button is still the control that is reported.
it.each<[string, Partial<PointHit>, boolean, string]>([
  ['the same control', {}, false, 'AXButton Save'],
  ['another label', { label: 'Delete' }, true, 'AXButton Delete'],
  ['a control that lies elsewhere', { frame: { ...BOX, x: 135, y: 108, w: 200 } }, true, 'AXButton Save'],
  [
    'a group around it',
    { role: 'AXGroup', label: 'Form', frame: { ...BOX, w: 112 } },
    false,
    'AXButton Save',
  ],
  ['its caption', { role: 'AXStaticText', frame: { x: 110, y: 102, w: 50, h: 16 } }, false, 'AXButton Save'],
])('inspects a hit on %s', (_name, facts, shifted, control) => {
  const inspection = inspectPoint(row('Save'), hit(facts))
  expect([inspection.shifted, `${inspection.control?.role} ${inspection.label}`]).toEqual([shifted, control])
})

// "Log in" doesn't match the link's label, so what surrounds the text decides. In the third case
// the link is listed too, but after a button with another label.
it.each<[string, PointHit['around'], boolean]>([
  ['its own text under another name', [{ tag: 'link', label: 'Sign in to your account' }], false],
  ['the text of another link', [{ tag: 'link', label: 'Leave' }], true],
  [
    'the text of a button within it',
    [
      { tag: 'button', label: 'Delete' },
      { tag: 'link', label: 'Sign in to your account' },
    ],
    true,
  ],
  ['a text in nothing', [], true],
])('inspects a link that shows %s', (_name, around, shifted) => {
  const link = row('Sign in to your account', BOX, 'link')
  const text = hit({ role: 'AXStaticText', tag: 'text', label: 'Log in', around })
  expect(inspectPoint(link, text).shifted).toBe(shifted)
  // Both functions must judge a pair alike, or a click could pass one check and fail the other.
  expect(compareTarget(link, text)).toBe(shifted ? 'target-changed' : 'same')
})

const caption = (label: string, bbox = { x: 110, y: 102, w: 50, h: 16 }) => row(label, bbox, 'text')
it.each<[string, string, GuideElement[], PointHit | null, string]>([
  ['in a button', 'Delete 3 items', [row('Delete 3 items')], null, 'AXButton Delete 3 items'],
  ['in a link', 'Place order', [row('Place order', BOX, 'link')], null, 'AXLink Place order'],
  [
    'under another name',
    'Pay now',
    [row('Submit')],
    hit({ role: 'AXStaticText', label: 'Pay now' }),
    'AXButton Submit',
  ],
  ['that nothing surrounds', 'Pay now', [row('Submit', { ...BOX, y: 300 })], null, 'AXText Pay now'],
])('judges a click on a caption %s as a press of its control', (_name, label, rows, found, control) => {
  const text = caption(label)
  const inspection = inspectPoint(text, found, [...rows, text])
  expect([inspection.shifted, `${inspection.control?.role} ${inspection.label}`]).toEqual([false, control])
})

// A difference of 4 px is tolerated and 5 px is not. In the last case the button goes from y 100
// to 130, inside the compared region, which spans y 70 to 150.
it.each<[Partial<Frame>, number, string | undefined]>([
  [{ w: 604 }, 0, undefined],
  [{ w: 605 }, 0, 'window-resized'],
  [{ x: 300 }, 0, 'window-moved'],
  [{}, 30, 'toolbar-or-layout-moved'],
])('compares a window changed by %j, with its rows %i lower', (change, down, reason) => {
  const win = { x: 0, y: 0, w: 600, h: 400 }
  const captured = { win, snap: layoutSnapshot([row('Save')], win) }
  const rows = [row('Save', { ...BOX, y: BOX.y + down })]
  expect(layoutShiftReason(POINT, captured, { ...win, ...change }, rows)).toBe(reason)
})

// A label that is the beginning of another matches from 8 characters on: "Download" has 8,
// "Export" has 6.
it.each([
  ['Save As…', 'save as', true],
  ['Export ▸', 'Export', true],
  ['Open Recent ⌘O', 'Open Recent', true],
  ['Export', 'Exports', false],
  ['Download', 'Downloads', true],
  ['', '', false],
])('matches "%s" with "%s": %s', (one, other, matches) => {
  expect(labelsMatch(one, other)).toBe(matches)
})

describe('the stale gate', () => {
  const CHANGED: DirtyRect[] = [[0, 0, 400, 400]]
  function setUp(rects: DirtyRect[] | null) {
    const clock = { now: 0 }
    const gate = createStaleVoidGate({
      evidence: () => ({ rectsSince: () => rects }),
      // Without live rows, the label at the point can be confirmed by the hit alone.
      live: () => null,
      selfPid: 1,
      now: () => clock.now,
    })
    const check = (found: PointHit | null, point = POINT) =>
      gate.check({ point, frameAt: 0, aimed: row('Save'), hit: found })
    return { gate, check, clock }
  }

  // An empty list ends the check before the hit is compared, so even "Delete" passes. Null means
  // that changes are unknown, and the hit still decides.
  it.each<[string, DirtyRect[] | null, PointHit | null, string | undefined]>([
    ['nothing changed', [], hit({ label: 'Delete' }), undefined],
    ['pixels changed around the same control', CHANGED, hit(), undefined],
    ['the control has another label', CHANGED, hit({ label: 'Delete' }), 'target-changed'],
    ['the label changed and there is no feed', null, hit({ label: 'Delete' }), 'target-changed'],
    ['pixels changed and the point cannot be read', CHANGED, null, 'pixels-changed'],
    ['nothing is known', null, null, undefined],
  ])('decides when %s', (_name, rects, found, reason) => {
    expect(setUp(rects).check(found)).toBe(reason)
  })

  // The watched square is 32 px wide, 1024 square pixels. A change of 2 × 16 covers about 3% of
  // it, below the minimum of 5%; 12 × 16 covers about 19%.
  it.each([
    [2, undefined],
    [12, 'pixels-changed'],
  ])('judges a change %i px wide beside a point without a row', (width, reason) => {
    const { gate } = setUp([[POINT.x, POINT.y, width, 16]])
    expect(gate.check({ point: POINT, frameAt: 0, hit: null })).toBe(reason)
  })

  // The repeated place is let through, which also empties the list. The places at 100 and 200 then
  // fill it again, so the one at 300 passes as the third in a row.
  it('withholds once for a place, and at most twice in a row', () => {
    const { check } = setUp(CHANGED)
    const places = [0, 0, 100, 200, 300].map((x) => ({ x, y: 0 }))
    expect(places.map((point) => !!check(null, point))).toEqual([true, false, true, true, false])
  })

  // Both limits are inclusive, and exceeding either one is enough for the hover not to explain the
  // change.
  it.each([
    [10_000, 420, undefined],
    [10_001, 0, 'pixels-changed'],
    [0, 421, 'pixels-changed'],
  ])('judges a change %i ms after its own hover %i px away', (age, distance, reason) => {
    const { gate, check, clock } = setUp(CHANGED)
    gate.noteMenuOrHover({ x: POINT.x + distance, y: POINT.y })
    // The hover was noted at time 0, so the clock may advance only after the note.
    clock.now = age
    expect(check(null)).toBe(reason)
  })
})
