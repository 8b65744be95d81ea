/*
 * Tables of address pairs and single addresses pin the three rules: which navigation stays in the
 * page, which parts of an address reach the log, and which new windows go to the browser. The
 * functions work on strings alone, so no window is needed.
 */
import { expect, test } from 'vitest'
import { allowNavigation, decideWindowOpen, describeNavTarget } from './navigation.ts'

// Web addresses compare by origin, so another path on port 5173 passes but port 5174 fails. Other
// schemes need the same host and path, while query and fragment may differ.
test.each([
  ['jarn-app://pages/island.html', 'jarn-app://pages/island.html#a', true],
  ['jarn-app://pages/island.html?x=1', 'jarn-app://pages/island.html', true],
  ['jarn-app://pages/island.html', 'jarn-app://pages/index.html', false],
  ['jarn-app://pages/island.html', 'jarn-app://server/island.html', false],
  ['jarn-app://pages/island.html', 'https://example.com/island.html', false],
  ['http://localhost:5173/island.html', 'http://localhost:5173/index.html', true],
  ['http://localhost:5173/island.html', 'http://localhost:5174/island.html', false],
  ['http://localhost:5173/island.html', 'https://localhost:5173/island.html', false],
  ['about:blank', 'about:srcdoc', false],
  ['about:blank', 'about:blank', true],
  ['jarn-app://pages/island.html', '', false],
  ['', 'jarn-app://pages/island.html', false],
  ['jarn-app://pages/island.html', 'island', false],
])('from %s to %s: %s', (current, target, allowed) => {
  expect(allowNavigation(current, target)).toBe(allowed)
})

// A trailing slash is skipped, a malformed escape such as "100%" stays as it is, and an address
// that cannot be parsed still yields its scheme in lower case.
test.each([
  ['https://example.com/reset/My%20Page/?token=secret', 'https', 'My Page'],
  ['https://example.com/100%/', 'https', '100%'],
  ['https://example.com', 'https', ''],
  ['about:blank', 'about', ''],
  ['MAILTO://[bad', 'mailto', ''],
  ['no address', 'unknown', ''],
])('describes %s for the log as only %s and "%s"', (address, scheme, basename) => {
  expect(describeNavTarget(address)).toEqual({ scheme, basename })
})

test('sends only web addresses to the browser', () => {
  const addresses = ['https://a.b', 'http://a.b', 'file:///a', 'jarn://open', 'javascript:alert(1)', '']
  expect(addresses.filter((address) => decideWindowOpen(address) === 'external')).toEqual([
    'https://a.b',
    'http://a.b',
  ])
})
