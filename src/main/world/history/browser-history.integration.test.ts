/*
 * Exercises the history readers on files laid out under a mac home folder: a Chromium profile, a
 * running Firefox and a Safari database built by hand. `setUp` gives each test its own home and an
 * `open` that creates readers for it. The last test only builds Windows paths and reads nothing.
 */
import { mkdirSync, readdirSync, utimesSync } from 'node:fs'
import { join, win32 } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { expect, it, onTestFinished, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { appDirsFor } from '../readers/app-folders.ts'
import { folderWith, macAt, writeFiles } from '../world.testing.ts'
import { createBrowserHistory, readAllBrowserHistory } from './browser-history.ts'
import { browserHistoryRoot } from './files.ts'
import { openInFirefox, visitInChromium } from './real-history.testing.ts'

const PAGE = 'http://wiki.example.com/boats'
const FIREFOX_START_MS = 60_000
const aboutNow = expect.toSatisfy((ms: number) => Math.abs(Date.now() - ms) < 600_000)

function setUp() {
  const os = macAt(folderWith())
  const dirs = appDirsFor(os, {})
  // Each call makes a reader with an empty snapshot map. Polling needs that: one reader would keep
  // returning its first successful read for a minute, however much the file changed since.
  const open = (isBlocked = () => false) =>
    createBrowserHistory({ os, dirs, isBlocked, defaultBrowser: () => 'Firefox Developer Edition' })
  return { home: os.homeFolder, support: dirs.local, open }
}

it('reads the history of Chromium and of a Firefox that is still running, and adds up their visits', async () => {
  const { support, open } = setUp()
  const chrome = join(support, 'Google/Chrome')
  await visitInChromium(chrome, { [PAGE]: 'Boats' })
  writeFiles(chrome, { 'Guest Profile/History': 'newer', 'Profile 2/History': 'older' })
  // Neither extra file is a database, so choosing one would give null. The guest folder is newest
  // but its name is no profile name, and `Profile 2` is dated back to 1970, which leaves the
  // Default profile.
  utimesSync(join(chrome, 'Profile 2/History'), 1, 1)
  expect(await open().rows('Google Chrome')).toEqual([
    { url: PAGE, title: 'Boats', visits: 1, last: aboutNow },
  ])
  expect(await open().visits('Google Chrome')).toEqual([{ url: PAGE, at: aboutNow }])

  onTestFinished(await openInFirefox(join(support, 'Firefox/Profiles/a.default'), { [PAGE]: 'Boats' }))
  await soon(() => open().visits('Firefox'), FIREFOX_START_MS).toEqual([{ url: PAGE, at: aboutNow }])
  // The default browser's name and plain "Firefox" lead to one file, which is counted once: 1
  // visit in Chromium and 1 in Firefox make 2, not 3.
  await soon(() => readAllBrowserHistory(open())).toEqual([
    { url: PAGE, title: 'Boats', visits: 2, last: aboutNow, browser: 'Firefox Developer Edition' },
  ])
  // With all paths blocked there is no list at all, which is null and not an empty array.
  expect(await open(() => true).rowsOfAll()).toBeNull()
})

it("reads Safari's recent visits from its write-ahead log, shares the read, and leaves no copy behind", async () => {
  const { home, support, open } = setUp()
  writeFiles(support, { 'Vivaldi/Default/History': 'not a database' })
  mkdirSync(join(home, 'Library/Safari'))
  const db = new DatabaseSync(join(home, 'Library/Safari/History.db'))
  onTestFinished(() => db.close())
  // Undoes the conversion in the Safari query, which adds the same offset before it multiplies by
  // 1000.
  const seconds = Date.now() / 1000 - 978_307_200
  // The connection stays open, so the rows are still in the log during the read. The old page has
  // 9 visits but its last one is outside the window. The newer visit to the first page has no
  // title, and `max(title)` skips NULL, so "Boats" remains.
  db.exec(`
    PRAGMA journal_mode = WAL;
    CREATE TABLE history_items (id INTEGER PRIMARY KEY, url TEXT, visit_count INTEGER);
    CREATE TABLE history_visits (id INTEGER PRIMARY KEY, history_item INTEGER, visit_time REAL, title TEXT);
    INSERT INTO history_items VALUES (1, '${PAGE}', 2), (2, 'http://old.example.com/', 9);
    INSERT INTO history_visits VALUES (1, 1, 5.5, 'Boats'), (2, 1, ${seconds}, NULL), (3, 2, 6.5, 'Old');`)
  const temporary = folderWith()
  // Must be set before the first read, so that the copy lands in the folder checked at the end.
  vi.stubEnv('TMPDIR', temporary)
  onTestFinished(() => void vi.unstubAllEnvs())

  const history = open()
  // Both calls start before either has finished; `toBe` below then proves that they got the same
  // array, not an equal one.
  const [rows, again] = await Promise.all([history.rows('Safari'), history.rows('Safari')])
  expect(rows).toEqual([{ url: PAGE, title: 'Boats', visits: 2, last: aboutNow }])
  expect(again).toBe(rows)
  expect(await history.rows('Vivaldi')).toBeNull()
  expect(readdirSync(temporary)).toEqual([])
})

it.each([
  ['Microsoft Edge', 'D:\\Local\\Microsoft\\Edge\\User Data'],
  ['Firefox', 'C:\\Users\\ada\\AppData\\Roaming\\Mozilla\\Firefox\\Profiles'],
  ['Safari', undefined],
])('looks for the history of %s on Windows in %s', (browser, path) => {
  // The win32 path module gives backslashes on any platform that runs the test.
  const os = { name: 'win32', path: win32, homeFolder: 'C:\\Users\\ada' } as const
  expect(browserHistoryRoot(os, appDirsFor(os, { LOCALAPPDATA: 'D:\\Local' }), browser)?.path).toBe(path)
})
