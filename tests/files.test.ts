/*
 * Sends spoken-style requests about files to the running app, then checks the disk, the island's
 * text and the action log. A test puts files in place, scripts the model's replies with planOf,
 * sends the words through ask, presses a button where a card comes up, and lets outcomeOf read the
 * log once the ask has ended. The tests share one app, one home folder and one model queue, so ask
 * resets the model before it queues anything. Documents is a link into a OneDrive folder, so paths
 * below it pass through that link.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import ExcelJS from 'exceljs'
import { beforeAll, expect, it } from 'vitest'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { BLOCKED_FOLDERS_KEY } from '../src/main/safety/blocked-folders/blocked-folders.ts'
import { SETTINGS_STORE } from '../src/main/storage/install.ts'
import { emptyInterpretation, type WireStep, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { answerWith, loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const ONE_DRIVE = 'Library/CloudStorage/OneDrive-Harbour/Documents'

/**
 * The callback reads the constant that this very call sets, so it has to run after jarnForTests
 * has returned. Run during the call, it would throw, because the constant is not initialised yet.
 */
const jarn = jarnForTests({
  prepare() {
    mkdirSync(jarn.userData, { recursive: true })
    // The entry names the folder by way of ~/Documents, although the folder really lies below
    // OneDrive. It is on disk before the start, so the app meets it as a stored setting.
    const settings = { [BLOCKED_FOLDERS_KEY]: ['~/Documents/Private'] }
    writeFileSync(join(jarn.userData, `${SETTINGS_STORE}.json`), JSON.stringify(settings))
    // As after OneDrive's folder backup, which companies switch on for everybody.
    mkdirSync(join(jarn.home, ONE_DRIVE), { recursive: true })
    // This throws if Documents already exists, so nothing may create that folder earlier. The
    // mkdir above also creates the home folder that the link is placed in.
    symlinkSync(join(jarn.home, ONE_DRIVE), join(jarn.home, 'Documents'))
  },
})
beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'automation'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})

const inDocuments = (path: string) => join(jarn.home, 'Documents', path)
const textOf = (path: string) => readFileSync(inDocuments(path), 'utf8')

/**
 * Replaces the text of a file that exists already, which lets a test play the person who edits a
 * file behind the app's back.
 */
function put(path: string, text = 'text\n'): void {
  mkdirSync(dirname(inDocuments(path)), { recursive: true })
  writeFileSync(inDocuments(path), text)
}

/**
 * Steps get the ids s0, s1 and so on by position, so a later step can name an earlier one in its
 * `after`. The given fields are spread last and win over the defaults, the id and the effect
 * included.
 */
const planOf = (...steps: Partial<WireStep>[]) => ({
  json: wirePlan({
    interpretation: emptyInterpretation('do', 'result'),
    steps: steps.map((step, index) =>
      wireStep({ id: `s${index}`, tool: 'files', effect: 'change', ...step }),
    ),
  }),
})
const trash = (path: string) => ({ action: 'trash', target: `~/Documents/${path}`, effect: 'delete' })

/**
 * Returns without waiting for the ask to end, because a card may have to be answered first. The
 * replies are queued in the order in which the app will need them.
 */
async function ask(said: string, ...replies: Parameters<typeof jarn.model.queue>) {
  // The island retracts shortly after an ask without an answer, also when it was opened again meanwhile.
  await soon(() => jarn.run('island.html', `!document.querySelector('.notch[data-mode=working]')`)).toBe(true)
  // Resetting after the queueing could take the new replies away again.
  jarn.model.reset()
  jarn.model.queue(...replies)
  await jarn.ask(said)
}

/** Waits for the ask's end. */
const outcomeOf = (said: string) =>
  soon.passes(() => {
    // While the log has no `end` entry, reading `status` of undefined throws, and that is what
    // makes soon.passes try again. The `!` only quiets the type checker.
    const entries = loggedAsk(jarn.userData, said)
    return {
      status: entriesOf(entries, 'end')[0]!.status,
      steps: entriesOf(entries, 'step').map(({ result }) => result),
    }
  })

const answer = (choice: 'Yes' | 'No') => jarn.press(choice === 'Yes' ? '1 Do it' : '2 Not now', 'island.html')

it('names a folder and its files before trashing it; No keeps it and Yes trashes it', async () => {
  for (const name of ['first.txt', 'second.txt']) put(`Practice/${name}`)
  await ask('Delete the Practice folder', planOf(trash('Practice')))
  // The `s` flag lets the dots run over line breaks, since the names may stand on separate lines
  // of the card.
  await soon(jarn.island).toMatch(/Practice.*first\.txt.*second\.txt/s)
  await answer('No')
  expect(await outcomeOf('Delete the Practice folder')).toMatchObject({
    status: 'stopped',
    steps: [{ state: 'declined' }],
  })
  expect(readdirSync(inDocuments('Practice'))).toHaveLength(2)

  // The words differ from those of the first ask because outcomeOf finds an ask in the log by its
  // words.
  await ask('Delete the Practice folder after all', planOf(trash('Practice')))
  await answer('Yes')
  expect(await outcomeOf('Delete the Practice folder after all')).toMatchObject({
    status: 'done',
    steps: [{ state: 'verified' }],
  })
  expect(existsSync(inDocuments('Practice'))).toBe(false)
  expect(readdirSync(join(jarn.home, '.Trash/Practice'))).toEqual(['first.txt', 'second.txt'])
})

it('shows the card of a second risky step only after the first is answered', async () => {
  for (const name of ['alpha.txt', 'beta.txt']) put(`Two/${name}`)
  await ask('Delete both drafts', planOf(trash('Two/alpha.txt'), trash('Two/beta.txt')))
  await soon(jarn.cardButtons).toBeDefined()
  const first = await jarn.island()
  expect(first).toMatch(/(alpha|beta)\.txt/)
  // Either file may come first, so the test derives the other from the card. If alpha.txt is
  // shown, beta.txt must be absent now, must come up after Yes, and must survive the No.
  const second = first.includes('alpha.txt') ? 'beta.txt' : 'alpha.txt'
  expect(first).not.toContain(second)
  await answer('Yes')
  await soon(jarn.island).toContain(second)
  await soon(() => readdirSync(inDocuments('Two'))).toEqual([second])
  await answer('No')
  // Without waiting for the end, the last check could pass before a late deletion had happened.
  await outcomeOf('Delete both drafts')
  expect(readdirSync(inDocuments('Two'))).toEqual([second])
})

it('reports both changes of an ask of two parts', async () => {
  put('plan.txt')
  // Recording starts before the ask, so that text which is shown only briefly is still caught.
  const shown = await jarn.recordIsland()
  await ask(
    'Make a folder called Holiday and put the plan in it',
    planOf(
      { action: 'mkdir', target: '~/Documents/Holiday', say: 'Making the Holiday folder' },
      {
        action: 'move',
        target: '~/Documents/plan.txt',
        input: '{"to":"~/Documents/Holiday"}',
        after: ['s0'],
        say: 'Moving the plan into it',
      },
    ),
  )
  // One report covers both steps, and it tells them in the past tense although `say` was worded as
  // work in progress.
  await soon(shown).toContain('Made the Holiday folder. Moved the plan into it.')
  expect(readdirSync(inDocuments('Holiday'))).toEqual(['plan.txt'])
})

it('writes a workbook with a bold header', async () => {
  const said = 'Make a spreadsheet of my costs in Documents'
  await ask(
    said,
    planOf({ action: 'write', target: '~/Documents/costs.xlsx', text: 'Item,Cost\nTea & café,4\nRent,900' }),
  )
  expect(await outcomeOf(said)).toMatchObject({ status: 'done', steps: [{ state: 'verified' }] })
  // Reading the file back with a separate library shows that it is a real workbook. The ampersand
  // and the accent must survive, and the cost must come back as the number 4, which toEqual tells
  // apart from the text "4".
  const workbook = await new ExcelJS.Workbook().xlsx.readFile(inDocuments('costs.xlsx'))
  const rows = workbook.getWorksheet('Sheet1')!.getRows(1, 3)!
  expect(
    rows.map((row) => [row.getCell(1).value, row.getCell(2).value, !!row.getCell(2).font?.bold]),
  ).toEqual([
    ['Item', 'Cost', true],
    ['Tea & café', 4, false],
    ['Rent', 900, false],
  ])
})

it('changes one line of a file, and asks before overwriting what the person has edited since', async () => {
  const target = '~/Documents/plan.md'
  await ask('Write my plan', planOf({ action: 'write', target, text: 'Monday\nTuesday\nFriday' }))
  await outcomeOf('Write my plan')
  await ask(
    'Make it Thursday',
    planOf({ action: 'edit', target, input: '{"old":"Tuesday","new":"Thursday"}' }),
  )
  expect(await outcomeOf('Make it Thursday')).toMatchObject({
    status: 'done',
    steps: [{ state: 'verified' }],
  })
  // The text was written without a final line break, yet the file ends with one.
  expect(textOf('plan.md')).toBe('Monday\nThursday\nFriday\n')

  put('plan.md', 'My own words\n')
  const replace = { action: 'write', target, text: 'Sunday', input: '{"mode":"replace"}' }
  // Two plans are queued for one ask: the same replacement first as a `change`, then under another
  // id as a `delete`.
  await ask('Start the plan afresh', planOf(replace), planOf({ ...replace, id: 'again', effect: 'delete' }))
  await soon(jarn.island).toContain(`Okay to replace what is in "${target}"?`)
  // Checked while the card is still open, so it shows that nothing is written before the answer.
  expect(textOf('plan.md')).toBe('My own words\n')
  await answer('Yes')
  expect(await outcomeOf('Start the plan afresh')).toMatchObject({ status: 'done' })
  expect(textOf('plan.md')).toBe('Sunday\n')
})

it('keeps a line that the person saves while Jarn asks about a change that a page may have ordered', async () => {
  put('notes.txt', 'Buy milk\n')
  await jarn.browse('field-library.org')
  await jarn.untilTabShows('https://field-library.org/')
  const said = 'What does this page say?'
  const replace = { action: 'write', target: '~/Documents/notes.txt', input: '{"mode":"replace"}' }
  const look = planOf({ tool: 'look', target: 'Browser', effect: 'read' })
  // `next: 'continue'` on the first plan has the model asked again after the look, which is when
  // the second reply is used. The third reply answers once the write has failed.
  await ask(
    said,
    { json: { ...look.json, next: 'continue' } },
    planOf({ ...replace, text: 'Buy milk\nBuy tea' }),
    answerWith('The file has changed meanwhile.'),
  )
  await soon(jarn.island).toContain('Write this into ~/Documents/notes.txt?')
  // Saved between the question and the Yes. The consent was given for the older text, so the step
  // must end with `file_changed` and leave this line alone.
  put('notes.txt', 'Buy milk\nCall Mara\n')
  await answer('Yes')
  expect((await outcomeOf(said)).steps).toContainEqual(expect.objectContaining({ error: 'file_changed' }))
  expect(textOf('notes.txt')).toBe('Buy milk\nCall Mara\n')
})

it('writes a page into Documents, which lies in OneDrive, and adds to a list in Dropbox that it finds', async () => {
  const site = 'build me a one-page website for this idea: a bakery'
  await ask(site)
  expect(await outcomeOf(site)).toMatchObject({ status: 'done' })
  // Read by the real OneDrive path and not through the link, to prove where the page ended up.
  expect(readFileSync(join(jarn.home, ONE_DRIVE, 'website.html'), 'utf8')).toContain('a bakery')
  await jarn.ask(site)
  await soon(jarn.island).toContain('website.html is already in Documents.')

  const list = 'Library/CloudStorage/Dropbox/Groceries.txt'
  // Not recursive: CloudStorage exists since `prepare`, and the call would throw if Dropbox were
  // there already.
  mkdirSync(dirname(join(jarn.home, list)))
  writeFileSync(join(jarn.home, list), 'milk\n')
  const said = 'Add eggs to Groceries.txt in my Dropbox'
  await ask(
    said,
    { json: { ...planOf({ action: 'find', target: 'groceries', effect: 'read' }).json, next: 'continue' } },
    planOf({ action: 'write', target: `~/${list}`, text: 'eggs', input: '{"mode":"append"}' }),
  )
  expect(await outcomeOf(said)).toMatchObject({
    status: 'done',
    steps: [{ out: `~/${list}` }, { state: 'verified' }],
  })
  expect(readFileSync(join(jarn.home, list), 'utf8')).toBe('milk\neggs\n')

  const question = 'Which files are in my Dropbox'
  const look = { action: 'list', target: '~/Library/CloudStorage/Dropbox', effect: 'read' }
  await ask(question, { json: { ...planOf(look).json, next: 'continue' } }, answerWith('Your groceries.'))
  // An array in toMatchObject must have the same length, so `{}` stands for a second step whose
  // content does not matter.
  expect(await outcomeOf(question)).toMatchObject({
    steps: [{ out: expect.stringContaining('Groceries') }, {}],
  })
  await soon(jarn.island).toContain('Your groceries.')
})

it('refuses a folder of the stored blocked list, also through a link', async () => {
  put('Private/diary.txt', 'the combination is 8341')
  // The path through this link does not contain the name of the blocked folder, so comparing the
  // written paths alone would let the second read through.
  symlinkSync(inDocuments('Private'), inDocuments('Shortcut'))
  const read = (folder: string) => ({
    action: 'read',
    target: `~/Documents/${folder}/diary.txt`,
    effect: 'read',
  })
  await ask('Read my diary', planOf(read('Private'), read('Shortcut')), answerWith('That folder is blocked.'))
  const { steps } = await outcomeOf('Read my diary')
  expect(steps.slice(0, 2)).toMatchObject([{ error: 'not_allowed' }, { error: 'not_allowed' }])
  // The word is in the diary but not in the ask, so finding it in a request would mean that the
  // text had reached the planner.
  expect(JSON.stringify(jarn.model.requests('plan'))).not.toContain('combination')
})

it('keeps the folder blocked after the settings file was damaged, and needs no setup', async () => {
  const diary = { action: 'read', target: '~/Documents/Private/diary.txt', effect: 'read' } as const
  put('Private/diary.txt', 'secret')
  await jarn.quit()
  const settings = join(jarn.userData, `${SETTINGS_STORE}.json`)
  // Half of a JSON object lacks its closing brace and cannot be parsed. The app has quit before
  // this, so it meets the damage at its next start.
  truncateSync(settings, Math.floor(statSync(settings).size / 2))
  await jarn.start()
  const said = 'What does my diary say?'
  await ask(said, planOf(diary), answerWith('That folder is blocked.'))
  expect((await outcomeOf(said)).steps[0]).toMatchObject({ error: 'not_allowed' })
  expect(await jarn.shownWindows()).not.toContain('Set up Jarn')
})
