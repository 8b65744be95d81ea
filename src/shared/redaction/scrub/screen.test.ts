import { describe, expect, test } from 'vitest'
import { HIDDEN_SECRET, maskScreenSecrets, maskSecretsDeep } from './screen.ts'

const JWT = 'eyJhbGciOiJIUzI1NiJ9.eyJzdWIiOiIxMjM0NTY3ODkwIn0.dozjgNryP4J3jVmNHl0w5N_XgL0n3I9PlFUP0THsR8U'
const COMMIT = '0a1b2c3d4e'.repeat(4)
const H = HIDDEN_SECRET

describe('maskScreenSecrets', () => {
  test.each([
    ['keeps a link whole', 'see https://x.test/a?code=aB3dE5fG7hJ9kL1mN3pQ5rS7', undefined],
    ['hides a web token in a link', `https://x.test/?t=${JWT}&page=2`, `https://x.test/?t=${H}&page=2`],
    ['keeps the label of a secret', 'API key: abc-123\nnext', `API key: ${H}\nnext`],
    ['hides a key under its label once', 'API key: sk-abcdefghijklmnop12', `API key: ${H}`],
    ['hides the secret of a line', '  Your password hunter2!\nok', `  Your password ${H}\nok`],
    ['keeps what only speaks of passwords', 'Password manager\nForgot password?', undefined],
    [
      'hides strong passwords among passwords',
      'Passwords\nanna xK9#mQ2$vL\nWindows11',
      `Passwords\nanna ${H}\nWindows11`,
    ],
    [
      'keeps numbers with words among passwords',
      'Passwords: a 3-Bedroom place near 7-Eleven, Zürich8001, xK9mQ2vL, Sunny-Days-42',
      `Passwords: a 3-Bedroom place near 7-Eleven, Zürich8001, ${H} ${H}`,
    ],
    ['keeps dates and prices below a sign-in', 'Forgot password? 15-Jan-2026 $14.99/Month', undefined],
    ['keeps the passcode of a meeting', 'Meeting ID: 892 3456 7890 Passcode: 482913', undefined],
    [
      "hides a customer's password",
      'Customer ID: 123456789 Password: ab',
      `Customer ID: 123456789 Password: ${H}`,
    ],
    ['keeps a code that the user may ask for', 'Your verification code is 482913', undefined],
    ['keeps such words elsewhere', 'Order xK9#mQ2$vL', undefined],
    ['keeps a commit among keys', `API keys ${COMMIT} ${COMMIT}00`, `API keys ${COMMIT} ${H}`],
    ['keeps long hexadecimal runs elsewhere', `digest ${COMMIT}00`, undefined],
  ])('%s', (_, text, masked = text) => {
    expect(maskScreenSecrets(text)).toBe(masked)
  })
})

test('masks plain data at every depth, except ids', () => {
  const secret = 'x7Kp2Qz9Lm4Vt8Rw1Yb6Nc3Hd5'
  expect(
    maskSecretsDeep({
      id: secret,
      task_id: secret,
      valid: secret,
      password: 'a b',
      n: 1,
      list: [secret, null],
    }),
  ).toEqual({ id: secret, task_id: secret, valid: H, password: H, n: 1, list: [H, null] })

  let deep: unknown = { secret }
  for (let i = 0; i < 20; i++) deep = [deep]
  const masked = JSON.stringify(maskSecretsDeep(deep))
  expect(masked).toContain('[nested]')
  expect(masked).not.toContain(secret)
})
