import { open } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { type ReadRange, readDocument } from './read-document.ts'

async function read(path: string, range: Partial<ReadRange> = {}) {
  const file = await open(path)
  try {
    return await readDocument(file, { enough: 1e6, ...range })
  } finally {
    await file.close()
  }
}

it.each([
  ['bank-statement.pdf', 'Datum | Buchungstext | Soll | Haben | Saldo'],
  ['bank-statement.pdf', '03.01. | Gutschrift Meier |  | 350,00 | 1.150,00'],
  ['bank-statement.pdf', 'Schulze GmbH Wohnung 12, Januar | 650,00 |  | 500,00'],
  ['table-by-columns.pdf', 'Item | Qty | Price\nBolt | 5 | 1.20\nNut | 7 | 0.30\nWasher |  | 0.05'],
  ['two-columns.pdf', 'close the market on the\npier for as long.\nConcrete won, as it mostly does.'],
  ['japanese-bill.pdf', '合計 | 6,800円'],
  ['filled-form.pdf', 'Name | Ada Lind'],
  ['filled-form.pdf', 'Boat owner | [x] | Swimmer | [ ]'],
  ['filled-form.pdf', 'Keys with the harbour master'],
  ['form-choices.pdf', 'Plan | Family\nNewsletter | [x]\nSMS notices | [ ]'],
  ['arabic-lease.pdf', 'عقد إيجار الشقة\nالإيجار الشهري 4500 درهم'],
  ['arabic-lease.pdf', ' | 850.00 | 4150.00\n2900.00 |  | 7050.00'],
  ['one-page-scanned.pdf', '[page 2 of 4]\n(this page is a picture'],
  ['one-page-scanned.pdf', '[page 3 of 4]\n\n[page 4 of 4]\nLast page.'],
  ['russian-rent.csv', 'Аренда квартиры за январь;-32000,00'],
  ['polish-letter.txt', 'Łukasz Żółkiewski'],
  ['japanese-orders.txt', '株式会社山田商事 御中'],
  ['german-street.txt', 'Straße'],
  ['dos-bill.txt', 'Straße der Könige 4, München\r\nÜbertrag'],
  ['dos-russian.txt', 'Уважаемый клиент'],
  ['first-mac-towns.csv', 'Prénom;Ville\rAndré;Besançon'],
  ['excel-unicode.txt', 'Name\tOrt\r\nMüller\tKöln'],
])('reads %s with "%s"', async (name, words) => {
  expect(await read(join(import.meta.dirname, 'samples', name))).toMatchObject({
    kind: 'text',
    text: expect.stringContaining(words),
  })
})
