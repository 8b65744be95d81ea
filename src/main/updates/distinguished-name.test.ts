/*
 * Checks how names are split into attributes, with quotes, escapes and padding, and how a
 * certificate's subject is compared with the accepted publishers.
 */
import { expect, test } from 'vitest'
import { parseDn, publisherMatches } from './distinguished-name.ts'

// In the fourth case the text without an equals sign is dropped, the later CN wins and the
// backslash at the end adds nothing.
test.each<[string, Record<string, string>]>([
  ['CN=Example Corp, O = Example  Corp ,C=US', { CN: 'Example Corp', O: 'Example  Corp', C: 'US' }],
  ['CN="Example, Inc. ", O=A=B', { CN: 'Example, Inc. ', O: 'A=B' }],
  ['CN=Example\\, Inc\\2e\\ ; L=S\\F8r + C=NO', { CN: 'Example, Inc. ', L: 'Sør', C: 'NO' }],
  ['loose, CN=a, CN=b\\', { CN: 'b' }],
  ['Example Corp', {}],
])('%s', (name, attributes) => {
  expect(Object.fromEntries(parseDn(name))).toEqual(attributes)
})

test.each([
  ['Example Corp', true],
  ['O=Example Corp, C=US', true],
  ['example corp', false],
  ['Example', false],
  ['O=Example Corp, C=DE', false],
  ['O=Example Corp, L=Oslo', false],
  ['', false],
])('a certificate of Example Corp is one of %j: %j', (publisher, matches) => {
  const subject = 'CN=Example Corp, O=Example Corp, C=US'
  expect(publisherMatches(subject, [publisher])).toBe(matches)
  // One matching publisher is enough, whatever stands before it in the list.
  expect(publisherMatches(subject, [publisher, 'Example Corp'])).toBe(true)
})
