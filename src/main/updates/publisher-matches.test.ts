/*
 * Compares one certificate subject with single publisher names, then repeats each comparison with
 * a matching name added, which must succeed whatever the first name was.
 */
import { expect, test } from 'vitest'
import { publisherMatches } from './publisher-matches.ts'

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
  expect(publisherMatches(subject, [publisher, 'Example Corp'])).toBe(true)
})
