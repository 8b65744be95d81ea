import { expect, test } from 'vitest'
import { isCalled, labelMatch } from './label-match.ts'

test.each([
  ['Don’t Save…', "don't save", 3],
  ['Save As…', 'Save', 2],
  ['Mara Lind, 2 unread', 'mara lind', 2],
  ['Open the Shop', 'shop', 1],
  ['Systemeinstellungen', 'Einstellungen', 1],
  ['メールを送信', '送信', 1],
  ['Wi\u2011Fi', 'Wi-Fi', 3],
  ['Don’t Save', 'Save', 0],
  ['Unsubscribe', 'Subscribe', 0],
  ['Deselect All', 'Select All', 0],
  ['Never Allow', 'Allow', 0],
  ['Cancel the order', 'Order', 0],
  ['Message not sent', 'Sent', 0],
  ['Failed to connect', 'Connect', 0],
  ['Nicht speichern', 'Speichern', 0],
  ['Following', 'Follow', 0],
  ['Pay with PayPal', 'PayPal', 1],
  ['PayPal', 'Pay', 0],
  ['Incomplete', 'Complete', 0],
  ['In-store pickup', 'Store pickup', 1],
  ["You haven't saved", 'Saved', 0],
  ['Invoice No 2024', '2024', 1],
  ['Re: Budget', 'Budget', 1],
  ['Add + New', '+ New', 1],
  ['Open C:\\Users (2', 'C:\\Users (2', 1],
  ['Autosave', 'Save', 0],
  ['Bookmarks', 'OK', 0],
  ['Save', ' ', 0],
])('rates the label "%s" for "%s" as %i', (label, wanted, rating) => {
  expect(labelMatch(label, wanted)).toBe(rating)
})

test.each([
  ['Basket', true],
  ['Basket (3)', true],
  ['BASKET 12', true],
  ['Basket, 3 items', true],
  ['Basket (3 items)', true],
  ['Basket 3 items', true],
  ['Basket: 99+', true],
  ['Basket deals', false],
  ['Basket 3 for 2 offers', false],
  ['Add a mug to the basket', false],
  ['Baskets', false],
])('a control with the label "%s" is called "basket": %s', (label, expected) => {
  expect(isCalled(label, 'basket')).toBe(expected)
})
