import { describe, expect, test } from 'vitest'
import { redactUrl, scrubCodeLine, scrubVerdictString } from '../redact.ts'
import { maskScreenSecrets } from './screen.ts'
import { redactText } from './scrub.ts'
import { entropicKey, maskSecretsForUser, redactSecretShapes } from './shapes.ts'

const JWT = 'eyJhbGciOiJIUzI1NiJ9.eyJzdWIiOiIxMjM0NTY3ODkwIn0.dozjgNryP4J3jVmNHl0w5N_XgL0n3I9PlFUP0THsR8U'
const PEM = '-----BEGIN RSA PRIVATE KEY-----\nMIIEow==\nabc\n-----END RSA PRIVATE KEY-----'
const HEX = '0a1b2c3d'.repeat(4)

describe('redactSecretShapes', () => {
  test.each([
    ['a private key', `before ${PEM} after`, 'before [private-key-redacted] after'],
    ['a private key that was cut off', 'x -----BEGIN PRIVATE KEY-----\nMIIEow', 'x [private-key-redacted]'],
    ['a web token', `got ${JWT}, kept`, 'got [token-redacted], kept'],
    ['an authorisation header', 'Authorization: Bearer abcdef', 'Authorization: Bearer [token-redacted]'],
    ['a header without a scheme', 'Authorization: abc123def456', 'Authorization: [token-redacted]'],
    ['a header in brackets', 'Authorization: [Bearer a1b2c3d4', 'Authorization: [Bearer [token-redacted]'],
    ['cookies with a colon in a name', 'Cookie: app:sess=a; sid=b', 'Cookie: [redacted]'],
    ['a quoted header', '"authorization":"Basic dXNlcjpw"', '"authorization":"Basic [token-redacted]"'],
    ['a credential by its scheme', 'sent Bearer a1b2c3d4e5', 'sent Bearer [token-redacted]'],
    ['vendor keys', 'sk-proj-abcdefghijklmnop ghp_0123456789abcdef', '[key-redacted] [key-redacted]'],
    ['vendor keys in hexadecimal digits', `sk_${HEX}${HEX}, dapi${HEX}`, '[key-redacted], [key-redacted]'],
    ['an assignment', 'API_KEY=abc123 DEBUG=1', 'API_KEY=[redacted] DEBUG=1'],
    ['a short name', 'DB_PASS=hunter2 {"pass":"a b"}', 'DB_PASS=[redacted] {"pass":"[redacted]"}'],
    [
      'an option',
      'login --api-key hunter2 --token "a b" -v',
      'login --api-key [redacted] --token "[redacted]" -v',
    ],
    ['a login option', "curl -u 'ada:hunter2' https://x.test", "curl -u 'ada:[redacted]' https://x.test"],
    ['a login with a blank', 'curl --proxy-user "ada:hunter 2" x', 'curl --proxy-user "ada:[redacted]" x'],
    ['a short number', 'passcode: 123, pwd=007', 'passcode: [redacted], pwd=[redacted]'],
    ['a signed address', 'https://x.test/a?sig=aB%2Fc&page=1', 'https://x.test/a?sig=[redacted]&page=1'],
    ['a cookie', 'Cookie: sid=abc; user=def\nAccept: */*', 'Cookie: [redacted]\nAccept: */*'],
    ['a query', 'https://x.test/?access_token=abc&page=1', 'https://x.test/?access_token=[redacted]&page=1'],
    ['a JSON value with a quote in it', '{"password":"a\\"b c","n":1}', '{"password":"[redacted]","n":1}'],
    [
      'JSON within JSON',
      '"{\\"password\\":\\"a\\\\\\"b\\",\\"n\\":1}"',
      '"{\\"password\\":\\"[redacted]\\",\\"n\\":1}"',
    ],
    ['a value without its closing quote', "secret: 'one two\nthree", "secret: '[redacted]\nthree"],
    ['a password in an address', 'postgres://me:p@ss@db.test/x', 'postgres://me:[redacted]@db.test/x'],
    ['hexadecimal digits', `id ${'0a1b'.repeat(16)}.`, 'id [hex-redacted].'],
    ['a base64 key', 'key aB3dE5fG7hJ9kL1mN3pQ5r==', 'key [key-redacted]'],
    ['a generated token', 'got x7Kp2Qz9Lm4Vt8Rw1Yb6Nc3Hd5', 'got [key-redacted]'],
  ])('masks %s', (_, text, masked) => {
    expect(redactSecretShapes(text)).toBe(masked)
  })

  test.each([
    '',
    'a basic understanding of JavaScript; the token expired, 500 tokens left; authorization: required',
    'clientSecret=set (40 chars), token: none, { password: undefined }',
    'no client secret: 503 no_voice; refresh token: expired, password: incorrect, {"pass":12,"fail":0}',
    'docker run --user 1000:1000 --token-file x; unknown option --password',
    'the --token option is required; add --password to set one; scan -u https://x.test/a',
    'frame fr_0123456789abcdef0123456789abcdef, ask 550e8400-e29b-41d4-a716-446655440000',
    'at watchRendererProcessGone2 (/Applications/Jarn.app/Contents/Resources/app.asar/out/main/chunk-B2SuLEVF.js:12:4)',
    'Screenshot-2025-12-24-at-10-31-22-ARM64.png',
    'x'.repeat(5000),
  ])('leaves %j alone', (text) => {
    expect(redactSecretShapes(text)).toBe(text)
  })
})

describe('maskSecretsForUser', () => {
  const ID = '1BxiMVs0XRA5nFMdKvBdBZjgmUUqptlbs74OgvE2upms'
  test.each([
    ['keeps the id of a document', `see https://docs.x.test/d/${ID}/edit#gid=0`, undefined],
    ['masks the same characters beside a link', `https://x.test ${ID}`, 'https://x.test *'],
    ['masks them behind a comma', `https://x.test/a,${ID}`, 'https://x.test/a,*'],
    ['masks what follows "#"', `https://x.test/a#${ID}`, 'https://x.test/a#*'],
    ['masks the key of a reset', `https://x.test/reset/${ID}`, 'https://x.test/reset/*'],
    ['masks a secret field', `https://x.test/${ID}?token=abc`, `https://x.test/${ID}?token=*`],
    ['masks a signature', `https://x.test/${ID}?sig=abc`, `https://x.test/${ID}?sig=*`],
    ['masks a password', `https://ada:abc@x.test/${ID}`, `https://ada:*@x.test/${ID}`],
    ['masks a web token', `https://x.test/${JWT}/${ID}`, `https://x.test/*/${ID}`],
    ['keeps the passcode in the link to a meeting', `https://meet.test/j/81234567890?pwd=${ID}.1`, undefined],
    ['keeps the passcode below a meeting', 'Meeting ID: 892 3456 7890\nPasscode: 482913', undefined],
    ['keeps it in a German invitation', 'Besprechungs-ID: 392 837 462 19\nPasscode: aB3xYz', undefined],
    ['keeps it as a German password', 'Meeting-ID: 892 3456 7890 Passwort: 482913', undefined],
    ['keeps it in a French invitation', 'ID de réunion : 892 3456 7890\nCode secret : 482913', undefined],
    ['keeps it in an Italian invitation', 'ID riunione: 892 3456 7890\nPasscode: 482913', undefined],
    ['keeps it in parentheses', 'Meeting ID: 892 3456 7890 (Passcode: 482913)', undefined],
    [
      'masks the code of a French card',
      'ID client : 892 3456 7890 Code secret : 4829',
      'ID client : 892 3456 7890 Code secret : *',
    ],
    [
      'masks the password after a customer',
      'Customer ID: 123456789 Password: ab',
      'Customer ID: 123456789 Password: *',
    ],
  ])('%s', (_, text, masked = text) => {
    expect(maskSecretsForUser(text, '*')).toBe(masked)
  })
})

test('distinguishes a generated key from a name that mixes cases and digits', () => {
  expect(entropicKey('q8Zt3Lw0Xn5Rk7Vb2Mj9')).toBe(true)
  expect(entropicKey('applicationDidFinishLaunchingWithOptions2')).toBe(false)
})

// Each text could make a pattern restart at every character and scan to the end.
const HOSTILE = [
  'a',
  'aB3',
  '0a1b',
  ' ',
  '\n',
  'eyJ',
  'eyJaaaaaaaa.',
  '-----BEGIN PRIVATE KEY-----',
  '-----BEGIN AAAA ',
  'Bearer ',
  'authorization: ',
  'sk-',
  'SG.aaaaaaaaaaaaaaaa',
  'password=',
  'password="',
  'password="\\',
  'token: \\"',
  "secret='a ",
  'cookie:a&',
  'cookie:no)',
  '://a:',
  'https://',
  'Password Aa1!',
  'password ',
  '--token ',
  '-u a',
  '?sig=',
  'a@',
  'a%40',
  'a.',
  'data:a/a;',
  '/Users/a b ',
  '/Users/a b.',
  '~/a a.a.a.a.1',
  'C:\\Users\\a b ',
  'https://a/#',
  'meeting id 123456789 ',
]

describe.each([
  ['redactSecretShapes', redactSecretShapes],
  ['maskScreenSecrets', maskScreenSecrets],
  ['maskSecretsForUser', (text: string) => maskSecretsForUser(text, '*')],
  ['redactText', redactText],
  ['scrubVerdictString', scrubVerdictString],
  ['scrubCodeLine', scrubCodeLine],
  ['redactUrl', (text: string) => redactUrl(`a${text}b`)],
])('%s', (_, mask) => {
  /** Measures this thread's CPU time, which does not depend on the machine's load. */
  const time = (text: string) => {
    const before = process.threadCpuUsage()
    mask(text)
    const { user, system } = process.threadCpuUsage(before)
    return (user + system) / 1000
  }

  test.each(HOSTILE)('takes time in proportion to the length of text made of %j', (unit) => {
    const text = unit.repeat(2 ** 20 / unit.length)
    // Quadratic work takes seconds for one of the two lengths; linear work takes about 0.1 s.
    expect(time(text.slice(0, 2 ** 16))).toBeLessThan(200)
    expect(time(text)).toBeLessThan(2000)
  })
})
