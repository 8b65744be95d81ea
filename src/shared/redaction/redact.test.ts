import { expect, test } from 'vitest'
import { redactTyped, redactUrl, scrubCodeLine, scrubVerdictString } from './redact.ts'

test.each([
  ['', '0 chars'],
  ['    ', '4 chars ""'],
  ['say "hi"\n to   Bob', '18 chars "say \'hi\' to Bob"'],
  ['a'.repeat(50), `50 chars "${'a'.repeat(40)}…"`],
  ['write to ada@example.com', '24 chars [redacted]'],
  ['sk-0123456789abcdef0123', '23 chars [redacted]'],
  ['open /Users/ada/notes.txt', '25 chars [redacted]'],
  ['zY8kQ2mN4pR6tV1xB3cD', '20 chars [redacted]'],
  ['4111 1111 1111 1111', '19 chars [redacted]'],
  ['my password: hunter2', '20 chars [redacted]'],
  ['GITHUB2024ISSUESANDMORE', '23 chars "GITHUB2024ISSUESANDMORE"'],
])('describes typed text: %s', (text, expected) => {
  expect(redactTyped(text)).toBe(expected)
})

const HEX = '0123456789abcdef'.repeat(2)

test.each([
  [' https://ada:pw@docs.example:8080/a/b/?q=1#top ', 'docs.example:8080/a/b'],
  ['https://example.com', 'example.com'],
  ['', ''],
  ['#top', ''],
  ['data:image/png;base64,iVBORw0', '[redacted]'],
  ['file:///Users/ada/notes.txt', '20 chars [redacted]'],
  ['https://viewer.example/%2FUsers%2Fada', '29 chars [redacted]'],
  ['C:\\Users\\ada\\notes.txt', '22 chars [redacted]'],
  ['https://example.com/home/settings', 'example.com/home/settings'],
  ['https://example.com/how-to-build-a-house-in-2024', 'example.com/how-to-build-a-house-in-2024'],
  [`https://example.com/files/${HEX}/view`, 'example.com/files/[redacted]/view'],
  ['https://example.com/by/ada%40example.com', 'example.com/by/[redacted]'],
  ['https://example.com/token=abc/x', 'example.com/[redacted]/x'],
  ['https://example.com/key.ghp_0123456789abcdef/x', 'example.com/[redacted]/x'],
  ['https://example.com/reset/k3y9x2/now', 'example.com/reset/[redacted]/now'],
  ['https://example.com/chapter/k3y9x2', 'example.com/chapter/k3y9x2'],
  [
    'https://hooks.slack.com/services/T0AAAAAAA/B0BBBBBBB/x1y2z3a4',
    'hooks.slack.com/services/T0AAAAAAA/B0BBBBBBB/[redacted]',
  ],
  ['notes password=hunter2', 'notes password [redacted]'],
  ['call 415-555-0134 now', 'call [redacted] now'],
  ['card 4111 1111 1111 1111', 'card [redacted]'],
  ['shop.example:8080/cart?id=1', 'shop.example:8080/cart'],
  ['tel:+41 44 123 45 67', 'tel [redacted]'],
  ['password: hunter2', 'password [redacted]'],
  ['b'.repeat(80), 'b'.repeat(60)],
])('redacts an address: %s', (address, expected) => {
  expect(redactUrl(address)).toBe(expected)
})

test.each([
  ['Reply to all', '', undefined],
  ['Order 1700000000000, 12 of 1 234 567 items, 2026-03-09 14:05', '', undefined],
  ['https://example.com/a?q=1', 'pageHref', 'example.com/a'],
  ['see https://example.com/a?q=1 and <http://b.example/>', '', 'see example.com/a and <b.example>'],
  ['from ada@example.com', '', '20 chars [redacted]'],
  ['Delete key ghp_0123456789abcdef?', '', 'Delete key [redacted]?'],
  ['logo data:image/png;base64,iVBORw0, done', '', 'logo [redacted] done'],
  ['card 4111-1111-1111-1111, SSN 078-05-1120', '', 'card [redacted], SSN [redacted]'],
  ['tasks/52076c3e-ab5b-4d9f-8681-398753758900/draft.md', '', undefined],
  ['call (415) 555-0134 or +41 44 123 45 67', '', 'call [redacted] or [redacted]'],
  ['push --token hunter', '', 'push --token [redacted]'],
  ['Passwort: hunter2, PIN: 1234', '', 'Passwort: [redacted], PIN: [redacted]'],
  ['Your verification code is 482913.', '', 'Your verification code is [redacted].'],
  ['G-482 913 is your Jarn sign-in code', '', 'G-[redacted] is your Jarn sign-in code'],
  ['Pin: Budapest, PIN: required, Passwort: erforderlich, error code: 4040', '', undefined],
  ['Pin 2024 plan, ping: 1234 ms, verification code sent at 12:30', '', undefined],
  ['PIN token: 4821, sent with Bearer abcDefGhi', '', 'PIN token: [redacted], sent with Bearer [redacted]'],
])('keeps the non-private part of screen text: %s', (text, key, expected = text) => {
  expect(scrubVerdictString(text, key)).toBe(expected)
})

test.each([
  'xoxb-abcdefgh',
  'whsec_abcdefgh',
  'AKIAABCDEFGHIJKLMNOP',
  'eyJabcdefgh.ab.cd',
  'basic dXNlcjpwdw==',
  'pwd=x',
  '{"cookie" : "a"}',
  '078-05-1120',
  '~/notes',
])('finds a secret that stands alone: %s', (text) => {
  expect(scrubVerdictString(text)).toContain('[redacted]')
})

test.each([
  ['do shell script "curl https://a.example/?x;rm -rf ~"', 'do shell script "curl a.example;rm -rf ~"'],
  [
    "fetch('https://a.example/x?t=1&u=2').then(() => app.quit())",
    "fetch('a.example/x').then(() => app.quit())",
  ],
  ['curl https://a.example/?x&rm -rf /home/ada/notes', 'curl a.example&rm -rf ~/notes'],
  ['open POSIX file "/Users/ada lovelace/my notes.txt"', 'open POSIX file "~/my notes.txt"'],
  ['mail(to: "ada@example.com", apiKey = "a b")', 'mail(to: "[email]", apiKey = "[redacted]")'],
  [
    `use ${'aB3'.repeat(12)} in ${'long_identifier_2'.repeat(3)}`,
    `use [redacted] in ${'long_identifier_2'.repeat(3)}`,
  ],
])('removes secrets from a line of code and keeps the rest: %s', (line, expected) => {
  expect(scrubCodeLine(line)).toBe(expected)
})
