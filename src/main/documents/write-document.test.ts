/*
 * Runs `replacementOf` on an old text and its replacement, and checks the encoding of the
 * resulting bytes or that it refuses with null. `misread` makes old texts that were decoded with
 * the wrong code page, whose wrong letters must not be saved.
 */
import iconv from 'iconv-lite'
import { expect, it } from 'vitest'
import { replacementOf } from './write-document.ts'

/** A text as it is read in one encoding although it was written in another. */
const misread = (text: string, written: string, read: string) =>
  iconv.decode(iconv.encode(text, written), read)

// The two windows-1253 rows differ only in their line ends, yet the first becomes UTF-8 and the
// second keeps its encoding.
it.each([
  // encoding, text, replacement, result
  ['windows-1252', 'Straße', 'Straße und Größe', 'windows-1252'],
  ['windows-1252', 'Köln, Größe', 'Köln, Łódź', 'utf-8'],
  ['windows-1251', 'Казань;Очки', 'Казань;München', 'utf-8'],
  ['windows-1252', 'Hélène;Besançon', 'Hélène;Молоко', 'utf-8'],
  ['windows-1252', misread('Очки;Ключи', 'windows-1251', 'windows-1252'), 'Молоко', 'refused'],
  ['windows-1252', misread('Şehir;Yılmaz', 'windows-1254', 'windows-1252'), 'Işık', 'refused'],
  ['big5', misread('Молоко;Хлеб', 'windows-1251', 'big5'), 'Сыр', 'refused'],
  ['big5', '牛奶;麵包', '牛奶;麵包;雞蛋', 'big5'],
  ['windows-1252', 'España;Año', 'España;Łódź', 'utf-8'],
  ['windows-1253', 'Αλάτι\nΨωμί', 'Αλάτι\nΨωμί\nΆνηθος', 'utf-8'],
  ['windows-1253', 'Αλάτι\r\nΨωμί', 'Αλάτι\r\nΨωμί\r\nΆνηθος', 'windows-1253'],
  ['windows-1252', '<?xml encoding="windows-1252"?>Größe', '<?xml encoding="windows-1252"?>Łódź', 'refused'],
  ['windows-1252', '<?xml encoding="windows-1252"?>Größe', '<?xml encoding="utf-8"?>Łódź', 'utf-8'],
])('writes into a file in %s with %j the text %j: %s', (encoding, before, text, result) => {
  // A refusal passes its null through `&&`; other bytes are decoded in the expected encoding, so a
  // wrong one garbles the accented letters.
  const bytes = replacementOf({ text: before, encoding }, text)
  expect(bytes && iconv.decode(bytes, result)).toBe(result === 'refused' ? null : text)
})
