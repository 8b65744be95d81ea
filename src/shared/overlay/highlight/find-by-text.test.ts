/*
 * Checks which on-screen element a model's wording picks, and when the search must give up. Each
 * case holds a query, the elements on screen and the index of the expected one, with -1 for none.
 * The elements share one size unless a case overrides it, so that label, tag, role and area
 * decide.
 */
import { expect, it } from 'vitest'
import type { GuideElement } from '../../desktop/guide-element.ts'
import { type HighlightQuery, resolveElementByText } from './find-by-text.ts'

/**
 * The sidebar band ends at x = 340 and the top bar at y = 150. Centres count: a row at SIDEBAR has
 * its centre at x = 60, while MAIN and LOWER lie outside both bands, so neither can win a tie.
 */
const WINDOW = { x: 0, y: 0, w: 1000, h: 800 }
const [SIDEBAR, MAIN, LOWER] = [
  { x: 20, y: 400 },
  { x: 600, y: 400 },
  { x: 600, y: 500 },
]

/**
 * The place is spread last, so it can also replace the size: 1000 × 400 = 400,000 exceeds the
 * 360,000 that 45% of the window allows.
 */
const row = (label: string, place: object = MAIN, tag = 'button'): GuideElement => ({
  index: 0,
  label,
  tag,
  inViewport: true,
  bbox: { x: 0, y: 0, w: 80, h: 30, ...place },
})

// A named area outranks the score: "Auto save" in the sidebar gets 180 and the equal label outside
// it 313, yet the first wins.
it.each<[string, HighlightQuery, GuideElement[], number]>([
  ['the equal label before a longer one', { text: 'save' }, [row('Save as'), row('Save…', LOWER)], 1],
  ['a control before a text', { text: 'Save' }, [row('Save', MAIN, 'text'), row('Save', LOWER)], 1],
  ['the hinted role', { text: 'Save', role: 'AXLink' }, [row('Save'), row('Save', LOWER, 'link')], 1],
  [
    'a worse match in the named area',
    { text: 'Save', area: 'sidebar' },
    [row('Save'), row('Auto save', SIDEBAR)],
    1,
  ],
  ['the one in the sidebar on a tie', { text: 'Save' }, [row('Save'), row('Save', SIDEBAR)], 1],
  ['nothing on any other tie', { text: 'Save' }, [row('Save'), row('Save', LOWER)], -1],
  ['nothing for a short word inside a label', { text: 'as' }, [row('Save as')], -1],
  ['nothing for a word inside prose', { text: 'save' }, [row('Please save it', MAIN, 'text')], -1],
  ['nothing that fills half the window', { text: 'Save' }, [row('Save', { w: 1000, h: 400 })], -1],
  [
    'a menu item outside the window',
    { text: 'Save' },
    [row('Save', { y: -50 }), row('Save', { y: -90 }, 'menuitem')],
    1,
  ],
  [
    'a menu, by its kind',
    { text: 'the File menu' },
    [row('File', MAIN, 'tab'), row('File', {}, 'menubaritem')],
    1,
  ],
  [
    'no control that only has the verb',
    { text: 'Close tab' },
    [row('Close'), row('Close window', LOWER)],
    -1,
  ],
  ['a tab that is named by a verb', { text: 'Insert tab' }, [row('Insert'), row('Insert', LOWER, 'tab')], 1],
  ['a tab that is drawn as a radio button', { text: 'Insert tab' }, [row('Insert', MAIN, 'radiobutton')], 0],
  ['a link that is drawn as a button', { text: 'Download link' }, [row('Download')], 0],
  ['the item of a menu path', { text: 'File > “Save As...”' }, [row('Save ⌘S'), row('Save As… ⇧⌘S')], 1],
  ['a label with a shortcut', { text: 'Save' }, [row('Save As… Ctrl+Shift+S'), row('Save Ctrl+S')], 1],
  ['a label that is joined otherwise', { text: 'WiFi' }, [row('Wi‑Fi Assistant'), row('Wi‑Fi')], 1],
  ['a label of one sign', { text: '-' }, [row(''), row('-')], 1],
  ['nothing for the opposite', { text: 'Save' }, [row('Don’t Save'), row('Cancel')], -1],
  [
    'the dialog’s button before one that the dialog covers',
    { text: 'Cancel' },
    [{ ...row('Cancel'), ax: { blocked: true } }, row('Cancel', LOWER)],
    1,
  ],
  ['a label with special characters', { text: 'C++ (new' }, [row('C++ (new file)')], 0],
])('picks %s', (_what, query, elements, at) => {
  // Index -1 reads undefined, which is also what a null result gives here. Comparing by identity
  // tells apart elements with the same label.
  expect(resolveElementByText(query, elements, WINDOW)?.element).toBe(elements[at])
})
