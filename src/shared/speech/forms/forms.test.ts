import { expect, test } from 'vitest'
import { canonicalSpokenWords, sameSpokenWord } from './compare-words.ts'
import { spokenLocations } from './locations.ts'
import { spokenNumbers } from './numbers.ts'
import { spokenUnits } from './units.ts'

const spoken = (text: string) => spokenNumbers(spokenUnits(spokenLocations(text)))

test.each([
  ['See https://www.example.com/a?b=1.', 'See example.com.'],
  ['Go to www.bahn.de, <https://a.example/x> or bit.ly/3xYz.', 'Go to bahn.de, a.example or bit.ly.'],
  ['src/cart/total.ts:42 and/or lib/a.b/c.js', 'total.ts, line 42 and/or c.js'],
  ['the U.S./E.U. deal', 'the U.S./E.U. deal'],
  ['[Docs](https://a.example), localhost:5173/app, 127.0.0.1:8080', 'Docs, localhost, localhost'],
  ['`/tmp/a b`, ~/code/web-app, /Users/me/notes.md.', 'the test folder, the web-app folder, notes.md.'],
  ['+1 (555) 010-7788 or 5550107788', 'five five five, zero one zero, seven seven eight eight or 5550107788'],
  ['192.168.1.1', 'one nine two dot one six eight dot one dot one'],
  ['10.0.0.300', 'ten point zero point zero point three hundred'],
  [
    'Python 3.12, v2.1, Model-4.5, but 1.5',
    'Python three point twelve, version two point one, Model four point five, but 1.5',
  ],
  ['9:05 pm, 10:00, 1:02:03', "nine oh five pm, ten o'clock, 1:02:03"],
  ['2:30-3:00 pm, 9:00 am - 17:00', 'two thirty to three pm, nine am to seventeen hundred'],
  [
    '2:30-3 pm, 2-3:30 pm, 1:1, 10:30 - 3 left',
    'two thirty to 3 pm, 2 to three thirty pm, 1:1, ten thirty - 3 left',
  ],
  ['Austin, TX 78701', 'Austin, TX seven eight seven zero one'],
  ['in 1984, since 2005, in 1500 steps', 'in nineteen eighty four, since two thousand five, in 1500 steps'],
  [
    '$1.01, $2.00, ¥500.50, €3M, $1.5tn',
    '1 dollar and 1 cent, 2 dollars, 500.50 yen, 3 million euros, 1.5 trillion dollars',
  ],
  ['US$40, AU$5-10, €1.299,00, $5ea, $9hr', 'US$40, AU$5-10, €1.299,00, $5ea, $9hr'],
  ['£3.50, -$45.20', '3 pounds and 50 pence, minus 45 dollars and 20 cents'],
  ['$5-10, $5k–$8k, $500k-2M', '5 to 10 dollars, 5 to 8 thousand dollars, 500 thousand to 2 million dollars'],
  ['-5°C, 1°F today, 3–8° here', 'minus 5 degrees Celsius, 1 degree today, 3 to 8 degrees here'],
  ['~20% & 5-10', 'about 20 percent and 5-10'],
  ['10 min. away, 1 hr. 5 min, 5 lbs. Then', '10 minutes away, 1 hour 5 minutes, 5 pounds. Then'],
  ['It takes 10 min. 5 people came', 'It takes 10 minutes. 5 people came'],
  ['a 10 min walk, a $5M deal, a $20 card', 'a 10 minute walk, a 5 million dollar deal, a 20 dollar card'],
  ['1 km, 16GB, 50 km/h, 5 MB/s', '1 kilometer, 16 gigabytes, 50 kilometers per hour, 5 MB/s'],
])('says %j as %j, also when applied twice', (text, said) => {
  expect(spoken(text)).toBe(said)
  expect(spoken(said)).toBe(said)
})

test('words compare equal across number forms and one wrong letter', () => {
  expect(canonicalSpokenWords("It's five hundred, OK?")).toEqual(canonicalSpokenWords('its 500 ok'))
  expect([sameSpokenWord('clawd', 'claud'), sameSpokenWord('cat', 'cut')]).toEqual([true, false])
})
