import { expect, test } from 'vitest'
import { axCaptureWindow, axRowStateText, axViewOf, MAX_AX_ROWS, renderAxView } from './accessibility-view.ts'

const row = (index: number, tag: string, label: string, more = {}) => ({ index, tag, label, ...more })

test('renders a window as numbered controls and its text', () => {
  const view = axViewOf([
    row(4, 'button', 'Save'),
    row(5, 'text', 'Two lines\nof text'),
    row(6, 'checkbox', 'Wrap', { enabled: false, state: { checked: true } }),
    row(7, 'text', '  '),
    row(8, 'slider', ''),
  ])
  expect(renderAxView(view)).toBe(
    [
      'CONTROLS (3), each with its [index]:',
      '[4] button "Save"',
      '[6] checkbox "Wrap" (disabled) (checked)',
      '[8] slider',
      '',
      'TEXT IN THE WINDOW (1 lines):',
      'Two lines of text',
    ].join('\n'),
  )
  expect(renderAxView(axViewOf([row(0, 'heading', 'Inbox')]))).toMatch(/^TEXT/)
  expect(renderAxView(axViewOf([]))).toBe('')
})

test('counts the controls that exceed the limit', () => {
  const view = axViewOf(Array.from({ length: MAX_AX_ROWS + 5 }, (_, index) => row(index, 'button', 'x')))
  expect([view.controlCount, view.rows.length]).toEqual([MAX_AX_ROWS + 5, MAX_AX_ROWS])
  expect(renderAxView(view)).toContain(`the first ${MAX_AX_ROWS} of ${MAX_AX_ROWS + 5}`)
})

test('says how many lines of text there are beyond the limit', () => {
  const view = axViewOf(Array.from({ length: 900 }, (_, index) => row(index, 'text', `line ${index}`)))
  expect(renderAxView(view)).toMatch(/^TEXT IN THE WINDOW \(the first 200 of 900 lines\):\nline 0\n/)
})

test.each<[Parameters<typeof axRowStateText>[0], string]>([
  [undefined, ''],
  [{}, ''],
  [{ checked: false, selected: true, expanded: true }, ' (unchecked, selected, expanded)'],
  [{ checked: 'mixed', blocked: true }, ' (mixed, behind dialog)'],
  [{ scroll: { v: 0, h: 40 } }, ' (scrolled 40% across)'],
  [{ scroll: { v: 12.4, h: 3 } }, ' (scrolled 12%, 3% across)'],
  [{ scroll: { v: 0 } }, ''],
  [{ keys: '"cmd+(s)"', value: 'one\ntwo' }, ' (shortcut cmd+s) = "one two"'],
])('describes a state: %o', (state, text) => {
  expect(axRowStateText(state)).toBe(text)
})

test.each([
  [
    { owner: { windowId: 7 }, front: 'Notes', facts: { window: ' Trip ', app: 'notes ' } },
    { id: 7, title: 'Trip' },
  ],
  [{ owner: { windowId: 1.5 }, front: 'Notes', facts: { window: 'Inbox', app: 'Mail' } }, undefined],
  [{ facts: { window: 'Inbox' } }, undefined],
])('names the captured window, and never by another app’s title: %o', (source, window) => {
  expect(axCaptureWindow(source)).toEqual(window)
})
