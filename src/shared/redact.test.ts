/*
 * Pins down what `redactTyped` and `redactUrl` let through. Typed text becomes a length with a
 * short preview or none, and an address becomes its host and path with the secret parts masked.
 */
import { expect, test } from 'vitest'
import { redactTyped, redactUrl } from './redact.ts'

// The length is that of the raw text, line break and repeated spaces included, while the preview
// is of the tidied line. The last two rows differ in letter case: a long run counts as a key only
// if it mixes lower case, upper case and digits.
test.each([
  ['', '0 chars'],
  ['    ', '4 chars ""'],
  ['say "hi"\n to   Bob', '18 chars "say \'hi\' to Bob"'],
  ['a'.repeat(50), `50 chars "${'a'.repeat(40)}…"`],
  ['write to ada@example.com', '24 chars [redacted]'],
  ['sk-0123456789abcdef0123', '23 chars [redacted]'],
  ['open /Users/ada/notes.txt', '25 chars [redacted]'],
  ['zY8kQ2mN4pR6tV1xB3cD', '20 chars [redacted]'],
  ['GITHUB2024ISSUESANDMORE', '23 chars "GITHUB2024ISSUESANDMORE"'],
])('describes typed text: %s', (text, expected) => {
  expect(redactTyped(text)).toBe(expected)
})

const HEX = '0123456789abcdef'.repeat(2)

// "k3y9x2" is masked after "reset" but kept after "chapter", because so short a token is suspect
// only behind a sensitive route. The rows without a scheme take the path for text that doesn't
// parse as a URL, which also masks phone and card numbers and cuts at 60 characters.
test.each([
  [' https://ada:pw@docs.example:8080/a/b/?q=1#top ', 'docs.example:8080/a/b'],
  ['https://example.com', 'example.com'],
  ['', ''],
  ['#top', ''],
  ['data:image/png;base64,iVBORw0', '[redacted]'],
  ['file:///Users/ada/notes.txt', '20 chars [redacted]'],
  ['https://viewer.example/%2FUsers%2Fada', '29 chars [redacted]'],
  ['C:\\Users\\ada\\notes.txt', '20 chars [redacted]'],
  ['https://example.com/home/settings', 'example.com/home/settings'],
  ['https://example.com/how-to-build-a-house-in-2024', 'example.com/how-to-build-a-house-in-2024'],
  [`https://example.com/files/${HEX}/view`, 'example.com/files/[redacted]/view'],
  ['https://example.com/by/ada%40example.com', 'example.com/by/[redacted]'],
  ['https://example.com/token=abc/x', 'example.com/[redacted]/x'],
  ['https://example.com/reset/k3y9x2/now', 'example.com/reset/[redacted]/now'],
  ['https://example.com/chapter/k3y9x2', 'example.com/chapter/k3y9x2'],
  [
    'https://hooks.slack.com/services/T0AAAAAAA/B0BBBBBBB/x1y2z3a4',
    'hooks.slack.com/services/T0AAAAAAA/B0BBBBBBB/[redacted]',
  ],
  ['notes password=hunter2', 'notes password [redacted]'],
  ['call 415-555-0134 now', 'call [redacted] now'],
  ['card 4111 1111 1111 1111', 'card [redacted]'],
  ['b'.repeat(80), 'b'.repeat(60)],
])('reduces an address to what may be told: %s', (address, expected) => {
  expect(redactUrl(address)).toBe(expected)
})
