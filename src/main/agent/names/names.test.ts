/*
 * Checks the comparison of app names, the splitting into tokens and the reading of web addresses,
 * by tables of examples around their limits.
 */
import { expect, test } from 'vitest'
import { namesSameApp, tokens } from './similarity.ts'
import { looksLikeUrl, urlKey } from './url-key.ts'

// The limit is 0.7: "spottify" has one extra letter in eight and scores about 0.83, while the two
// Microsoft names share one word of two and score 0.475.
test.each([
  ['Google Chrome', 'chrome', true],
  ['Spotify', 'spottify', true],
  ['Microsoft Word', 'Microsoft Excel', false],
  ['Mail', 'Maps', false],
  ['', '', false],
])('%j and %j name the same app: %s', (a, b, same) => {
  expect(namesSameApp(a, b)).toBe(same)
})

// The "v" goes because a token needs two characters.
test('splits tokens at case changes and digits, and drops filler', () => {
  expect(tokens('the HTMLParser v22')).toEqual(['html', 'parser', '22'])
})

test.each([
  ['www.Example.com/docs/?q=1', { host: 'example.com', path: '/docs' }],
  ['localhost:3000', { host: 'localhost:3000', path: '' }],
  ['mailto:ann@example.com', null],
  ['two words', null],
])('the key of %s', (text, key) => {
  expect(urlKey(text)).toEqual(key)
})

test('tells web addresses from apps and files', () => {
  const addresses = [
    'example.com/a',
    'localhost:3000',
    'nas.local',
    'https://x.test',
    '10.0.0.1',
    'onet.pl',
    'gov.uk',
  ]
  const others = ['Notes', 'notes.md', 'report.pdf', '~/a.com', 'app:mail', '27.12.2026']
  expect([...addresses, ...others].filter(looksLikeUrl)).toEqual(addresses)
})
