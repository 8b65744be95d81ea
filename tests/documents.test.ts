/*
 * Drives one running application through asks and background tasks that read, write and attach
 * documents, with the model's replies scripted in advance. A test puts its files in the home
 * folder, queues the replies, sends the ask or starts the task, and waits for the end. It then
 * checks what the model was sent, what the action log holds for the steps, or what lies on the
 * disk. The tests share the application, its home folder and its model, so files and earlier asks
 * outlive the test that made them.
 */
import { randomBytes } from 'node:crypto'
import { copyFileSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import ExcelJS from 'exceljs'
import iconv from 'iconv-lite'
import sharp from 'sharp'
import { beforeAll, expect, it } from 'vitest'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { zip } from '../src/main/documents/workbook/zip.ts'
import { emptyInterpretation, type WireStep, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import type { BackgroundTask } from '../src/shared/tasks/task.ts'
import { answerWith, loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

/**
 * The locale holds for the whole file. It matters most for orders.csv below, which is in
 * windows-1251 and says so nowhere.
 */
const jarn = jarnForTests({ environment: { LC_ALL: 'ru_RU.UTF-8' } })
const SAMPLES = join(import.meta.dirname, '../src/main/documents/samples')
const inHome = (...path: string[]) => join(jarn.home, ...path)

// The tests write straight into these folders, and writeFileSync makes no missing folder. Making
// code/prices also makes code, in which the photo test creates a folder without the recursive
// option.
beforeAll(async () => {
  for (const folder of ['Documents', 'Desktop', 'Downloads', 'code/prices'])
    mkdirSync(inHome(folder), { recursive: true })
  await jarn.signIn()
})

/**
 * Builds a planner's reply from the fields that matter to a test. A step's own fields come last
 * and win over the defaults, so a step that only reads has to say effect 'read', or it counts as a
 * change. Steps without an id become s0, s1 and so on; one that another step refers to needs an id
 * of its own.
 */
const planOf = (...steps: Partial<WireStep>[]) => ({
  json: wirePlan({
    interpretation: emptyInterpretation('do', 'result'),
    steps: steps.map((step, at) => wireStep({ id: `s${at}`, tool: 'files', effect: 'change', ...step })),
  }),
})

/**
 * Finds the steps by the exact words of the ask, so each ask whose steps are checked needs a text
 * of its own. The results keep the order of the log, over all turns of the ask.
 */
const stepsOf = (said: string) =>
  entriesOf(loggedAsk(jarn.userData, said), 'step').map(({ result }) => result)

/** Asks, and waits for the end. Returns what the planner was sent in each turn. */
async function ask(said: string, ...replies: Parameters<typeof jarn.model.queue>) {
  // The order matters: the reset clears the way for this ask's replies, and they must be queued
  // before the ask goes out, because the planner may want the first one at once.
  jarn.model.reset()
  jarn.model.queue(...replies)
  await jarn.ask(said)
  await jarn.untilEnded(said)
  // One entry per planner turn. The first was sent before any step of this ask ran, so the results
  // of the first plan are in the second entry, which is why many tests skip the first.
  return jarn.model.requests('plan').filter((request) => request.ask === said)
}

const sheetOf = async (...path: string[]) =>
  (await new ExcelJS.Workbook().xlsx.readFile(inHome(...path))).getWorksheet('Sheet1')!

it('turns all 4,000 payments of a CSV file into a workbook, and adds a column to a workbook without a question', async () => {
  // The amounts have a decimal comma, as in 3999,25, and semicolons part the columns. With the
  // heading in row 1, the payments fill rows 2 to 4001, which is the range that the formula below
  // adds up.
  const payments = Array.from({ length: 4000 }, (_, at) => `2026-01-${(at % 28) + 1};Payment ${at};${at},25`)
  writeFileSync(inHome('Documents/bank.csv'), ['Date;Text;Amount', ...payments].join('\n'))
  const convert = 'Turn bank.csv into an Excel file with a sum'
  // The text of the second step takes in the output of the first through {{out:csv}}, so the
  // planner never has to repeat 4,000 rows. That needs 'after', which makes the write wait for the
  // read. The two semicolons after Sum leave a cell empty and put the formula in column C.
  await ask(
    convert,
    planOf(
      { id: 'csv', action: 'read', target: '~/Documents/bank.csv', effect: 'read' },
      {
        id: 'sheet',
        action: 'write',
        target: '~/Documents/bank.xlsx',
        text: '{{out:csv}}\nSum;;=SUM(C2:C4001)',
        after: ['csv'],
      },
    ),
  )
  // An empty object matches whatever the read step gave, but the array still demands exactly two
  // steps. The total is 0 + 1 + … + 3999 = 7,998,000, plus 4,000 times 0.25, which makes
  // 7,999,000.
  expect(stepsOf(convert)).toMatchObject([
    {},
    { state: 'verified', out: expect.stringContaining('C4002 is 7999000.00') },
  ])
  // A formula cell has its number in 'result', while a plain cell has only 'value', hence the
  // fallback. Getting 3999.25 as a number shows that the decimal comma was understood and not kept
  // as text.
  const sheet = await sheetOf('Documents/bank.xlsx')
  expect(
    [4001, 4002].map((row) => sheet.getCell(`C${row}`).result ?? sheet.getCell(`C${row}`).value),
  ).toEqual([3999.25, 7_999_000])

  // Both asks write to the same path. The second goes over an existing workbook with mode
  // 'replace' and must end as verified without anyone answering a question in between.
  const table = { id: 'table', action: 'write', target: '~/Documents/trips.xlsx' }
  await ask('Make a table of my trips', planOf({ ...table, text: 'Town,Days\nRome,3' }))
  const widen = 'And what each costs, please'
  await ask(widen, planOf({ ...table, text: 'Town,Days,Cost\nRome,3,420.50', input: '{"mode":"replace"}' }))
  expect(stepsOf(widen)).toMatchObject([{ state: 'verified' }])
  expect((await sheetOf('Documents/trips.xlsx')).getCell('C2').value).toBe(420.5)
})

it('reads an export of a Russian shop and a file that names its encoding, and adds a line to the export', async () => {
  const towns = ['Москва', 'Казань', 'Челябинск', 'Очки', 'Новосибирск']
  // Most of each line is plain ASCII, and only the town has Cyrillic letters, so little in the
  // file hints at its encoding. The third line, at index 2, is Челябинск with customer2, which the
  // check below looks for.
  const orders = Array.from(
    { length: 200 },
    (_, at) => `${towns[at % 5]};customer${at}@example.com;https://www.example.com/orders/${at}\r\n`,
  ).join('')
  // Here the declaration names the encoding and the bytes agree with it. Read as windows-1251,
  // like the file beside it, the Polish letters would come out wrong.
  const names = '<?xml version="1.0" encoding="windows-1250"?><name>Łukasz Źródło</name>'
  writeFileSync(inHome('Documents/orders.csv'), iconv.encode(orders, 'windows-1251'))
  writeFileSync(inHome('Documents/names.xml'), iconv.encode(names, 'windows-1250'))
  const read = (id: string, name: string): Partial<WireStep> => ({
    id,
    action: 'read',
    target: `~/Documents/${name}`,
    effect: 'read',
  })
  const turns = await ask(
    'Which towns are in orders.csv, and which names in names.xml?',
    planOf(read('orders', 'orders.csv'), read('names', 'names.xml')),
    answerWith('Five towns and a name.'),
  )
  expect(turns.at(-1)!.text).toMatch(/Челябинск;customer2@.*Łukasz Źródło/s)

  // The added text has no line break, yet the file must end with one of its own kind, \r\n.
  // Decoding the whole file as windows-1251 also shows that the new line was written in the
  // encoding of the old ones; UTF-8 bytes for Тверь would come out as other letters.
  const added = { action: 'write', target: '~/Documents/orders.csv', text: 'Тверь;;' }
  await ask('Add Тверь to orders.csv', planOf({ ...added, input: '{"mode":"append"}' }))
  const after = iconv.decode(readFileSync(inHome('Documents/orders.csv')), 'windows-1251')
  expect(after).toBe(`${orders}Тверь;;\r\n`)
})

it('gives the planner the columns of a bank statement, a Japanese bill and a filled-in form', async () => {
  copyFileSync(join(SAMPLES, 'bank-statement.pdf'), inHome('Documents/statement.pdf'))
  const [, second] = await ask(
    'What came in and what went out in January?',
    planOf({ id: 'read', action: 'read', target: '~/Documents/statement.pdf', effect: 'read' }),
    answerWith('350 came in.'),
  )
  // The empty cell between the two bars has to survive. Without it 350,00 would move one column to
  // the left and money that came in would look like money that went out.
  expect(second!.text).toContain('Gutschrift Meier |  | 350,00 | 1.150,00')
  const add = 'Make a workbook of the statement, with a total below Soll'
  await ask(
    add,
    planOf(
      { id: 'pdf', action: 'read', target: '~/Documents/statement.pdf', effect: 'read' },
      {
        id: 'book',
        action: 'write',
        target: '~/Documents/statement.xlsx',
        text: '{{out:pdf}}\nSumme |  | =SUM(C2:C8)',
        after: ['pdf'],
      },
    ),
  )
  // The text of the statement fills rows 1 to 8, so the line added after it is row 9 and its
  // formula covers C2 to C8. A sum of 735.5 needs amounts with a decimal comma to arrive as
  // numbers, since SUM passes over text.
  expect(stepsOf(add)[1]).toMatchObject({ state: 'verified', out: expect.stringContaining('C9 is 735.50') })
  expect((await sheetOf('Documents/statement.xlsx')).getCell('C9').result).toBe(735.5)

  // Not awaited yet: the call ends only once the dialog has been answered, which happens in the
  // next lines. Awaiting it here would wait forever.
  const picked = jarn.run('island.html', 'jarn.attachFiles()')
  const files = ['japanese-bill.pdf', 'filled-form.pdf'].map((name) => join(SAMPLES, name))
  await jarn.fill('Paths', '[role=alertdialog]', files.join(';'))
  await jarn.press('Attach', '[role=alertdialog]')
  await picked
  const [first] = await ask(
    'What is the total, and whose form is it?',
    answerWith('6,800 yen, and Ada Lind.'),
  )
  expect(first!.text).toMatch(/合計 \| 6,800円.*Name \| Ada Lind/s)
})

/** A photo as large as those of a good camera. */
const cameraPhoto = () => {
  // Random pixels hardly compress, so the JPEG stays large. The raw picture has 4000 × 3000 × 3 =
  // 36,000,000 bytes, and the test that uses it checks that more than 8,000,000 are left.
  const size = { width: 4000, height: 3000 }
  return sharp(randomBytes(size.width * size.height * 3), { raw: { ...size, channels: 3 } })
    .jpeg({ quality: 85 })
    .toBuffer()
}

/** A Word document with a short text and 300 long comments in Chinese. */
function commentedContract(): Buffer {
  // Just the two parts with the text and the comments, without the others that Word writes. A
  // comment repeats 9 characters 13 times, which is 117, so 300 of them hold 35,100 characters
  // against the 8 of the document itself.
  const main = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"'
  const paragraph = (text: string) => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`
  const comment = `<w:comment w:author="林">${paragraph('请再看一遍这句话。'.repeat(13))}</w:comment>`
  return zip([
    [
      'word/document.xml',
      `<w:document ${main}><w:body>${paragraph('合同从五月开始。')}</w:body></w:document>`,
    ],
    ['word/comments.xml', `<w:comments ${main}>${comment.repeat(300)}</w:comments>`],
  ])
}

it('attaches photos, Word documents, a workbook and a text without spaces, and reads the documents by their names', async () => {
  const photo = await cameraPhoto()
  expect(photo.length).toBeGreaterThan(8_000_000)
  writeFileSync(inHome('Desktop/harbour.jpg'), photo)
  // In latin1 the ö and the ß are single bytes that are not valid UTF-8 here, so the file has to
  // be recognised as something else. The 40,000 letters after them offer no space at which the
  // text could be cut.
  writeFileSync(inHome('Desktop/long.txt'), Buffer.from(`Gr\xf6\xdfe ${'a'.repeat(40_000)}`, 'latin1'))
  writeFileSync(inHome('Desktop/contract.docx'), commentedContract())
  const picked = jarn.run<unknown[]>('island.html', 'jarn.attachFiles()')
  const files = [
    ...['harbour-photo.heic', 'lease.docx', 'hours.xlsx'].map((name) => join(SAMPLES, name)),
    ...['harbour.jpg', 'long.txt', 'contract.docx'].map((name) => inHome('Desktop', name)),
  ]
  await jarn.fill('Paths', '[role=alertdialog]', files.join(';'))
  await jarn.press('Attach', '[role=alertdialog]')
  expect(await picked).toHaveLength(6)
  const [first] = await ask('What is all this?', answerWith('A lease, some hours and two photos.'))
  // The pattern also fixes the order: files as they were picked, and within the contract the
  // comments before the text. The short text must still be there after the long comments. The s
  // flag lets a dot match line breaks.
  expect(first!.text).toMatch(
    /notice period is nine weeks.*Küche \| 12.*Größe aaaa.*林: 请再看.*合同从五月开始/s,
  )
  // The two pictures are the HEIC and the JPEG photo. The other four files must arrive as text.
  expect(first!.body.messages.at(-1)!.content.filter(({ type }) => type === 'image')).toHaveLength(2)

  copyFileSync(join(SAMPLES, 'lease.docx'), inHome('Documents/lease.docx'))
  copyFileSync(join(SAMPLES, 'hours.xlsx'), inHome('Documents/hours.xlsx'))
  // The first five letters, 'lease' and 'hours', serve as ids, so that the two steps in one plan
  // differ.
  const read = (name: string): Partial<WireStep> => ({
    id: name.slice(0, 5),
    action: 'read',
    target: `~/Documents/${name}`,
    effect: 'read',
  })
  const [, second] = await ask(
    'How long is the notice, and how long did I work?',
    planOf(read('lease.docx'), read('hours.xlsx')),
    answerWith('Nine weeks, and 13:30.'),
  )
  // The two spaces between the bars are an empty cell, which keeps 13:30 in its own column.
  expect(second!.text).toMatch(/notice period is nine weeks.*Sum \| {2}\| 13:30/s)
})

it('tells the planner the comments on a letter and a workbook, which a copy of the letter leaves out, and that another needs a password', async () => {
  copyFileSync(join(SAMPLES, 'commented-letter.docx'), inHome('Documents/letter.docx'))
  copyFileSync(join(SAMPLES, 'locked-letter.docx'), inHome('Documents/will.docx'))
  const said = 'What does Ben say about my letter? Make a copy without it'
  // The copy is planned one turn after the read, so {{out:letter}} has to reach back to a step of
  // an earlier turn of the same ask.
  const turns = await ask(
    said,
    planOf({ id: 'letter', action: 'read', target: '~/Documents/letter.docx', effect: 'read' }),
    planOf({ id: 'copy', action: 'write', target: '~/Documents/letter.txt', text: '{{out:letter}}' }),
  )
  // The text of a request is compared in its JSON form, in which a quotation mark has a backslash
  // before it; String.raw keeps that backslash.
  expect(turns[1]!.text).toContain(String.raw`Ben Okafor on \"forty pounds\": It was forty-five.`)
  expect(stepsOf(said)).toMatchObject([{}, { state: 'verified' }])
  // An exact comparison, because the planner sees the comments together with the letter, while the
  // output that goes into a file must hold the letter alone, with no trace of forty-five.
  expect(readFileSync(inHome('Documents/letter.txt'), 'utf8')).toBe(
    'Dear Ada,\nthe repair cost forty pounds in all.\nYours, Ben\n',
  )
  const [asked, told] = await ask(
    'What does my will say?',
    planOf({ action: 'read', target: '~/Documents/will.docx', effect: 'read' }),
    answerWith('It needs a password.'),
  )
  // What the earlier ask has read.
  expect(asked!.text).toMatch(/"read":"\[comments.*It was forty-five.*Dear Ada/)
  expect(told!.text).toContain('~/Documents/will.docx: it needs a password')

  const offer = new ExcelJS.Workbook()
  const sheet = offer.addWorksheet('Offer')
  sheet.addRows([
    ['Paint', 1200],
    ['Total', 16_800],
  ])
  sheet.getCell('B2').note = 'Without the scaffolding!'
  await offer.xlsx.writeFile(inHome('Documents/offer.xlsx'))
  const [, commented] = await ask(
    'What is still wrong with the offer?',
    planOf({ action: 'read', target: '~/Documents/offer.xlsx', effect: 'read' }),
    answerWith('It lacks the scaffolding.'),
  )
  expect(commented!.text).toContain(
    String.raw`Author on Offer!B2 in \"Total | 16800\": Without the scaffolding!`,
  )
})

it('goes on after a workbook with one cell far away, and tells the planner how to read its beginning', async () => {
  const workbook = new ExcelJS.Workbook()
  const sheet = workbook.addWorksheet('Prices')
  sheet.addRow(['Paint', 1200])
  // Column FOO is number 6 × 676 + 15 × 26 + 15 = 4461. The sheet holds three filled cells but
  // spans 4461 × 100,000, about 446 million, so anything that walks through the whole range runs
  // out of time or memory.
  sheet.getCell('FOO100000').value = 42
  await workbook.xlsx.writeFile(inHome('Documents/prices.xlsx'))
  const read = planOf({ action: 'read', target: '~/Documents/prices.xlsx', effect: 'read' })
  // The second ask shows that the application still works after the first and gives the same
  // advice again.
  for (const said of ['What is in prices.xlsx?', 'Please look into prices.xlsx again']) {
    const [, told] = await ask(said, read, answerWith('It is too wide to read whole.'))
    expect(told!.text).toMatch(/prices\.xlsx: .*only its first rows and columns\. prices\.xlsx is .*openpyxl/)
  }
})

it('renames five screenshots by what they show in four turns, and shows the planner each with its id', async () => {
  const colours = ['red', 'green', 'blue', 'white', 'black']
  for (const [at, background] of colours.entries())
    await sharp({ create: { width: 600, height: 400, channels: 3, background } })
      .png()
      .toFile(inHome(`Desktop/Screenshot ${at}.png`))
  // One plan with a step for each screenshot. The function adds what differs between the turns:
  // reading in one, the new name in the other.
  const eachOf = (step: (colour: string, at: number) => Partial<WireStep>) =>
    planOf(
      ...colours.map((colour, at) => ({ target: `~/Desktop/Screenshot ${at}.png`, ...step(colour, at) })),
    )
  const said = 'Rename the screenshots on my desktop by what they show'
  const turns = await ask(
    said,
    planOf({ id: 'names', action: 'list', target: '~/Desktop', effect: 'read' }),
    eachOf(() => ({ action: 'read', effect: 'read' })),
    eachOf((colour) => ({ action: 'rename', input: JSON.stringify({ to: `${colour}.png` }) })),
  )
  expect(turns.length).toBeLessThanOrEqual(4)
  // The third request is the first one after the reads, so it carries the pictures.
  const blocks = turns[2]!.body.messages.at(-1)!.content
  const ids = stepsOf(said).flatMap(({ out = '' }) => /is the picture (f-\w+)/.exec(out)?.[1] ?? [])
  expect(new Set(ids).size).toBe(5)
  expect(blocks.filter(({ type }) => type === 'image')).toHaveLength(5)
  for (const id of ids) {
    // The ids also occur in the block with the results, which is therefore left out. What remains
    // is the label of a picture, and the picture must follow directly, or the planner could give a
    // screenshot the name of another. Picture blocks have no text, hence String().
    const at = blocks.findIndex(({ text }) => String(text).includes(id) && !String(text).includes('results'))
    expect(blocks[at + 1]).toMatchObject({ type: 'image' })
  }
  const pictures = readdirSync(inHome('Desktop')).filter((name) => name.endsWith('.png'))
  expect(pictures.sort()).toEqual(colours.map((colour) => `${colour}.png`).sort())
})

it('shows the planner the pages of a scanned lease', async () => {
  copyFileSync(join(SAMPLES, 'scanned-lease.pdf'), inHome('Documents/lease.pdf'))
  const turns = await ask(
    'What is the rent in my lease?',
    planOf({ action: 'read', target: '~/Documents/lease.pdf', effect: 'read' }),
    answerWith('650 euros a month.'),
  )
  const blocks = turns.at(-1)!.body.messages.at(-1)!.content
  expect(blocks.filter(({ type }) => type === 'image')).toHaveLength(3)
  // The pictures don't cover the whole lease, so the text has to tell the planner with which input
  // it can read on.
  expect(turns.at(-1)!.text).toMatch(/files read goes on with input .*from.*:6/)
})

/** A PDF with a line of text on each page. */
function pdfOf(pages: readonly string[]): string {
  // Objects 1 to 3 are the catalog, the page list and the font. Each page then takes two numbers,
  // its own and that of its content: page 50, at index 49, is object 102 with content 103. The
  // references below rely on this order.
  const kids = pages.map((_, at) => `${4 + 2 * at} 0 R`).join(' ')
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    `<</Type/Pages/Kids[${kids}]/Count ${pages.length}>>`,
    '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
    ...pages.flatMap((text, at) => {
      const content = `BT /F1 11 Tf 60 760 Td (${text}) Tj ET`
      return [
        `<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Contents ${5 + 2 * at} 0 R/Resources<</Font<</F1 3 0 R>>>>>>`,
        `<</Length ${content.length}>>stream\n${content}\nendstream`,
      ]
    }),
  ]
  let text = '%PDF-1.7\n'
  // Notes where each object starts while appending it, for the table at the end. Length counts
  // characters, which equal bytes only as long as the text is ASCII; the text must also have no
  // unpaired parentheses, which would break the string in the page.
  const places = objects.map((object, at) => {
    const place = text.length
    text += `${at + 1} 0 obj\n${object}\nendobj\n`
    return `${String(place).padStart(10, '0')} 00000 n \n`
  })
  // The table begins with an entry for object 0, which isn't in the list. 60 pages give 3 + 120
  // objects and a size of 124.
  const size = objects.length + 1
  return `${text}xref\n0 ${size}\n0000000000 65535 f \n${places.join('')}trailer<</Size ${size}/Root 1 0 R>>\nstartxref\n${text.length}\n%%EOF`
}

/**
 * Gives the first task whose goal contains the words, or undefined while there is none, so callers
 * can poll it with ?.status.
 */
const taskOf = async (goal: string) =>
  (await jarn.run<BackgroundTask[]>('index.html', 'jarn.getBackgroundTasks()')).find((task) =>
    task.goal.includes(goal),
  )

it('lets a job read page 50 of a contract that lands in Downloads', async () => {
  jarn.model.reset()
  jarn.model.queue({ kind: 'worker', text: 'I will summarise each PDF.' })
  await jarn.ask('when a PDF lands in Downloads, summarise it')
  // The trial run has to be over before the job can be kept, and the job has to be watching before
  // the PDF lands.
  await soon(async () => (await taskOf('TRIAL RUN'))?.status).toBe('completed')
  await jarn.ask('keep it')
  await soon(jarn.island).toContain("I'm watching Downloads")

  const path = inHome('Downloads/contract.pdf')
  // Page 50 alone has the sentence that the test looks for. The other pages repeat 27 characters
  // 40 times, together over 60,000, so the first read can't be expected to reach it and the worker
  // reads again with an offset.
  const clause = (page: number) =>
    page === 50
      ? 'The notice period is nine weeks.'
      : `Clause ${page}. ${'The parties agree on this. '.repeat(40)}`
  const source = '.jarn-sources/contract.pdf'
  // Queued before the file is written, because its arrival starts the worker.
  jarn.model.queue(
    { kind: 'worker', calls: [{ name: 'read_file', input: { path: source } }] },
    { kind: 'worker', calls: [{ name: 'read_file', input: { path: source, offset: 140 } }] },
    { kind: 'worker', text: 'A contract with a notice period of nine weeks.' },
  )
  writeFileSync(path, pdfOf(Array.from({ length: 60 }, (_, at) => clause(at + 1))))
  await soon(async () => (await taskOf('contract.pdf'))?.status).toBe('completed')
  // The last request holds the results of both reads, so one text shows the beginning and page 50.
  const told = jarn.model.requests('worker').at(-1)!.text
  expect(told).toContain('Clause 1.')
  expect(told).toContain('The notice period is nine weeks.')
})

it('has a task write a workbook with its sum, and count and read all of a long log', async () => {
  const folder = inHome('code/prices')
  // Every twelfth line is an error, which makes 60,000 / 12 = 5,000. The closing line is number
  // 60,001, after roughly 6 MB, so both answers need the whole file.
  const line = (at: number) => `${at} ${at % 12 === 0 ? 'ERROR' : 'ok'} ${'x'.repeat(92)}\n`
  writeFileSync(
    join(folder, 'app.log'),
    `${Array.from({ length: 60_000 }, (_, at) => line(at)).join('')}the last line\n`,
  )
  const goal = 'Compare the prices and count the errors'
  jarn.model.reset()
  // All three calls come in one reply. The sum is 7.00 + 5.50 + 6.10 = 18.60, and it stands in B5
  // below a heading and three shops.
  jarn.model.queue(
    {
      kind: 'worker',
      calls: [
        {
          name: 'write_file',
          input: { path: 'prices.xlsx', content: 'Shop,Price\nA,7.00\nB,5.50\nC,6.10\nSum,=SUM(B2:B4)' },
        },
        { name: 'run_command', input: { command: 'grep', args: ['-c', 'ERROR', 'app.log'] } },
        { name: 'search', input: { pattern: 'the last line', path: 'app.log' } },
      ],
    },
    { kind: 'worker', text: 'Done.' },
  )
  await jarn.run(
    'island.html',
    `jarnIsland.startBackgroundTask(${JSON.stringify({ kind: 'agent-task', projectPath: folder, goal })})`,
  )
  await soon(async () => (await taskOf(goal))?.status).toBe('completed')
  const told = jarn.model.requests('worker').at(-1)!.text
  expect(told).toContain('B5 is 18.60')
  expect(told).toMatch(/\b5000\b/)
  expect(told).toContain('60001:the last line')
})

it('has a task look at 24 photos of 3 MB, of which one has the wrong ending', async () => {
  const folder = inHome('code/photos')
  mkdirSync(folder)
  const size = { width: 2400, height: 1800 }
  const photo = sharp(randomBytes(size.width * size.height * 3), { raw: { ...size, channels: 3 } })
  const bytes = await photo.jpeg({ quality: 85 }).toBuffer()
  expect(bytes.length).toBeGreaterThan(3_000_000)
  const names = Array.from({ length: 24 }, (_, at) => `photo-${at}.jpg`)
  for (const name of names) writeFileSync(join(folder, name), bytes)
  // Replaces the first photo with WebP bytes under its .jpg name, so its type can only be told
  // from its content.
  writeFileSync(join(folder, names[0]!), await photo.webp().toBuffer())
  const goal = 'Which of these photos are blurred?'
  jarn.model.reset()
  // Four turns with six photos each, so the conversation grows to over 72 MB of pictures before
  // the last reply. The summary checked below comes from that reply, so it appears only if the
  // task got through them all.
  jarn.model.queue(
    ...[0, 6, 12, 18].map((first) => ({
      kind: 'worker' as const,
      // The price of a picture doesn't depend on its bytes.
      inputTokens: 40_000,
      calls: names.slice(first, first + 6).map((path) => ({ name: 'read_file', input: { path } })),
    })),
    { kind: 'worker', text: 'All of them are blurred.' },
  )
  await jarn.run(
    'island.html',
    `jarnIsland.startBackgroundTask(${JSON.stringify({ kind: 'agent-task', projectPath: folder, goal })})`,
  )
  await soon(async () => (await taskOf(goal))?.status).toBe('completed')
  expect((await taskOf(goal))?.summary).toContain('All of them are blurred.')
})
