/*
 * Checks how loose input becomes a step card, and where the card and the companion character land
 * on a display. The positions are exact, so changing a default size, gap or inset breaks these
 * rows.
 */
import { expect, it } from 'vitest'
import { companionLayout, companionSpot } from './companion.ts'
import { cleanStepCard, placeCardBeside } from './step-card.ts'

// A total of 1.4 rounds to 1, while 0.6 is below 1 and is dropped. The values 1 and 'yes' are not
// accepted as true.
it.each([
  [
    { step: 2.5, total: 1.4 },
    { step: 3, total: 1 },
  ],
  [{ step: -3, total: 0.6, title: '  ' }, { step: 1 }],
  [{ step: 250, mode: 'demo', canBack: 1, ring: 'yes', text: 7 }, { step: 99 }],
  [
    { step: 'x', title: ` ${'t'.repeat(90)}` },
    { step: 1, title: 't'.repeat(80) },
  ],
])('cleans the card %o', (given, card) => {
  expect(cleanStepCard(given)).toEqual({ text: '', ring: false, ...card })
})

// With a card of 260 by 140, the left place is x = 1400 - 260 - 12 = 1128, and y is held at 500 -
// 8 - 140 = 352. The narrow display leaves 270 - 16 = 254, less than the card's width.
it.each([
  ['right of the target', { x: 100, y: 0, w: 50, h: 20 }, 1440, { x: 162, y: 8 }],
  ['left of a target at the right edge', { x: 1400, y: 480, w: 40, h: 20 }, 1440, { x: 1128, y: 352 }],
  ['above a wide target at the bottom', { x: 0, y: 400, w: 1440, h: 100 }, 1440, { x: 8, y: 248 }],
  ['nowhere on a narrow display', { x: 0, y: 0, w: 10, h: 10 }, 270, null],
])('places the card %s', (_name, target, w, place) => {
  expect(placeCardBeside(target, { x: 0, y: 0, w, h: 500 })).toEqual(place)
})

it('keeps the explanation of a menu out of the notch', () => {
  const layout = companionLayout({ x: 480, y: 0, w: 60, h: 24 }, { x: 0, y: 0, w: 1440, h: 900 })
  expect(layout?.card).toMatchObject({ x: 644, y: 40 })
})

it.each([
  ['where nothing stands', [], false, { x: 259, y: 145 }],
  ['below a button, beside a card', [{ x: 220, y: 100, w: 60, h: 30 }], true, { x: 259, y: 165 }],
  ['past a price', [{ x: 214, y: 100, w: 60, h: 160 }], false, { x: 309, y: 145 }],
])('puts the character %s', (_name, elements, hasCard, spot) => {
  const display = { x: 0, y: 0, w: 1440, h: 900 }
  expect(companionSpot({ x: 100, y: 100, w: 100, h: 20 }, display, elements, hasCard)).toEqual(spot)
})
