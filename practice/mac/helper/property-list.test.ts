/*
 * Wraps single values in a complete property list and checks what the parser returns for them, or
 * which message it throws.
 */
import { expect, test } from 'vitest'
import { parsePropertyList } from './property-list.ts'

const plist = (value: string) =>
  `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//EXAMPLE//DTD PLIST 1.0//EN" "http://example.com/list.dtd">
<plist version="1.0">\n${value}\n</plist>`

// The large integer is 2^53 + 1, which a number can't hold exactly, so a bigint is expected.
// `&amp;amp;` must come out as `&amp;`, which shows that entities are decoded only once.
test.each([
  ['<string> a &lt;b&gt; &amp;amp; &#233;&#xe9; </string>', ' a <b> &amp; éé '],
  ['<string><![CDATA[<dict> & co]]></string>', '<dict> & co'],
  ['<string/>', ''],
  ['<array><integer>-3</integer><real>2.5</real><true/><false/></array>', [-3, 2.5, true, false]],
  ['<integer>9007199254740993</integer>', 9007199254740993n],
  ['<date>2026-01-02T03:04:05Z</date>', new Date('2026-01-02T03:04:05Z')],
  ['<data>\n  aGVs\n  bG8=\n</data>', Buffer.from('hello')],
  [
    '<dict><!-- <key>no</key> --><key>Name</key><string>Tea</string><key>In</key><dict><key>a.b</key><array/></dict></dict>',
    { Name: 'Tea', In: { 'a.b': [] } },
  ],
])('%s', (xml, value) => {
  expect(parsePropertyList(plist(xml))).toEqual(value)
})

// toThrow with a string looks for it within the message, so each case gives only a telling part.
test.each([
  ['<dict><string>no key</string></dict>', 'where a <key> belongs'],
  ['<string>one<string>two</string></string>', '<string> holds <string>'],
  ['<integer>many</integer>', 'is no number'],
  ['<array><true/>', 'holds </plist>'],
])('refuses %s', (xml, message) => {
  expect(() => parsePropertyList(plist(xml))).toThrow(message)
})

test('refuses what is no property list in XML', () => {
  expect(() => parsePropertyList('bplist00\x01\x02')).toThrow('no property list')
  expect(() => parsePropertyList('<html><body/></html>')).toThrow('no property list')
})
