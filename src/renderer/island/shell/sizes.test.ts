/*
 * Pins the figures that the sizing functions give and the choices that the morph helpers make, all
 * with fixed inputs. The width cases sit on the edges of the length bands, so a band that moves by
 * one character fails. The height cases follow one screen limit from the bare answer card to the
 * whole view. The morph cases change one input at a time against a plain switch.
 */
import { expect, it } from 'vitest'
import { leavingModeOf, type SwitchInputs, slabMorphFrom } from './morph.ts'
import { answerMaxH, dynamicAnswerWidth, islandSize } from './sizes.ts'

it.each([
  [{ text: 'x'.repeat(240) }, 360],
  [{ text: 'x'.repeat(241) }, 410],
  [{ text: 'x'.repeat(921) }, 600],
  [{ text: 'x'.repeat(1000), compact: true }, 540],
  [{ text: '', compact: true, hasCards: true }, 500],
  [{ text: '', compact: true, hasVisual: true }, 600],
])('sizes the answer card by its content (case %#)', (options, width) => {
  expect(dynamicAnswerWidth(options)).toBe(width)
})

it('keeps the answer card and its chips above 62% of the screen', () => {
  // 62% of 1000 is 620, less 38 for the top and 10 for the gap: 572. A screen of 10 would give 6 -
  // 48, so the floor of 0 applies.
  expect([answerMaxH(38, 1000), answerMaxH(38, 10)]).toEqual([572, 0])
  const safeArea = { top: 38, halfWidth: 105, fit: null }
  // With no global screen the height falls back to 900, which allows 510. The chips take 36 of it,
  // then gap and chips are added back: 474 + 10 + 36 = 520, and the top's 38 makes 558.
  expect(islandSize({ mode: 'answer', safeArea, measured: 5000, chipsHeight: 36 }).view.h).toBe(558)
})

it('starts a morph from the slab, unless the pill is being scaled', () => {
  const fallback = { w: 1, h: 1 }
  const slab = { left: -139.4, width: 600, height: 80 }
  // The slab's centre is at -139.4 + 300 = 160.6 and the pill's at 156, so the offset of 4.6 is
  // expected as 5.
  expect(slabMorphFrom({ left: 0, width: 312, height: 40 }, slab, 312, fallback)).toEqual({
    w: 600,
    h: 80,
    dx: 5,
  })
  // A pill 300 wide where 312 is expected is still being scaled. The check is for the same
  // fallback object, not an equal one.
  expect(slabMorphFrom({ left: 0, width: 300, height: 40 }, slab, 312, fallback)).toBe(fallback)
})

it.each<[string, Partial<SwitchInputs>, string | undefined]>([
  ['a plain switch', {}, 'working'],
  ['a hidden island', { revealed: false }, undefined],
  ['a return to the leaving view', { exitMode: 'answer' }, undefined],
  ['a second switch at once', { exitMode: 'panel', msSinceSwitch: 10 }, 'panel'],
  ['a second switch halfway', { exitMode: 'panel', msSinceSwitch: 200 }, 'working'],
  ['one strip after another', { next: 'listening' }, undefined],
  ['a panel that nobody saw', { previous: 'panel', msSinceReveal: 10 }, undefined],
])('picks the view that fades out for %s', (_name, change, leaving) => {
  const plain = { exitMode: undefined, revealed: true, msSinceReveal: 5000, msSinceSwitch: 5000 }
  // The change is spread last, so a case can also replace the previous or next mode.
  expect(leavingModeOf({ previous: 'working', next: 'answer', ...plain, ...change })).toBe(leaving)
})
