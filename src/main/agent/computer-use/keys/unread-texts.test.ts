import { expect, test } from 'vitest'
import { maskScreenSecrets } from '../../../../shared/redaction/scrub/screen.ts'
import { createOutflow } from '../../../safety/outflow/outflow.ts'
import { createUnreadTexts } from './unread-texts.ts'

const LONG = Array.from(
  { length: 60 },
  (_, day) => `Day ${day + 1}: we walked along the coast 🥾 and slept in tent ${day}.`,
).join('\n')
const WIFI = 'Shopping\nMilk\nWifi password: Seagull-2024\nBread'

const afterReading = (...texts: string[]) => {
  const outflow = createOutflow()
  for (const text of texts) outflow.read({ text, from: 'Notes' })
  return Object.assign(createUnreadTexts()(outflow), { outflow })
}

test.each<[string, string, string[], string | undefined]>([
  ['a short note', 'Milk and bread', ['Milk and bread'], undefined],
  ['a long note that was read', LONG, [LONG.replaceAll('\n', ' ')], undefined],
  ['a long note of which the beginning was read', LONG, [LONG.slice(0, 1000)], 'only a part'],
  ['a long note of which the end was read', LONG, [LONG.slice(1000)], 'only a part'],
  ['a word that was written meanwhile', LONG.replace('tent 30', 'tent thirty'), [LONG], 'gone on writing'],
  ['a word in a short note', 'Milk, quinces and bread', ['Milk and bread'], 'gone on writing'],
  ['a last word in a short note', 'Milk and bread, eggs', ['Milk and bread'], 'gone on writing'],
  [
    'a note with a picture',
    'The harbour at nine \ufffc in the rain',
    ['The harbour at nine [icon] in the rain'],
    undefined,
  ],
  ['a note that was read in two parts', LONG, [LONG.slice(0, 1000), LONG.slice(900)], undefined],
  ['a note whose two parts do not overlap', LONG, [LONG.slice(0, 1000), LONG.slice(1000)], undefined],
  [
    'a note of which the helper gives only a part, which was read',
    LONG.repeat(9).slice(0, 20_000),
    [LONG.repeat(9)],
    'too long',
  ],
  ['a note that was not read', LONG, ['Something else'], undefined],
  ['a password', WIFI, [maskScreenSecrets(WIFI)], 'may not read'],
  [
    'a password that is a part of a number',
    'Password: 4711',
    ['Password: [hidden-secret]', 'Order 471199'],
    'may not read',
  ],
  ['a password that the user has said', WIFI, [maskScreenSecrets(WIFI), 'Use seagull-2024'], undefined],
  [
    'code whose file was read',
    'const login = (token: string) => token',
    ['const login = (token: string) =>\n  token'],
    undefined,
  ],
  ...[
    'Dear Tomas,\n\nthe door code is 4711#, and the PIN 0815.\n\nMara',
    'Join at https://zoom.us/j/1234567890?pwd=abcDEF123\nMeeting ID: 123 456 7890\nPasscode: aB3dE9',
    'Your order 302-4711-998877 has left.\nhttps://shop.example/track?id=4711ab',
    '明日の会議は十時からです。\n牛乳とパンを買う。',
  ].map((text): [string, string, string[], undefined] => [text, text, [maskScreenSecrets(text)], undefined]),
])('tells whether replacing a text would lose what was not read: %s', (_, text, read, loss) => {
  const told = afterReading(...read)(text)
  if (loss) expect(told).toContain(loss)
  else expect(told).toBeUndefined()
})

test('lets a text be replaced after another look at it, but neither a change of it nor a password', () => {
  const part = { text: LONG.slice(0, 1000), from: 'Notes' }
  const lossOf = afterReading(part.text, maskScreenSecrets(WIFI))
  const other = `${LONG}\nThe last day.`
  const isHeld = (...texts: string[]) => texts.map((text) => lossOf(text) !== undefined)
  expect(isHeld(LONG, LONG)).toEqual([true, true])
  lossOf.outflow.read({ text: 'Look at the whole text now', from: 'Notes', isOwn: true })
  expect(isHeld(LONG)).toEqual([true])
  lossOf.outflow.read(part)
  expect(isHeld(LONG, other, LONG, WIFI)).toEqual([false, true, false, true])
  lossOf.outflow.read(part)
  expect(isHeld(other, WIFI)).toEqual([false, true])
})
