import { expect, test } from 'vitest'
import type { GuideElement } from '../../../shared/desktop/guide-element.ts'
import { windowTextOf } from './window-text.ts'

type Row = [tag: string, label: string, place: [x: number, w: number], more?: Partial<GuideElement>]

const textOf = (...rows: Row[]) =>
  windowTextOf(
    rows.map(([tag, label, [x, w], more]) => ({ tag, label, bbox: { x, y: 0, w, h: 20 }, ...more })),
    1000,
  ).split('\n')

test('says the words of a list row once, however often its cells and buttons repeat them', () => {
  expect(
    textOf(
      ['menubar', 'Menus', [0, 200]],
      ['row', 'Shopping 11:51 Bread Delete Shopping', [0, 200]],
      ['cell', 'Shopping 11:51 Bread', [0, 170]],
      ['cell', 'Delete Shopping', [170, 30]],
      ['button', 'Delete Shopping', [170, 30]],
      ['link', 'Basket', [300, 50]],
      ['text', 'Basket', [300, 50]],
      ['button', 'Add', [400, 20]],
      ['button', 'Add', [450, 20]],
    ),
  ).toEqual(['Shopping 11:51 Bread', 'Basket', 'Delete Shopping', 'Add', 'Add'])
})

test('keeps links and the cells of a table between the texts around them', () => {
  expect(
    textOf(
      ['heading', 'Offers', [0, 90]],
      ['button', 'Search', [100, 40]],
      ['link', 'Soup mug', [0, 40]],
      ['text', '€ 13', [50, 40]],
      ['cell', 'Nights', [0, 40]],
      ['cell', '3', [50, 40]],
    ),
  ).toEqual(['Offers', 'Soup mug', '€ 13', 'Nights', '3', 'Search'])
})

test('says what a form holds, except a password', () => {
  expect(
    textOf(
      ['text', 'Passenger', [0, 50]],
      ['textfield', 'Passenger', [60, 90], { value: 'Ada' }],
      ['textfield', 'Colour', [160, 90]],
      ['combobox', 'Crossing', [260, 90], { value: 'Morning' }],
      ['checkbox', 'Bicycle', [360, 20], { ax: { checked: false } }],
      ['text', 'Bicycle', [360, 20]],
      ['radio', 'Cash', [400, 20], { value: '1' }],
      ['textfield', 'Login', [460, 90], { value: 'hunter2', ax: { subrole: 'AXSecureTextField' } }],
      ['scrollbar', 'Down', [600, 9], { value: '0.4' }],
      ['textarea', '', [700, 90], { value: 'By the window' }],
      ['cell', 'B2', [800, 90], { value: '12.50' }],
    ),
  ).toEqual([
    'Passenger',
    'Bicycle',
    'By the window',
    'Passenger = "Ada"',
    'Colour',
    'Crossing = "Morning"',
    'Bicycle (unchecked)',
    'Cash (selected)',
    'Login',
    'Down',
    'B2 = "12.50"',
  ])
})
