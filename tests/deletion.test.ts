/*
 * Fills one running app with notes, asks, tasks and timers, deletes them through the app's own
 * pages, and checks what is left. Two kinds of search find leftovers: one reads the raw bytes of
 * the files in the data folder, the other runs script in the island page to read its local
 * storage. Hits are turned into names of the tables of kept files and page keys, so a test can
 * compare stores and not paths. The tests share one app that is signed in once, so what one test
 * stores is still around for the next unless it was deleted.
 */
import { readFileSync } from 'node:fs'
import { relative } from 'node:path'
import { beforeAll, expect, it } from 'vitest'
import { GEOCODING_HOST } from '../src/shared/asks/geocoding-host.ts'
import { KEPT_FILES, type KeptRow } from '../src/shared/kept/files.ts'
import { PAGE_KEYS } from '../src/shared/kept/page-keys.ts'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { answerWith, filesUnder } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { memoryOf } from './memory.testing.ts'
import { panelKeys } from './panel.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
const memory = memoryOf(jarn)
const { keys, tabTo, openPage } = panelKeys(jarn)

/** Stands in everything that the test says and writes. */
const WORD = 'plumbago'
/**
 * Gives four byte patterns, because the byte search is case-sensitive and a store may keep text as
 * UTF-16. There a zero byte follows each of these letters, so the UTF-8 bytes would not match.
 */
const SPELLINGS = [WORD, 'Plumbago'].flatMap((word) => [Buffer.from(word), Buffer.from(word, 'utf16le')])

/**
 * Compares bytes without parsing, so databases and JSON files are searched alike. A path that
 * cannot be read counts as not holding the word.
 */
function holds(path: string, spellings: readonly (Buffer | string)[]): boolean {
  try {
    const bytes = readFileSync(path)
    return spellings.some((spelling) => bytes.includes(spelling))
  } catch {
    // A folder, or a file that was just replaced.
    return false
  }
}
const hasWord = (path: string) => holds(path, SPELLINGS)

/** The row of a file in the data folder: the one with the longest place that fits. */
function rowOf(path: string): string {
  // Drops the account's folder, so that one row serves each account: accounts/a1/tasks.json
  // becomes tasks.json.
  const place = path.replace(/^accounts\/[^/]+\//, '')
  // Its row names no place, because a real Mac keeps the log elsewhere.
  if (place.startsWith('logs/')) return 'log'
  // The world's database lies in the action log's folder.
  if (place.startsWith('loop/world-')) return 'world'
  const rows: [string, KeptRow][] = Object.entries(KEPT_FILES)
  // A row without a place is left out first, since every string starts with an empty one. A bare
  // prefix is enough, so a file that a database puts beside its own, with a longer ending, gets
  // the same row.
  const fits = rows.filter(([, { at }]) => at && (place.startsWith(`${at}/`) || place.startsWith(at)))
  // The longest place wins, so a row for a file inside a folder beats the row of the folder. A
  // file that fits nowhere gets a text starting with "no row", which a test below looks for.
  return fits.sort(([, a], [, b]) => b.at.length - a.at.length)[0]?.[0] ?? `no row: ${path}`
}

/** The stores, and the keys of the pages' storage, in which the word stands. */
async function storesWithWord(): Promise<string[]> {
  const files = filesUnder(jarn.userData, '')
    // The practice Mac's copy of the pages' storage, which is read below.
    .filter((path) => !path.endsWith('page-storage.json') && hasWord(path))
    .map((path) => rowOf(relative(jarn.userData, path)))
  // Tests key and value together, in any case, because a word may stand in the name of a key too.
  const keysWithWord = await jarn.run<string[]>(
    'island.html',
    `Object.keys(localStorage).filter((key) => /${WORD}/i.test(key + localStorage.getItem(key)))`,
  )
  // A key fits when it equals the row's place or goes on with a dot. With the place "a.b", the key
  // "a.b.u1" fits and "a.bc" does not.
  const pageKeys = keysWithWord.map(
    (key) =>
      Object.entries(PAGE_KEYS).find(([, { at }]) => key === at || key.startsWith(`${at}.`))?.[0] ??
      `no row: ${key}`,
  )
  // Several files can share a row, so names are made unique, and sorted to compare with a fixed
  // list.
  return [...new Set([...files, ...pageKeys])].sort()
}

/**
 * Works by keyboard, one name after the other, because each press can change what the next name
 * finds.
 */
async function press(...names: string[]): Promise<void> {
  for (const name of names) {
    await tabTo(name)
    await keys('enter')
  }
}

async function clearHistory(): Promise<void> {
  await openPage('History', 'Clear history')
  await press('Clear history')
  await soon(jarn.island).toContain('Delete the whole history')
  await press('Delete all')
  await soon(jarn.island).toContain('No history yet')
}

/**
 * Both buttons are called Erase. Waiting for the warning in between makes sure that the second
 * press meets the confirmation.
 */
async function eraseMemory(): Promise<void> {
  await openPage('Profile', 'Erase memory')
  await press('Erase')
  await soon(jarn.island).toContain('You cannot bring it back')
  await press('Erase')
  await soon(jarn.island).toContain('Memory erased.')
}

interface StoredTurn {
  prompt: string
}
/** The prompts of each session of the history, the newest session first. */
const sessions = async () => {
  // The storage key ends with the user's id, so this reads the sessions of whoever is signed in.
  // An account without stored sessions gives an empty list.
  const stored = await jarn.run<{ turns: StoredTurn[] }[]>(
    'island.html',
    `jarn.getSession().then(({ userId }) => JSON.parse(localStorage.getItem('jarn.sessions.' + userId) ?? '[]'))`,
  )
  return stored.map(({ turns }) => turns.map(({ prompt }) => prompt))
}

beforeAll(async () => {
  await jarn.signIn()
  for (const permission of ['accessibility', 'screen'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
})

it('forgets a note, and keeps the other asks with its words', async () => {
  jarn.model.queue(answerWith('The Green Table is a vegetarian restaurant.'))
  await memory.ask('Find a vegetarian restaurant for Mum')
  await memory.tell('Remember that I am vegetarian', 'Saved in memory')
  await memory.ask('Note that I grow vegetarian food')
  await memory.forget('I am vegetarian')
  await soon(memory.texts).toEqual(['I grow vegetarian food'])
  // The ask that made the forgotten note is gone, while two others with the word "vegetarian"
  // stay. Sorting makes the order of sessions irrelevant.
  expect((await sessions()).flat().sort()).toEqual([
    'Find a vegetarian restaurant for Mum',
    'Note that I grow vegetarian food',
  ])
  await memory.forget('I grow vegetarian food')
  await soon(async () => (await sessions()).flat()).toEqual(['Find a vegetarian restaurant for Mum'])
})

it('deletes one session, and leaves the same ask of another whole', async () => {
  const asked = 'What is the capital of Peru?'
  for (const answer of ['It is Lima.', 'Lima.']) {
    jarn.model.queue(answerWith(answer))
    await jarn.ask(asked)
    await soon(jarn.island).toContain(answer)
    await jarn.askUntil('open Notes', '')
  }
  // The page stores an ask some time after its answer.
  const withAsk = async () => (await sessions()).filter((prompts) => prompts.includes(asked))
  await soon(withAsk).toHaveLength(2)
  // Sessions without prompts are left out, so that the comparison below does not depend on them.
  const before = (await sessions()).filter((prompts) => prompts.length > 0)
  await openPage('History', asked)
  await press(asked, 'Delete this session')
  await soon(jarn.island).toContain('Delete this session from this')
  await press('Delete')
  // Finds the newest session that begins with the ask, which is the one expected to go.
  const at = before.findIndex(([first]) => first === asked)
  await soon(withAsk).toHaveLength(1)
  // The other session must still have all its prompts in order. Further sessions, such as empty
  // ones, do not fail the check.
  expect(await sessions()).toEqual(expect.arrayContaining(before.toSpliced(at, 1)))
})

it('deletes with a session also what its ask was before it was changed', async () => {
  const asked = 'Draft a letter to Anna about my surgery'
  const inLog = () =>
    filesUnder(jarn.userData, '').filter((path) => path.includes('/loop/') && holds(path, ['surgery']))
  // This reply never comes, so the first wording is still being worked on when the ask is changed.
  jarn.model.queue({ ...answerWith('Too late.'), holdUntil: new Promise(() => {}) })
  await jarn.ask(asked)
  // The change may come only after the model has received the first wording. Otherwise that
  // wording might never reach the log.
  await soon(() => jarn.model.requests('plan').at(-1)?.ask).toBe(asked)
  jarn.model.queue({ kind: 'reply', json: { choice: 0 } }, answerWith('See you soon, Anna.'))
  await jarn.ask('make it short', { steered: true })
  await soon(jarn.island).toContain('See you soon, Anna.')
  // The word stands only in the first wording. It must be seen in the log before the deletion, or
  // the empty result at the end would prove nothing.
  await soon(inLog).not.toEqual([])
  await openPage('History', asked)
  await press(asked, 'Delete this session')
  await soon(jarn.island).toContain('Delete this session from this')
  await press('Delete')
  await soon(inLog).toEqual([])
})

/** What stays without the history: what the user saved or ordered, and still sees. */
const ORDERED = ['memory', 'operations', 'taskHistory', 'taskReports', 'tasks', 'timers']

it('leaves nothing of what was deleted, and all that the user has ordered', async () => {
  await memory.tell('Remember that my sister is called Plumbago', 'Saved in memory')
  jarn.model.queue(answerWith('A plumbago is a shrub.'))
  await memory.ask('What is a plumbago?')
  const file = {
    tool: 'files',
    action: 'write',
    effect: 'change',
    target: `~/Documents/${WORD}.txt`,
  } as const
  const steps = [wireStep({ id: 'file', ...file, text: 'Plumbago likes sun' })]
  // The plan says to continue, so a second reply is queued for the planning after the file is
  // written.
  jarn.model.queue(
    { json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps, next: 'continue' }) },
    answerWith('It is in Documents.'),
  )
  await memory.ask('Write plumbago.txt into Documents, with "Plumbago likes sun"')
  await memory.ask('Type plumbago into Notes')
  // The word is part of the address, so a cached answer would hold it. The lifetime of 9e6 ms is
  // two and a half hours, too long for an entry to run out during the test.
  await jarn.run(
    'index.html',
    `jarnQuick.fetchJson({ url: 'https://${GEOCODING_HOST}/v1/search?name=${WORD}', ttlMs: 9e6 })`,
  )
  await jarn.ask('Remind me in 50 minutes to water the plumbago')
  await soon(() => jarn.read('timers.json')).toContain(WORD)
  await jarn.ask('In the background, find out where plumbago grows')
  // Either end of the task will do. What matters is that it has stopped writing before the stores
  // are searched.
  await soon(() => jarn.read('task-history.json')).toMatch(/"status": ?"(?:completed|failed)"/)
  // Fails when the word reaches a file or key that the tables of kept data do not list.
  expect((await storesWithWord()).filter((store) => store.startsWith('no row'))).toEqual([])

  await clearHistory()
  await soon(async () => (await storesWithWord()).filter((store) => !ORDERED.includes(store))).toEqual([])
  // Guards the other side: clearing the history must not take these along, which the check above
  // would not notice.
  expect(await storesWithWord()).toEqual(expect.arrayContaining(['memory', 'taskHistory', 'timers']))
  // Looks for the file by its name, because a row's name cannot tell which of its files has the
  // word.
  expect(filesUnder(jarn.userData, 'user-model.json').filter(hasWord)).toEqual([])
  await keys('escape')
  await memory.ask('Type hello into Notes')
  // Searches for phrases from the deleted asks and not for the word alone, since the memory about
  // the sister is still kept and may be sent.
  expect(jarn.model.requests('plan').at(-1)?.text).not.toMatch(/shrub|likes sun|where plumbago/i)

  await eraseMemory()
  await soon(memory.texts).toEqual([])
  // A reminder is an order that still has to be carried out, so it outlives the memory.
  await soon(storesWithWord).toEqual(['timers'])
  // The service has copies, which go at the next sync.
  await soon(() => filesUnder(`${jarn.folder}/service`, '').filter(hasWord)).toEqual([])
})

it('erases nothing of another account', async () => {
  await jarn.ask('In the background, find out where plumbago grows')
  const titles = () =>
    jarn.run<string[]>(
      'island.html',
      'jarn.getBackgroundTasks().then((tasks) => tasks.map(({ goal }) => goal))',
    )
  await soon(() => jarn.read('task-history.json')).toMatch(/"status": ?"(?:completed|failed)"/)
  const ofAda = await titles()
  // Exactly one task must be there, so that the comparison at the end is not between two empty
  // lists.
  expect(ofAda).toHaveLength(1)

  const signInAs = (credentials: string) =>
    jarn.run('index.html', `jarn.signOut().then(() => jarn.signInWithPassword(${credentials}))`)
  // Holds two quoted arguments, which are pasted into the call in the page's script.
  const bob = `'bob@example.com', 'a good secret'`
  await jarn.run('index.html', `jarn.signOut().then(() => jarn.signUpWithPassword(${bob}))`)
  // Opens the links from the practice service's mail before the new account signs in.
  for (const { link } of await jarn.service.mail()) await fetch(link)
  await signInAs(bob)
  await soon(titles).toEqual([])
  // The second account erases while the first one's data is still on the same Mac. The first then
  // has to find its task unchanged.
  await eraseMemory()
  await signInAs(`'ada@example.com', 'a good secret'`)
  await soon(titles).toEqual(ofAda)
})
