/*
 * Checks the pure helpers between the model's loosely written input and the screen: scaling
 * coordinates, finding rows, normalizing steps and menu paths, judging finish checks and
 * shortening context text. No run is started here; the tests pass hand-made rows and inputs
 * straight to a helper and compare what it returns.
 */
import { expect, test } from 'vitest'
import { pickElement } from '../keys/selectors.ts'
import { formatDomSnapshotForModel } from './context/dom-snapshot.ts'
import { userBrowserLine } from './context/user-lines.ts'
import { evaluateFinishChecks, parseFinishInput } from './finish.ts'
import { dipPointToCapture, normalizeZoomRect, scaleModelInputToCapture } from './geometry.ts'
import { row } from './hands.testing.ts'
import { stripLedgerMarkers } from './ledger-markers.ts'
import { normalizeSequenceStep, parseAxMenuPath } from './sequence/steps.ts'
import { findAxElement, normalizeHighlightTargets, sameRowIn } from './targets.ts'

/**
 * The capture is twice the model's picture on both axes, which gives the factor 2 in the numbers
 * below.
 */
const GEOMETRY = { modelW: 1024, modelH: 640, capW: 2048, capH: 1280 }

test('scales a whole-picture region to the whole capture and orders its corners', () => {
  const scaled = scaleModelInputToCapture({ region: [0, 0, 1024, 640], path: [[1, 2, 9], 'x'] }, GEOMETRY)
  // The far edge, 1024 by 640, is valid for a region although it lies outside for a click. In a
  // path the first two numbers of a point are scaled; the extra 9 and the entry that is no point
  // pass through unchanged.
  expect(scaled).toEqual({ region: [0, 0, 2048, 1280], path: [[2, 4, 9], 'x'] })
  expect(normalizeZoomRect({ region: [300, 200, 100, 50] })).toEqual({ x1: 100, y1: 50, x2: 300, y2: 200 })
})

test.each([
  [
    [-1024, 100],
    [0, 0],
  ],
  [
    [-512, 420],
    [1024, 640],
  ],
  [[0, 420], null],
])('maps the desktop point %j onto a scaled display left of the main one', ([x = 0, y = 0], pixels) => {
  // The display starts at (-1024, 100), so (-512, 420) lies 512 and 320 into it, and doubling
  // gives (1024, 640). The point (0, 420) is 1024 in, just past the right edge, and yields null.
  expect(dipPointToCapture([x, y], { x: -1024, y: 100, width: 1024, height: 640 }, GEOMETRY)).toEqual(pixels)
})

test.each([
  [{ label: ' save ' }, 2],
  [{ label: 'save', role: 'AXLink' }, 1],
  [{ handleId: 'gone', index: 1 }, 1],
  [{ label: 'Total' }, undefined],
])('finds the row for %j', (step, index) => {
  // Case and outer spaces are ignored, and the exact "Save" beats "Save As" unless a role asks for
  // the link. A handle that no longer exists falls back to the index. The row read from pixels is
  // not found by its label.
  const rows = [
    row(0, 'text', 'Total', { source: 'pixel' }),
    row(1, 'link', 'Save As'),
    row(2, 'button', 'Save'),
  ]
  expect(findAxElement(rows, step)?.index).toBe(index)
})

test.each([
  ["Don't Save", 'Don’t Save'],
  ['Save...', 'Save…'],
  ['save', 'Save…'],
  ['Sign in', 'Sign in'],
  ['OK', undefined],
  ['Dana', '\u200eDana'],
  ['Zo\u00e9.pdf', 'Zoe\u0301.pdf'],
])('finds the control that is meant by "%s"', (label, found) => {
  // Apostrophes, ellipses, invisible direction marks and composed or decomposed accents must not
  // prevent a match. "OK" finds nothing although "Bookmarks" contains those letters, and "Sign in"
  // means the button, not the heading.
  const rows = [
    row(0, 'text', 'You can save your changes in a new file.'),
    row(1, 'heading', 'Sign in'),
    row(2, 'button', 'Bookmarks'),
    row(3, 'button', 'Don’t Save'),
    row(4, 'button', 'Save…'),
    row(5, 'button', 'Sign in'),
    row(6, 'row', '\u200eDana'),
    row(7, 'row', 'Zoe\u0301.pdf'),
  ]
  // `findLast` picks the button because the heading with the same label comes earlier. For "OK"
  // there is no such row, hence the null.
  expect(findAxElement(rows, { label })).toBe(rows.findLast((each) => each.label === found) ?? null)
  expect(pickElement(rows, { label_has: label })?.label).toBe(found)
})

test('finds the button of a dialog before that of the window behind it', () => {
  const behind = row(0, 'button', 'Cancel', { ax: { blocked: true } })
  const ownCard = row(1, 'button', 'Cancel', { ax: { elsewhere: 'jarn' } })
  const inDialog = row(2, 'button', 'Cancel the upload')
  // The dialog's button wins although its label fits less exactly, since the other two are blocked
  // or lie in another window. On its own, the blocked one is still found.
  expect(findAxElement([behind, ownCard, inDialog], { label: 'cancel' })).toBe(inDialog)
  expect(findAxElement([behind], { label: 'cancel' })).toBe(behind)
})

test("prefers a page's field to the browser's field of the same name", () => {
  const bar = row(0, 'textfield', 'Address')
  const inPage = row(1, 'textfield', 'Address', { target: { document: 'https://shop.example/' } })
  expect(findAxElement([bar, inPage], { label: 'address' })).toBe(inPage)
  expect(findAxElement([bar], { label: 'address' })).toBe(bar)
})

// Ids from the two sources cannot be compared, so across sources the row is matched by what it
// shows, and only if a single row fits. Two candidates give null, and so does a DOM row with a
// different id.
test('finds a row of the page again when only the accessibility tree still answers', () => {
  const button = (source: 'dom' | 'ax', id: string) =>
    row(1, 'button', 'Place order', { target: { source, id } })
  const read = button('ax', '7')
  expect(sameRowIn([row(0, 'text', 'Total'), read], button('dom', 'n4'))).toBe(read)
  expect(sameRowIn([read, button('ax', '8')], button('dom', 'n4'))).toBeNull()
  expect(sameRowIn([button('dom', 'n5')], button('dom', 'n4'))).toBeNull()
})

test('turns highlight regions into fractions and drops a target that names nothing', () => {
  // The region starts at half the width and height. Its 900 would run past the right edge, so it
  // is cut to the remaining 512, which is 0.5; the height is 64 of 640, or 0.1.
  const targets = [{ note: 'only' }, { index: 0 }, { region: { x: 512, y: 320, w: 900, h: 64 } }]
  expect(normalizeHighlightTargets(targets, GEOMETRY)).toEqual([
    { index: 0 },
    { region: { x: 0.5, y: 0.5, w: 0.5, h: 0.1 } },
  ])
})

// The model may write the op as a key or under `action`; both become `op`. An unknown op gives
// null, so it cannot run as something else.
test.each([
  [{ type: 'hello' }, { op: 'type', text: 'hello' }],
  [{ click: { label: 'OK' } }, { op: 'click', label: 'OK' }],
  [
    { action: 'key', text: 'a' },
    { op: 'key', action: 'key', text: 'a' },
  ],
  [{ op: 'swipe' }, null],
])('normalizes the step %j', (raw, step) => {
  expect(normalizeSequenceStep(raw)).toEqual(step)
})

// A slash separates entries only if the path has no arrow, so "PDF/A" survives in the first two
// inputs, while "File/Export/PDF" is split at its slashes.
test.each([
  [{ path: 'File -> Export > PDF/A' }],
  [{ menu: 'File', submenu: 'Export', item: ' PDF/A' }],
  [{ path: 'File/Export/PDF' }, 'PDF'],
])('reads the menu path of %j', (input, last = 'PDF/A') => {
  expect(parseAxMenuPath(input)).toEqual(['File', 'Export', last])
})

// The "]]}" inside the quoted JSON string does not close the marker, and an unclosed marker is
// removed up to the end. Ordinary double brackets stay.
test.each([
  ['a [[RESULT:{"x":"]]}\\""}]] b', 'a b'],
  ['a [[TASK_STEPS: never closed', 'a'],
  ['a [[wiki link]] b', 'a [[wiki link]] b'],
])('strips the markers of %s', (text, stripped) => {
  expect(stripLedgerMarkers(text)).toBe(stripped)
})

test.each([
  ['appears', 0, 1, true],
  ['appears', 1, 1, false],
  ['gone', 1, 0, true],
  ['gone', 0, 0, false],
])('judges "%s" with %i rows before and %i after', (state, before, after, ok) => {
  // The check with the unknown state is dropped in parsing. The other finds "milk" in the value
  // "Oat Milk", ignoring case. "gone" needs a row that was there before: 0 before and 0 after
  // proves nothing.
  const { checks } = parseFinishInput({
    checks: [
      { label: 'milk', state },
      { label: 'x', state: 'maybe' },
    ],
  })
  const rows = (count: number) => Array(count).fill(row(0, 'textarea', 'Note', { value: 'Oat Milk' }))
  expect(evaluateFinishChecks(checks, [rows(before)], rows(after)).ok).toBe(ok)
})

test('takes a draft that was sent for a new text', () => {
  const checks = [{ label: 'hello', state: 'appears' } as const]
  const box = (value: string) => row(0, 'textfield', 'Message', { value })
  // "hello" is on screen before and after, but it has moved from the input field to a message,
  // which counts as new. If it still stands in the field, nothing was sent.
  expect(evaluateFinishChecks(checks, [[box('hello')]], [box(''), row(1, 'text', 'hello')]).ok).toBe(true)
  expect(evaluateFinishChecks(checks, [[box('hello')]], [box('hello')]).ok).toBe(false)
})

test("does not take a text in Jarn's own window as proof", () => {
  const said = row(0, 'text', 'Sent', { ax: { elsewhere: 'jarn' } })
  const checks = [{ label: 'sent', state: 'appears' } as const]
  expect(evaluateFinishChecks(checks, [[]], [said]).ok).toBe(false)
  // "Consent" contains the letters of "sent", but the match has to begin at a word.
  expect(evaluateFinishChecks(checks, [[]], [row(0, 'text', 'Consent')]).ok).toBe(false)
  expect(evaluateFinishChecks(checks, [[]], [row(0, 'text', 'Sent')]).ok).toBe(true)
})

test("lists each of the browser's pages once, without its query, and the one that the task names first", async () => {
  const tabs = [
    { title: 'News', url: 'https://a.org/?token=1' },
    { url: 'https://a.org/?token=2' },
    { title: 'Invoices', url: 'https://b.org/' },
  ]
  const text = await userBrowserLine(
    async () => 'Firefox',
    async () => tabs,
    'find my invoices',
  )
  // The first two lines are skipped as they are not part of the list. Both a.org tabs differ just
  // in their query, so they shrink to one entry, and the pattern without a question mark proves
  // that the token is gone.
  expect(text.split('\n').slice(2)).toEqual([
    expect.stringMatching(/^- Invoices/),
    expect.stringMatching(/^- News — [^?]+$/),
  ])
})

test('keeps a DOM snapshot within its limit', () => {
  const nodes = Array.from({ length: 200 }, (_, nodeId) => ({
    nodeId: `n${nodeId}`,
    role: 'link',
    label: 'x'.repeat(200),
  }))
  const text = formatDomSnapshotForModel({ title: 'T', nodes })
  // The header still gives the full count of 200 nodes, even though the limit leaves no room for
  // all of them; labels are cut to 80 characters.
  expect(text).toMatch(/^DOM SNAPSHOT "T" \(200 nodes\)\n\[n0\] link "x{80}"\n/)
  expect(text.length).toBeLessThanOrEqual(6000)
})

test('takes a second equal message for sent when the chat before the act did not hold it', () => {
  const checks = [{ label: 'On my way', state: 'appears' } as const]
  const message = row(0, 'text', 'On my way')
  // The earlier looks are passed oldest first. The message was seen once but was absent from the
  // latest look before the act, so its presence now is new. In the second call it was there all
  // along.
  expect(evaluateFinishChecks(checks, [[message], []], [message]).ok).toBe(true)
  expect(evaluateFinishChecks(checks, [[message], [message]], [message]).ok).toBe(false)
})
