import { readFileSync } from 'node:fs'
import { relative } from 'node:path'
import { expect, it } from 'vitest'
import { type Deletion, KEPT_FILES, type KeptRow } from '../src/shared/kept/files.ts'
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
const SPELLINGS = [WORD, 'Plumbago'].flatMap((word) => [Buffer.from(word), Buffer.from(word, 'utf16le')])

function hasWord(path: string): boolean {
  try {
    const bytes = readFileSync(path)
    return SPELLINGS.some((spelling) => bytes.includes(spelling))
  } catch {
    // A folder, or a file that was just replaced.
    return false
  }
}

/** The row of a file in the data folder: the one with the longest place that fits. */
function rowOf(path: string): string {
  const place = path.replace(/^accounts\/[^/]+\//, '')
  // Its row names no place, because a real Mac keeps the log elsewhere.
  if (place.startsWith('logs/')) return 'log'
  // The world's database lies in the action log's folder.
  if (place.startsWith('loop/world-')) return 'world'
  const rows: [string, KeptRow][] = Object.entries(KEPT_FILES)
  const fits = rows.filter(([, { at }]) => at && (place.startsWith(`${at}/`) || place.startsWith(at)))
  return fits.sort(([, a], [, b]) => b.at.length - a.at.length)[0]?.[0] ?? `no row: ${path}`
}

/** The stores, and the keys of the pages' storage, in which the word stands, each with the deletions that reach it. */
async function storesWithWord(): Promise<Record<string, readonly Deletion[]>> {
  const files = filesUnder(jarn.userData, '')
    // The practice Mac's copy of the pages' storage, which is read below.
    .filter((path) => !path.endsWith('page-storage.json') && hasWord(path))
    .map((path) => rowOf(relative(jarn.userData, path)))
  const keysWithWord = await jarn.run<string[]>(
    'island.html',
    `Object.keys(localStorage).filter((key) => /${WORD}/i.test(localStorage.getItem(key)))`,
  )
  const pageRows: [string, { at: string; deletes: readonly Deletion[] }][] = Object.entries(PAGE_KEYS)
  const pageKeys = keysWithWord.map(
    (key) => pageRows.find(([, { at }]) => key === at || key.startsWith(`${at}.`))?.[0] ?? `no row: ${key}`,
  )
  const deletes = { ...PAGE_KEYS, ...KEPT_FILES } as Record<string, KeptRow | undefined>
  return Object.fromEntries([...files, ...pageKeys].map((row) => [row, deletes[row]?.deletes ?? []]))
}

const reachedBy = (deletion: Deletion, stores: Record<string, readonly Deletion[]>) =>
  Object.keys(stores).filter((store) => stores[store]!.includes(deletion))

async function press(...names: string[]): Promise<void> {
  for (const name of names) {
    await tabTo(name)
    await keys('enter')
  }
}

it('leaves nothing of what was deleted in any place that the deletion reaches', async () => {
  await jarn.signIn()
  for (const permission of ['accessibility', 'screen'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })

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
  jarn.model.queue(
    { json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps, next: 'continue' }) },
    answerWith('It is in Documents.'),
  )
  await memory.ask('Write plumbago.txt into Documents, with "Plumbago likes sun"')
  await memory.ask('Type plumbago into Notes')
  await jarn.ask('Remind me in 50 minutes to water the plumbago')
  await soon(() => jarn.read('timers.json')).toContain(WORD)
  await jarn.ask('In the background, find out where plumbago grows')
  await soon(() => jarn.read('task-history.json')).toMatch(/"status": ?"(?:completed|failed)"/)

  const used = await storesWithWord()
  expect(Object.keys(used).filter((store) => store.startsWith('no row'))).toEqual([])

  await openPage('History', WORD)
  await press('Clear history')
  await soon(jarn.island).toContain('Delete the whole history')
  await press('Delete all')
  await soon(jarn.island).toContain('No history yet')
  await soon(async () => reachedBy('asks', await storesWithWord())).toEqual([])

  await openPage('Profile', 'Erase memory')
  await press('Erase')
  await soon(jarn.island).toContain('You cannot bring it back')
  await press('Erase')
  await soon(memory.texts).toEqual([])
  await soon(async () => reachedBy('memory', await storesWithWord())).toEqual([])
  // The service has copies, which go at the next sync.
  await soon(() => filesUnder(`${jarn.folder}/service`, '').filter(hasWord)).toEqual([])
})
