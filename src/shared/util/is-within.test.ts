/*
 * Checks folder containment on path text alone, across slash styles, trailing slashes, letter
 * case, the root and an empty folder.
 */
import { expect, test } from 'vitest'
import { isWithin } from './is-within.ts'

// "/home/ada/shop-admin" is no match, because the folder is compared with its closing slash, as
// "/home/ada/shop/".
test.each([
  ['/home/ada/shop', '/home/ada/shop', true],
  ['/home/ada/shop/src/', '/home/ada/shop', true],
  ['/home/ada/shop', '/home/ada/shop/', true],
  ['/home/ada/shop-admin', '/home/ada/shop', false],
  ['/home/ada', '/home/ada/shop', false],
  ['/home/ada/Shop', '/home/ada/shop', false],
  ['/home', '/', true],
  ['C:\\code\\shop\\src', 'C:/code/shop', true],
  ['C:\\code\\shop-admin', 'C:\\code\\shop', false],
  ['/home/ada', '', false],
])('%s lies in %s: %s', (path, folder, expected) => {
  expect(isWithin(path, folder)).toBe(expected)
})
