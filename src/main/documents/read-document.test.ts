import { open, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import ExcelJS from 'exceljs'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../tests/temp-folder.testing.ts'
import { type ReadRange, readDocument } from './read-document.ts'
import { zip } from './workbook/zip.ts'

const sample = (name: string) => join(import.meta.dirname, 'samples', name)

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
  ['lease.docx', '# Lease of the boathouse'],
  ['lease.docx', '2. The notice period is nine weeks.'],
  ['lease.docx', '| Rent | 850 |\n| Deposit | 1,700 |'],
  [
    'hours.xlsx',
    '[sheet Hours]\nDay | Begin | Hours | Rate | Paid | Note\n2026-01-05 | 09:00 | 07:30 | 0.3 | TRUE',
  ],
  ['hours.xlsx', '2026-01-06 14:30 | 14:50 | 06:00 | 1234.5 | FALSE\nSum |  | 13:30\n\nMonth |  | 160:30'],
  ['hours.xlsx', '[sheet Rooms]\nKüche | 12'],
])('reads %s with "%s"', async (name, words) => {
  expect(await read(sample(name))).toMatchObject({
    kind: 'text',
    text: expect.stringContaining(words),
  })
})

it('shows the photo of an iPhone upright', async () => {
  expect(await read(sample('harbour-photo.heic'))).toMatchObject({ kind: 'picture', width: 80, height: 120 })
})

it('goes on in a workbook at the line where it stopped', async () => {
  const start = await read(sample('hours.xlsx'), { enough: 60 })
  expect(start).toMatchObject({ text: '[sheet Hours]\nDay | Begin | Hours | Rate | Paid | Note', next: 3 })
  const rest = await read(sample('hours.xlsx'), { first: 3 })
  expect(rest).toMatchObject({ text: expect.stringMatching(/^2026-01-05.*Küche \| 12$/s), first: 3 })
})

async function written(bytes: Buffer) {
  const path = join(tempFolder(), 'file')
  await writeFile(path, bytes)
  return read(path)
}

it('shows sums of whole days in a workbook as hours, and old dates as dates', async () => {
  const workbook = new ExcelJS.Workbook()
  const row = workbook.addWorksheet('Hours').addRow([2, 7, 12_000])
  for (const [index, format] of ['[h]:mm', '[h]:mm', 'yyyy-mm-dd'].entries())
    row.getCell(index + 1).numFmt = format
  expect(await written(Buffer.from(await workbook.xlsx.writeBuffer()))).toMatchObject({
    text: '[sheet Hours]\n48:00 | 168:00 | 1932-11-07',
  })
})

it('says at the end of a long Word document that more follows', async () => {
  const paragraphs = '<w:p><w:r><w:t>The parties agree.</w:t></w:r></w:p>'.repeat(20_000)
  const main = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main'
  const letter = zip([
    ['word/document.xml', `<w:document xmlns:w="${main}"><w:body>${paragraphs}</w:body></w:document>`],
  ])
  expect(await written(letter)).toMatchObject({
    text: expect.stringMatching(/The document goes on, but only its first 200,000 characters could be read/),
  })
})

it.each([
  ['slides', async () => zip([['ppt/presentation.xml', '<p/>']])],
  ['an archive of photos', async () => zip([['photos/word/a.jpg', 'a']])],
  ['an archive with a folder named word', async () => zip([['word/letter.txt', 'Dear Ada']])],
  ['half a workbook', async () => (await readFile(sample('hours.xlsx'))).subarray(0, 4000)],
  ['half a photo', async () => (await readFile(sample('harbour-photo.heic'))).subarray(0, 600)],
])('finds no text in %s', async (_, bytes) => {
  expect(await written(await bytes())).toEqual({ kind: 'none', fault: 'binary' })
})
