import { expect, test } from 'vitest'
import { labelMatch } from './label-match.ts'

test.each([
  ['Don’t Save…', "don't save", 3],
  ['Save As…', 'Save', 2],
  ['Mara Lind, 2 unread', 'mara lind', 2],
  ['Open the Shop', 'shop', 1],
  ['Systemeinstellungen', 'Einstellungen', 1],
  ['メールを送信', '送信', 1],
  ['Don’t Save', 'Save', 0],
  ['Autosave', 'Save', 0],
  ['Bookmarks', 'OK', 0],
  ['Save', ' ', 0],
])('rates the label "%s" for "%s" as %i', (label, wanted, rating) => {
  expect(labelMatch(label, wanted)).toBe(rating)
})
