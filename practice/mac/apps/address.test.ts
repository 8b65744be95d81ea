/*
 * Pins down how typed text becomes an address and how an address is shortened for display. The
 * port is passed in each time, since the default would be read from the page's location.
 */
import { expect, test } from 'vitest'
import { addressOf, shownAddress } from './address.ts'

test.each([
  ['', 'http://start.localhost:4000/'],
  ['shop.localhost', 'http://shop.localhost:4000/'],
  ['http://shop.localhost/basket?x=1', 'http://shop.localhost:4000/basket?x=1'],
  ['https://shop.localhost', 'http://shop.localhost:4000/'],
  ['shop.localhost:5000/basket', 'http://shop.localhost:5000/basket'],
  ['localhost:3000', 'http://localhost:3000'],
  ['example.com/a b', 'http://example.com/a b'],
  ['https://example.com', 'https://example.com'],
  ['jarn://open', 'jarn://open'],
  ['http://', 'http://start.localhost:4000/?q=http%3A%2F%2F'],
  ['tea & cake', 'http://start.localhost:4000/?q=tea%20%26%20cake'],
])('“%s” is %s', (typed, address) => {
  expect(addressOf(typed, '4000')).toBe(address)
})

test.each([
  ['http://shop.localhost:4000/', 'shop.localhost'],
  ['http://shop.localhost:4000/basket?x=1', 'shop.localhost/basket?x=1'],
  ['http://localhost:3000', 'localhost:3000'],
  ['https://example.com/', 'https://example.com/'],
])('shows “%s” as “%s”, which resolves to the same address', (address, shown) => {
  expect(shownAddress(address, '4000')).toBe(shown)
  // The way back must hold too, or submitting the shown text unchanged would lead to another page.
  expect(addressOf(shown, '4000')).toBe(address)
})
