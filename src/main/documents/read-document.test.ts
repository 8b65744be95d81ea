/*
 * Runs `readDocument` on real sample files and on files built in memory, and compares the text,
 * picture or fault that comes back. `read` opens a path, reads it and closes it; `written` saves a
 * buffer to a temporary path and hands that to `read`, so both kinds of input take the same way.
 * For Word and Excel, small helpers return XML fragments that nest into one another, and an
 * archive is packed from them. The Word cases share one set of lists and styles and refer to them
 * by id, so a change there moves the expected text of several cases.
 */
import { open, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import ExcelJS from 'exceljs'
import { zipSync } from 'fflate'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../tests/temp-folder.testing.ts'
import { type ReadRange, readDocument } from './read-document.ts'
import { zip } from './workbook/zip.ts'

const sample = (name: string) => join(import.meta.dirname, 'samples', name)

/**
 * The default of a million characters is meant to let a whole sample through uncut; `range` is
 * spread after it, so a test can lower `enough` or set `first`. The handle has to be closed here,
 * since `readDocument` streams with `autoClose: false` and leaves it open, and `finally` does so
 * even when reading rejects.
 */
async function read(path: string, range: Partial<ReadRange> = {}) {
  const file = await open(path)
  try {
    return await readDocument(file, { enough: 1e6, ...range })
  } finally {
    await file.close()
  }
}

// Each row is one excerpt, so a file with several traits appears several times and a failure names
// the trait. Separators and line breaks inside an excerpt count: ` | 850.00 | 4150.00` proves that
// an empty first cell keeps its place, and `\r\n` in the text files proves that line ends are not
// rewritten.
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
  // `toMatchObject` leaves `unit`, `first` and `next` unchecked, so the same assertion serves
  // PDFs, which count pages, and the other files, which count lines.
  expect(await read(sample(name))).toMatchObject({
    kind: 'text',
    text: expect.stringContaining(words),
  })
})

it('shows the photo of an iPhone upright', async () => {
  // A height above the width is what proves the turn: a photo left on its side would have the two
  // numbers swapped.
  expect(await read(sample('harbour-photo.heic'))).toMatchObject({ kind: 'picture', width: 80, height: 120 })
})

it('goes on in a workbook at the line where it stopped', async () => {
  // The sheet title takes 13 characters and the header row 40, so the line break after them is at
  // index 54. It is the last one up to index 60, which leaves two whole lines, and `next` becomes
  // 1 + 2 = 3.
  const start = await read(sample('hours.xlsx'), { enough: 60 })
  expect(start).toMatchObject({ text: '[sheet Hours]\nDay | Begin | Hours | Rate | Paid | Note', next: 3 })
  // Passing the `next` of the first read as `first` must neither repeat nor lose a line. The `s`
  // flag lets `.*` cross line breaks, so the pattern spans both sheets: lines are counted through
  // the whole workbook, not per sheet.
  const rest = await read(sample('hours.xlsx'), { first: 3 })
  expect(rest).toMatchObject({ text: expect.stringMatching(/^2026-01-05.*Küche \| 12$/s), first: 3 })
})

/**
 * The file name has no extension and `readDocument` gets just a handle, so the kind of file can be
 * found from its bytes alone.
 */
async function written(bytes: Buffer, range?: Partial<ReadRange>) {
  const path = join(tempFolder(), 'file')
  await writeFile(path, bytes)
  return read(path, range)
}

it('shows sums of whole days in a workbook as hours, and old dates as dates', async () => {
  const workbook = new ExcelJS.Workbook()
  // Excel stores times as fractions of a day and dates as counts of days. Under `[h]:mm` the 2 is
  // 2 × 24 = 48 hours and the 7 is 168; under a date format 12,000 is a day in 1932. The number
  // alone does not tell which is meant, the format does.
  const row = workbook.addWorksheet('Hours').addRow([2, 7, 12_000])
  // `entries()` counts from 0 but the cells of an ExcelJS row count from 1, hence the `index + 1`.
  for (const [index, format] of ['[h]:mm', '[h]:mm', 'yyyy-mm-dd'].entries())
    row.getCell(index + 1).numFmt = format
  expect(await written(Buffer.from(await workbook.xlsx.writeBuffer()))).toMatchObject({
    text: '[sheet Hours]\n48:00 | 168:00 | 1932-11-07',
  })
})

const SCHEMAS = 'http://schemas.openxmlformats.org'
/**
 * Goes into the root element of each Word part built below. A prefix that a fragment uses has to
 * be declared here, or the XML is not well formed as far as namespaces go.
 */
const NAMESPACES = [
  `xmlns:w="${SCHEMAS}/wordprocessingml/2006/main"`,
  `xmlns:r="${SCHEMAS}/officeDocument/2006/relationships"`,
  `xmlns:m="${SCHEMAS}/officeDocument/2006/math"`,
  `xmlns:mc="${SCHEMAS}/markup-compatibility/2006"`,
  'xmlns:v="urn:schemas-microsoft-com:vml"',
  'xmlns:w14="http://schemas.microsoft.com/office/word/2010/wordml"',
].join(' ')

/**
 * `xml:space="preserve"` keeps spaces at the edges, which cases such as `' Asthma'` depend on. The
 * text goes in unescaped, so a caller has to write `&lt;` for a literal `<`.
 */
const run = (text: string) => `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`
/**
 * Content that begins with `<` is taken as finished markup, anything else is wrapped in a run.
 * Markup must therefore start with its tag: with plain words in front, the whole string would land
 * inside one `w:t`.
 */
const paragraph = (content: string, properties = '') =>
  `<w:p><w:pPr>${properties}</w:pPr>${content.startsWith('<') ? content : run(content)}</w:p>`
const styled = (style: string, text: string) => paragraph(text, `<w:pStyle w:val="${style}"/>`)
/**
 * `list` is the id of a `w:num`, not of the format behind it, and `level` counts from 0. Further
 * properties follow `w:numPr` in the same `w:pPr`.
 */
const listed = (list: number, level: number, text: string, properties = '') =>
  paragraph(text, `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="${list}"/></w:numPr>${properties}`)

/**
 * In `text`, `%1` stands for the count of the outermost level, `%2` for that of the next, so
 * `%1.%2` shows both. `more` sits between `w:numFmt` and `w:lvlText` because the schema fixes the
 * order of these children.
 */
const level = (at: number, format: string, text: string, more = '') =>
  `<w:lvl w:ilvl="${at}"><w:start w:val="1"/><w:numFmt w:val="${format}"/>${more}<w:lvlText w:val="${text}"/></w:lvl>`
/**
 * Several lists may point to one format and then share its count. `override` holds what a single
 * list changes about it.
 */
const list = (id: number, format: number, override = '') =>
  `<w:num w:numId="${id}"><w:abstractNumId w:val="${format}"/>${override}</w:num>`
/**
 * Lists 1, 2 and 3 use format 0, while lists 4 to 8 use formats 1 to 5 in that order. Format 1
 * ties its first two levels to the styles Clause and Part, and its third level has `lvlRestart` 0,
 * so it counts on past new clauses. Format 3 has no levels of its own and names the style Homework
 * instead. `isLgl` turns the numbers of outer levels into digits: under Article I, the second
 * level of format 5 reads `Section 1.01`.
 */
const NUMBERING = [
  `<w:numbering ${NAMESPACES}><w:abstractNum w:abstractNumId="0">`,
  level(0, 'decimal', '%1.') + level(1, 'lowerLetter', '%2)') + level(2, 'lowerRoman', '(%3)'),
  '</w:abstractNum><w:abstractNum w:abstractNumId="1">',
  level(0, 'upperRoman', '§ %1', '<w:pStyle w:val="Clause"/>'),
  level(1, 'decimal', '%1.%2', '<w:pStyle w:val="Part"/><w:isLgl/>'),
  level(2, 'decimal', '%3:', '<w:lvlRestart w:val="0"/>'),
  '</w:abstractNum><w:abstractNum w:abstractNumId="2">',
  level(0, 'bullet', '•') + level(1, 'bullet', 'o') + level(2, 'bullet', ' '),
  '</w:abstractNum><w:abstractNum w:abstractNumId="3"><w:numStyleLink w:val="Homework"/></w:abstractNum>',
  `<w:abstractNum w:abstractNumId="4">${level(0, 'bullet', '☑')}</w:abstractNum>`,
  '<w:abstractNum w:abstractNumId="5">',
  level(0, 'upperRoman', 'Article %1') + level(1, 'decimalZero', 'Section %1.%2', '<w:isLgl/>'),
  '</w:abstractNum>',
  list(1, 0) + list(2, 0) + list(4, 1) + list(5, 2) + list(6, 3) + list(7, 4) + list(8, 5),
  list(3, 0, '<w:lvlOverride w:ilvl="0"><w:startOverride w:val="7"/></w:lvlOverride>'),
  '</w:numbering>',
].join('')

/**
 * `list` is what goes inside `w:numPr`, not an id. `base` comes before the paragraph properties,
 * as the schema wants it.
 */
const style = (id: string, type: string, list: string, base = '') =>
  `<w:style w:type="${type}" w:styleId="${id}">${base}<w:pPr><w:numPr>${list}</w:numPr></w:pPr></w:style>`
/**
 * Part gives no list id and so takes list 4 from Clause; its level is found through the `w:pStyle`
 * in format 1. Plain is based on Clause as well, but list id 0 switches the inherited number off.
 * Homework closes a chain: list 6 leads to format 3, to this style, to list 1 and at last to
 * format 0.
 */
const STYLES = [
  `<w:styles ${NAMESPACES}>`,
  style('Clause', 'paragraph', '<w:numId w:val="4"/>'),
  style('Part', 'paragraph', '', '<w:basedOn w:val="Clause"/>'),
  style('Plain', 'paragraph', '<w:numId w:val="0"/>', '<w:basedOn w:val="Clause"/>'),
  style('Homework', 'numbering', '<w:numId w:val="1"/>'),
  '</w:styles>',
].join('')

/**
 * Numbering and styles are included whether or not a case needs them. Relations are not: a case
 * with links, headers or the like has to pass its `.rels` file in `parts`.
 */
const wordDocument = (content: string, parts: readonly [string, string][] = []) =>
  zip([
    ['word/document.xml', `<w:document ${NAMESPACES}><w:body>${content}</w:body></w:document>`],
    ['word/numbering.xml', NUMBERING],
    ['word/styles.xml', STYLES],
    ...parts,
  ])

/**
 * The character inside is a crossed box for both states, so an expected `[ ]` can come only from
 * `w14:checked` and not from the visible sign.
 */
const checkBox = (isTicked: number) =>
  `<w:sdt><w:sdtPr><w14:checkbox><w14:checked w14:val="${isTicked}"/></w14:checkbox></w:sdtPr><w:sdtContent>${run('☒')}</w:sdtContent></w:sdt>`
/**
 * `to` is `super` or `sub`; the template adds `script` to make the value Word uses.
 */
const shifted = (to: string, text: string) =>
  `<w:r><w:rPr><w:vertAlign w:val="${to}script"/></w:rPr><w:t>${text}</w:t></w:r>`
const part = (name: string, content: string) => `<m:${name}>${content}</m:${name}>`
/**
 * Nests a base and an exponent the way Office formulas do; `power('x', '2')` is expected to read
 * as `x^2`.
 */
const power = (base: string, exponent: string) =>
  part('sSup', part('e', part('t', base)) + part('sup', part('t', exponent)))
/**
 * Holds a numbered paragraph on purpose: were the box read from both of its copies, the count
 * after it would be 3 instead of 2.
 */
const textBox = `<w:txbxContent>${listed(1, 0, 'in a box')}</w:txbxContent>`
/**
 * Belongs in the properties of a paragraph, where it marks the paragraph's end as deleted. Text
 * that remains then runs on into the next paragraph, so `joined ` and `d` make one line with the
 * number of the second.
 */
const DELETED = '<w:rPr><w:del w:id="1"/></w:rPr>'

// Each row has a title, the body and the whole expected text. The counts depend on what came
// before: list 3 starts at 7 by its override, then list 1 goes on with 9 and list 3 with 10, as
// they share a format and the override works once. With the levels 0, 0, 2, 1, the jump to level 2
// counts level 1 as begun, so the next paragraph there is `b)` and not `a)`.
it.each([
  [
    'ticked boxes',
    paragraph(checkBox(1) + run(' Asthma')) + paragraph(checkBox(0) + run(' Gout')) + paragraph('☐ Typed'),
    '[x] Asthma\n[ ] Gout\n☐ Typed',
  ],
  [
    'one count across plain paragraphs and lists of the same format',
    listed(1, 0, 'a') + listed(1, 0, 'b') + paragraph('Now think') + listed(1, 0, 'c') + listed(2, 0, 'd'),
    '1. a\n2. b\nNow think\n3. c\n4. d',
  ],
  [
    'a list with a start of its own',
    listed(1, 0, 'a') + listed(3, 0, 'b') + listed(3, 0, 'c') + listed(1, 0, 'd') + listed(3, 0, 'e'),
    '1. a\n7. b\n8. c\n9. d\n10. e',
  ],
  [
    'levels that begin anew',
    [0, 1, 1, 2, 0, 1].map((at) => listed(1, at, 'x')).join(''),
    '1. x\na) x\nb) x\n(i) x\n2. x\na) x',
  ],
  [
    'a level that is skipped, which counts as begun',
    [0, 0, 2, 1, 0, 1].map((at) => listed(1, at, 'x')).join(''),
    '1. x\n2. x\n(i) x\nb) x\n3. x\na) x',
  ],
  [
    'Roman numbers that become digits in a section, beside digits with a zero',
    listed(8, 0, 'a') + listed(8, 1, 'b'),
    'Article I a\nSection 1.01 b',
  ],
  [
    'the numbers of styles',
    ['Clause', 'Part', 'Part', 'Plain', 'Clause', 'Part'].map((name) => styled(name, name)).join(''),
    '§ I Clause\n1.1 Part\n1.2 Part\nPlain\n§ II Clause\n2.1 Part',
  ],
  [
    'a level that never begins anew',
    [0, 2, 0, 2].map((at) => listed(4, at, 'x')).join(''),
    '§ I x\n1: x\n§ II x\n2: x',
  ],
  ['a list whose format is a style', listed(6, 0, 'a') + listed(6, 1, 'b'), '1. a\na) b'],
  [
    'bullets within bullets, and a bullet that nobody sees',
    listed(5, 0, 'Ada') + listed(5, 1, 'cake') + listed(5, 0, 'Ben') + listed(5, 2, 'music'),
    '- Ada\n-- cake\n- Ben\nmusic',
  ],
  ['bullets that are ticked boxes', listed(7, 0, 'milk') + listed(5, 0, 'eggs'), '- ☑ milk\n- eggs'],
  [
    'paragraphs that are deleted, joined to the next one, or were numbered before',
    listed(1, 0, 'a') +
      listed(1, 0, '<w:del><w:r><w:delText>b</w:delText></w:r></w:del>', DELETED) +
      paragraph('c', `<w:pPrChange><w:pPr><w:numPr><w:numId w:val="1"/></w:numPr></w:pPr></w:pPrChange>`) +
      paragraph('joined ', DELETED) +
      listed(1, 0, 'd'),
    '1. a\nc\n2. joined d',
  ],
  [
    'a text box that the file holds twice',
    paragraph(
      `<w:r><mc:AlternateContent><mc:Choice Requires="wps">${textBox}</mc:Choice><mc:Fallback><w:pict><v:textbox>${textBox}</v:textbox></w:pict></mc:Fallback></mc:AlternateContent></w:r>`,
    ) + listed(1, 0, 'after it'),
    '1. in a box\n2. after it',
  ],
  [
    'columns',
    paragraph('<w:r><w:t>Order 4711</w:t><w:ptab w:alignment="right"/><w:t>1</w:t></w:r>'),
    'Order 4711 1',
  ],
  [
    'marks of direction, fields and furigana',
    paragraph(
      `<w:dir w:val="ltr"><w:bdo w:val="ltr">${run('0171 555')}</w:bdo></w:dir><w:fldSimple w:instr="AUTHOR">${run(' Ada ')}</w:fldSimple><w:r><w:ruby><w:rt>${run('やまだ')}</w:rt><w:rubyBase>${run('山田')}</w:rubyBase></w:ruby></w:r>`,
    ),
    '0171 555 Ada 山田',
  ],
  [
    'raised and lowered numbers',
    paragraph(
      `${run('40 m')}${shifted('super', '2')}${run(', H')}${shifted('sub', '2')}${run('O, 10')}${shifted('super', '-3')}`,
    ),
    '40 m², H₂O, 10⁻³',
  ],
  [
    'formulas',
    listed(
      1,
      0,
      `${run('Solve ')}<m:oMath>${power('x', '2')}${part('r', part('t', '=9'))}</m:oMath>${run(' and ')}<m:oMath>${part('f', part('num', part('t', '1+x')) + part('den', power('y', '10')))}</m:oMath>`,
    ),
    '1. Solve x^2=9 and (1+x)/(y^10)',
  ],
])('reads in a Word document %s', async (_, content, text) => {
  // `text` is a plain string here, so it has to be equal in full: a stray space, blank line or
  // note at the end fails the case.
  expect(await written(wordDocument(content))).toMatchObject({ text })
})

// The header for first pages shows only when `w:titlePg` is on; an element with the value 0 counts
// as off, like none at all. The header for even pages is expected in none of the three cases.
it.each([
  ['', 'Invoice 2026-17'],
  ['<w:titlePg w:val="0"/>', 'Invoice 2026-17'],
  ['<w:titlePg/>', 'Invoice 2026-17\nFirst page'],
])('puts the headers that a document shows before its text, equal ones once %s', async (more, shown) => {
  // The id `pay` is defined only in the relations of the main document. The body therefore shows
  // an address, while the same markup in a header or footer, which has no relations of its own
  // here, reads as its bare words. That makes `header2.xml` equal to `header1.xml`, so the two
  // appear once.
  const link = (text: string) => paragraph(`<w:hyperlink r:id="pay">${run(text)}</w:hyperlink>`)
  const targets = {
    a: 'header1.xml',
    b: 'header2.xml',
    c: 'footer1.xml',
    d: 'header3.xml',
    e: 'header4.xml',
    pay: 'http://pay.example/17',
  }
  // All relations carry the same type, so it does not tell a header from a link target; the
  // references in `w:sectPr` do.
  const relations = Object.entries(targets).map(
    ([id, target]) => `<Relationship Id="${id}" Type="${SCHEMAS}/part" Target="${target}"/>`,
  )
  const letter = wordDocument(
    `${link('Pay')}<w:sectPr><w:headerReference r:id="a"/><w:headerReference r:id="b"/><w:footerReference r:id="c"/><w:headerReference w:type="first" r:id="d"/><w:headerReference w:type="even" r:id="e"/>${more}</w:sectPr>`,
    [
      [
        'word/_rels/document.xml.rels',
        `<Relationships xmlns="${SCHEMAS}/package/2006/relationships">${relations.join('')}</Relationships>`,
      ],
      ['word/header1.xml', `<w:hdr ${NAMESPACES}>${paragraph('Invoice 2026-17')}</w:hdr>`],
      ['word/header2.xml', `<w:hdr ${NAMESPACES}>${link('Invoice 2026-17')}</w:hdr>`],
      ['word/header3.xml', `<w:hdr ${NAMESPACES}>${paragraph('First page')}</w:hdr>`],
      ['word/header4.xml', `<w:hdr ${NAMESPACES}>${paragraph('Even page')}</w:hdr>`],
      ['word/footer1.xml', `<w:ftr ${NAMESPACES}>${link('Harbour Bank')}</w:ftr>`],
    ],
  )
  // Headers come before the body and the footer after it, wherever their references stand in the
  // section.
  expect(await written(letter)).toMatchObject({
    text: `${shown}\n[Pay](http://pay.example/17)\nHarbour Bank`,
  })
})

// Once decoded, the quoted words look just like a real reference, and the id `a` does exist but
// leads to an image. Searching the text instead of the elements would take that image for a
// header.
it('reads a Word document whose text quotes the tag of a header', async () => {
  const relations = `<Relationships><Relationship Id="a" Type="/image" Target="a.png"/></Relationships>`
  const guide = wordDocument(paragraph('Write &lt;w:headerReference r:id="a"/> there.'), [
    ['word/_rels/document.xml.rels', relations],
    ['word/a.png', 'PNG'],
  ])
  expect(await written(guide)).toMatchObject({ text: 'Write <w:headerReference r:id="a"/> there.' })
})

// Two different limits lead to the same note. The first case has 20,000 × 18 = 360,000 characters,
// more than the 200,000 that are kept. The second has hardly any text but 600,000 empty elements
// before its last paragraph, so here the length of the text cannot be what reveals the cut.
it.each([
  ['characters', paragraph('The parties agree.').repeat(20_000), /^The parties agree\./],
  [
    'elements',
    `${paragraph('Dear Ada')}${'<w:proofErr/>'.repeat(600_000)}${paragraph('Yours')}`,
    /^Dear Ada\n/,
  ],
])('says at the end of a Word document with too many %s that more follows', async (_, content, start) => {
  const { text } = (await written(wordDocument(content))) as { text: string }
  expect(text).toMatch(start)
  expect(text).toMatch(/The document goes on, but only its first 200,000 characters could be read\.\)$/)
})

// Each header is padded to about 45 MB. Two of them and the small body stay below 100 MB, a third
// would bring the sum to 135 MB, so `Three` is dropped while the body is still read. The spaces
// compress to very little, which keeps the archive itself far below the 50 MB that `readDocument`
// accepts.
it('leaves out the parts of a Word document that would take more than 100 MB together', async () => {
  const headers = ['One', 'Two', 'Three']
  const targets = headers.map((id) => `<Relationship Id="${id}" Type="/header" Target="${id}.xml"/>`)
  const parts = {
    'word/document.xml': `<w:document ${NAMESPACES}><w:body>${paragraph('Dear Ada')}<w:sectPr>${headers.map((id) => `<w:headerReference r:id="${id}"/>`).join('')}</w:sectPr></w:body></w:document>`,
    'word/_rels/document.xml.rels': `<Relationships>${targets.join('')}</Relationships>`,
    ...Object.fromEntries(
      headers.map((id) => [
        `word/${id}.xml`,
        `<w:hdr ${NAMESPACES}>${paragraph(id)}${' '.repeat(45_000_000)}</w:hdr>`,
      ]),
    ),
  }
  const files = Object.entries(parts).map(([path, xml]) => [path, Buffer.from(xml)] as const)
  // Level 1 is the fastest real compression, enough for long runs of spaces.
  expect(await written(Buffer.from(zipSync(Object.fromEntries(files), { level: 1 })))).toMatchObject({
    text: 'One\nTwo\nDear Ada',
  })
})

it('returns the comments on a Word document and the names of its editors with the beginning of its text', async () => {
  // Marks the words a comment is about. The ranges may nest, as those of comments 1 and 2 do
  // below.
  const about = (id: number, content: string) =>
    `<w:commentRangeStart w:id="${id}"/>${content}<w:commentRangeEnd w:id="${id}"/>`
  // The paragraph id `P1`, `P2` and so on is what `commentsExtended.xml` uses to say which comment
  // is resolved and which one answers another.
  const comment = (id: number, author: string, text: string) =>
    `<w:comment w:id="${id}" w:author="${author}"><w:p w14:paraId="P${id}">${run(text)}</w:p></w:comment>`
  const deleted = `<w:del w:author="Ada Lind"><w:r><w:delText>fifty</w:delText></w:r></w:del>`
  const inserted = `<w:ins w:author="Ada Lind">${run('forty')}</w:ins>`
  const speech = wordDocument(
    paragraph(run('It cost ') + about(1, about(2, deleted + inserted + run(' pounds')))) +
      listed(1, 0, about(3, run('Thank you'))) +
      listed(1, 0, run('Good night')),
    [
      [
        'word/comments.xml',
        `<w:comments ${NAMESPACES}>${comment(1, 'Ben Okafor', 'Forty-five?')}${comment(2, 'Ada Lind', 'No.')}${comment(3, 'Ben Okafor', 'Whom?')}${comment(4, 'Ben Okafor', 'Too short.')}</w:comments>`,
      ],
      [
        'word/commentsExtended.xml',
        '<x:commentsEx xmlns:x="x"><x:commentEx x:paraId="P1" x:done="1"/><x:commentEx x:paraId="P2" x:paraIdParent="P1" x:done="0"/><x:commentEx x:paraId="P3" x:done="0"/></x:commentsEx>',
      ],
    ],
  )
  // Quoted words follow the accepted changes: `fifty` is deleted and `forty` inserted, so both
  // comments quote `forty pounds`. Comment 2 has `done="0"` but counts as resolved because its
  // parent P1 is. Comment 4 has no range in the body and is listed without a quote.
  expect(await written(speech)).toMatchObject({
    text: 'It cost forty pounds\n1. Thank you\n2. Good night',
    comments: [
      'Ben Okafor on "forty pounds" (resolved): Forty-five?',
      'Ada Lind on "forty pounds" (resolved): No.',
      'Ben Okafor on "Thank you": Whom?',
      'Ben Okafor: Too short.',
      'Changes that Ada Lind suggested are read as if they were accepted.',
    ].join('\n'),
  })
  expect(await written(speech, { first: 2 })).not.toHaveProperty('comments')
})

// Trouble with the comments must not cost the text. In the second case 60,000 × 5 = 300,000
// characters exceed the limit of 100,000 for comments, so they end with a note of how many were
// cut.
it.each([
  [
    'damaged',
    `<w:comments ${NAMESPACES}><w:comment w:author="Ben">`,
    /^The comments .* could not be read\.$/,
  ],
  [
    'very long',
    `<w:comments ${NAMESPACES}><w:comment w:author="Ben">${run('Why? '.repeat(60_000))}</w:comment></w:comments>`,
    /^Ben: Why\? .*\(cut: \d+ more characters\)$/s,
  ],
])('reads the text and the links of a Word document whose comments are %s', async (_, xml, comments) => {
  // The link stands in a footnote, so its id is looked up in `footnotes.xml.rels` and not in the
  // relations of the main document.
  const note = paragraph(`<w:hyperlink r:id="pay">${run('Pay')}</w:hyperlink>`)
  const letter = wordDocument(paragraph(`${run('Dear Ada')}<w:r><w:footnoteReference w:id="2"/></w:r>`), [
    ['word/comments.xml', xml],
    [
      'word/footnotes.xml',
      `<w:footnotes ${NAMESPACES}><w:footnote w:id="2">${note}</w:footnote></w:footnotes>`,
    ],
    [
      'word/_rels/footnotes.xml.rels',
      `<Relationships xmlns="${SCHEMAS}/package/2006/relationships"><Relationship Id="pay" Type="/hyperlink" Target="http://pay.example/17"/></Relationships>`,
    ],
  ])
  // The footnote has the id 2 in the file but is shown as 1, since notes are numbered as they
  // appear in the text.
  expect(await written(letter)).toMatchObject({
    text: expect.stringMatching(/^Dear Ada \[1\]\n\n1\. \[Pay\]\(http:\/\/pay\.example\/17\)/),
    comments: expect.stringMatching(comments),
  })
})

/**
 * Ids follow the position of the arguments, from `r0`. Reordering a call changes what an `r:id`
 * elsewhere points to.
 */
const relationsTo = (...targets: [type: string, target: string][]) =>
  `<Relationships xmlns="${SCHEMAS}/package/2006/relationships">${targets
    .map(([type, target], at) => `<Relationship Id="r${at}" Type="${SCHEMAS}/${type}" Target="${target}"/>`)
    .join('')}</Relationships>`

/** A workbook with the comments of these parts on its first sheet. Some programs begin the elements with "x:". */
function commentedWorkbook(comments: string, threads: string, people: string) {
  const main = `xmlns:x="${SCHEMAS}/spreadsheetml/2006/main"`
  // Puts one text into column B of each row. Column A stays empty, which is why the expected lines
  // begin with ` | `.
  const sheet = (...rows: string[]) =>
    `<x:worksheet ${main}><x:sheetData>${rows
      .map((text, at) => `<x:row r="${at + 1}"><x:c r="B${at + 1}" t="str"><x:v>${text}</x:v></x:c></x:row>`)
      .join('')}</x:sheetData></x:worksheet>`
  const worksheet = 'officeDocument/2006/relationships/worksheet'
  // The order of the sheets differs from that of their files: Offer comes first but is `r1`, which
  // is `sheet2.xml`. Targets are written both relative and from the root, so both forms must
  // resolve. The comments hang on `sheet2.xml` and must be reported for Offer.
  return zip([
    ['_rels/.rels', relationsTo(['officeDocument', 'xl/workbook.xml'])],
    [
      'xl/workbook.xml',
      `<x:workbook ${main} xmlns:r="r"><x:sheets><x:sheet name="Offer" sheetId="4" r:id="r1"/><x:sheet name="Old" sheetId="2" r:id="r0"/></x:sheets></x:workbook>`,
    ],
    [
      'xl/_rels/workbook.xml.rels',
      relationsTo(
        [worksheet, 'worksheets/sheet1.xml'],
        [worksheet, '/xl/worksheets/sheet2.xml'],
        ['person', 'persons/person.xml'],
      ),
    ],
    ['xl/worksheets/sheet1.xml', sheet('Old total')],
    ['xl/worksheets/sheet2.xml', sheet('Paint', 'Total')],
    [
      'xl/worksheets/_rels/sheet2.xml.rels',
      relationsTo(['comments', '../comments1.xml'], ['threadedComment', '../threadedComments/1.xml']),
    ],
    ['xl/comments1.xml', comments],
    ['xl/threadedComments/1.xml', threads],
    ['xl/persons/person.xml', people],
  ])
}

it('returns the notes and the threads on the cells of a workbook, each thread once', async () => {
  // The line breaks between the runs are mere layout of the XML and must not reach the text:
  // `With` and `out` have to join into `Without`.
  const note = (ref: string, author: number, ...texts: string[]) =>
    `<x:comment ref="${ref}" authorId="${author}"><x:text>${texts.map((text) => `<x:r><x:t>${text}</x:t></x:r>`).join('\n')}</x:text></x:comment>`
  const thread = (id: string, person: string, text: string) =>
    `<threadedComment ref="B1" personId="{${person}}" id="{${id}}"><text>${text}</text></threadedComment>`
  // `authorId` is an index into this list. A name of the form `tc={T1}` marks a note that only
  // stands in for the thread with that id.
  const authors = ['Mara Lind', 'tc={T1}', 'tc={T9}'].map((name) => `<x:author>${name}</x:author>`)
  // The name at the start of the first note repeats its author and is dropped; in the second the
  // name is inside the sentence and stays. The third goes because thread T1 exists, the fourth is
  // kept because T9 does not.
  const notes = [
    note('B2', 0, 'Mara Lind:', '\nWith', 'out the scaffolding!'),
    note('B3', 0, 'Ask Mara Lind: with VAT?'),
    note('B1', 1, 'Your program is old. Comment: Oil?'),
    note('B1', 2, 'Its thread is lost'),
  ]
  const workbook = commentedWorkbook(
    `<x:comments xmlns:x="x"><x:authors>${authors.join('')}</x:authors><x:commentList>${notes.join('')}</x:commentList></x:comments>`,
    `<ThreadedComments>${thread('T1', 'P1', 'Oil?')}${thread('T2', 'P2', 'Water &amp; soap')}</ThreadedComments>`,
    '<personList><person displayName="Ben Okafor" id="{P1}"/></personList>',
  )
  // B3 lies below the last filled row, so there is no row to quote. P2 is missing from the list of
  // people and becomes `Somebody`, as does the author of the note whose thread is lost.
  expect(await written(workbook)).toMatchObject({
    text: '[sheet Offer]\n | Paint\n | Total\n\n[sheet Old]\n | Old total',
    comments: [
      'Mara Lind on Offer!B2 in " | Total": Without the scaffolding!',
      'Mara Lind on Offer!B3: Ask Mara Lind: with VAT?',
      'Somebody on Offer!B1 in " | Paint": Its thread is lost',
      'Ben Okafor on Offer!B1 in " | Paint": Oil?',
      'Somebody on Offer!B1 in " | Paint": Water & soap',
    ].join('\n'),
  })
})

it.each([
  ['damaged', '<comments><authors>', ''],
  ['empty', '<comments/>', ''],
])(
  'reads the cells of a workbook with %s comments, and says that these could not be read',
  async (_, comments, threads) => {
    expect(await written(commentedWorkbook(comments, threads, ''))).toMatchObject({
      text: expect.stringContaining('Paint'),
      comments: 'The comments on this workbook could not be read.',
    })
  },
)

it('reads the formats that a workbook defines under ids of Excel', async () => {
  const main = `xmlns="${SCHEMAS}/spreadsheetml/2006/main"`
  const relations = `${SCHEMAS}/officeDocument/2006/relationships`
  // The ids 60 and 71 are given formats by the file itself, and those must win: 60 is a date and
  // 71 an amount, so 850 stays a number. The cells also use 72 and 14, which the file does not
  // define and which still read as dates.
  const formats = { 60: 'dd.mm.yyyy', 71: '#,##0.00 [$€]' }
  const workbook = zip([
    [
      'xl/workbook.xml',
      `<workbook ${main} xmlns:r="${relations}"><sheets><sheet name="Rent" sheetId="1" r:id="a"/></sheets></workbook>`,
    ],
    [
      'xl/_rels/workbook.xml.rels',
      `<Relationships xmlns="${SCHEMAS}/package/2006/relationships"><Relationship Id="a" Type="${relations}/worksheet" Target="worksheets/sheet1.xml"/><Relationship Id="b" Type="${relations}/styles" Target="styles.xml"/></Relationships>`,
    ],
    [
      'xl/styles.xml',
      `<styleSheet ${main}><numFmts>${Object.entries(formats)
        .map(([id, code]) => `<numFmt formatCode="${code}" numFmtId="${id}"/>`)
        .join('')}</numFmts><cellXfs>${[60, 71, 72, 14]
        .map((id) => `<xf numFmtId="${id}" applyNumberFormat="1"/>`)
        .join('')}</cellXfs></styleSheet>`,
    ],
    [
      'xl/worksheets/sheet1.xml',
      `<worksheet ${main}><sheetData><row r="1">${[46042, 850, 46042, 46042]
        .map((value, at) => `<c r="${'ABCD'[at]}1" s="${at}"><v>${value}</v></c>`)
        .join('')}</row></sheetData></worksheet>`,
    ],
  ])
  expect(await written(workbook)).toMatchObject({
    text: '[sheet Rent]\n2026-01-20 | 850 | 2026-01-20 | 2026-01-20',
  })
})

// The rows hold functions, so files are read and archives packed only when their case runs.
// `photos/word/a.jpg` does not count as Word, since `word/` must open the name; `word/letter.txt`
// does reach the Word reader, whose rejection then becomes the fault `binary`.
it.each([
  ['slides', async () => zip([['ppt/presentation.xml', '<p/>']])],
  ['an archive of photos', async () => zip([['photos/word/a.jpg', 'a']])],
  ['an archive with a folder named word', async () => zip([['word/letter.txt', 'Dear Ada']])],
  ['half a workbook', async () => (await readFile(sample('hours.xlsx'))).subarray(0, 4000)],
  ['half a photo', async () => (await readFile(sample('harbour-photo.heic'))).subarray(0, 600)],
  ['half a Word document', async () => (await readFile(sample('lease.docx'))).subarray(0, 1500)],
  ['a Word document with open elements', async () => wordDocument('<w:p><w:pPr>'.repeat(100_000))],
])('finds no text in %s', async (_, bytes) => {
  // `toEqual` rather than `toMatchObject`: besides the fault, no text or other field may come
  // back.
  expect(await written(await bytes())).toEqual({ kind: 'none', fault: 'binary' })
})

it('tells a Word document with a password from an old one', async () => {
  const locked = await readFile(sample('locked-letter.docx'))
  expect(await written(locked)).toEqual({ kind: 'none', fault: 'locked' })
  // The first 512 bytes still carry the mark of the container but not the name `EncryptedPackage`.
  // The mark alone also fits old Office files, so the answer is `binary` and nobody is asked for a
  // password.
  expect(await written(locked.subarray(0, 512))).toEqual({ kind: 'none', fault: 'binary' })
})
