import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { open, readdir, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import iconv from 'iconv-lite'
import sharp from 'sharp'
import { afterEach, expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import type { SystemName } from '../../../../platform/operating-system.ts'
import { loopStep } from '../../../../shared/loop/plan/builders.testing.ts'
import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { createBlockedFolders } from '../../../safety/blocked-folders/blocked-folders.ts'
import { createUserFiles } from '../../../storage/user-files.ts'
import type { ToolRunContext } from '../../loop/tool-contract.ts'
import { filesTool } from './files-tool.ts'
import { homeOf } from './paths/home.ts'
import { unaskedRootFile } from './paths/root-folders.ts'
import { followKnownFolderMove, resolveUserPath, writablePath } from './paths/user-path.ts'
import { parseWindowsUrlShortcut } from './text.ts'

// The tests play what this disk can't do.
vi.mock('node:fs/promises', { spy: true })
// Takes away what a test made `open`, `readdir` or `stat` do. Without it, a disk that refuses
// Documents or reports no blocks would go on into the tests that follow.
afterEach(() => {
  for (const each of [open, readdir, stat]) vi.mocked(each).mockReset()
})

/**
 * Relative to home and without "~/", so that the same string works as a target of the tool, as a
 * key of the fixture's contents and as an argument of `at` and `textOf`.
 */
const NOTES = 'Documents/Work/notes.txt'

/**
 * Builds a new home for one test: the default files, then links that lead to forbidden places,
 * then the tool on top of it. `contents` adds files or replaces default ones, `system` chooses
 * whose rules the tool follows, `blocked` names the folders that the user has closed, and
 * `searchIndex` replaces the answers of the system's index.
 */
function fixture(
  contents: Record<string, string | Buffer> = {},
  system: SystemName = 'darwin',
  blocked = ['~/Documents/Box/Private'],
  searchIndex?: (args: readonly string[]) => Promise<string[]>,
) {
  // Home is one level below the temporary folder, so that there is an outside that still belongs
  // to the test: the link `to-outside`, the missing `planted.txt` and the folder for unfinished
  // writes are there.
  const home = join(tempFolder(), 'home')
  const at = (path: string) => join(home, path)
  // The test's contents are spread last, so a test that passes its own text for `NOTES` replaces
  // "one\ntwo". The other default files stay, and a listing or search in a test can meet them.
  const all = {
    [NOTES]: 'one\ntwo',
    'Documents/Box/Private/pin.txt': '1234',
    'Desktop/a.txt': '',
    '.ssh/config': '',
    ...contents,
  }
  // The parent folders are made on the way. This has to come before the links below, which are
  // placed in Documents/Work and need that folder.
  for (const [path, content] of Object.entries(all)) {
    mkdirSync(dirname(at(path)), { recursive: true })
    writeFileSync(at(path), content)
  }
  // Four ways in which a harmless-looking path in Documents/Work can lead elsewhere: into a
  // blocked folder, into a hidden one, out of home, and to a file that doesn't exist yet. The last
  // matters for writing, since a write through such a link would create its target outside home.
  symlinkSync(at('Documents/Box/Private'), at('Documents/Work/to-private'))
  symlinkSync(at('.ssh'), at('Documents/Work/to-ssh'))
  symlinkSync(dirname(home), at('Documents/Work/to-outside'))
  symlinkSync(at('../planted.txt'), at('Documents/Work/dangling.txt'))
  // The blocked folders follow macOS even when the tool itself is made for "win32", because the
  // paths on the disk of the test are not Windows paths.
  const blockedFolders = createBlockedFolders({
    store: { get: () => blocked, set: vi.fn(), mayHaveLost: () => false },
    os: { name: 'darwin', homeFolder: home },
    env: {},
  })
  // Only records the call and leaves the file where it is. A test can therefore trash a path and
  // still use it afterwards, and a test that needs the file gone has to give this mock an
  // implementation.
  const trash = vi.fn(async (_path: string) => {})
  const { tool, readHead } = filesTool({
    home,
    system,
    blockedFolders,
    trash,
    writeFile: createUserFiles(join(home, '../unfinished')).write,
    indexSearch:
      searchIndex ??
      (async () =>
        system === 'darwin'
          ? ['Documents/Box/Private/pin.txt', '.ssh/config', NOTES, 'Downloads/invoice.pdf'].map(at)
          : []),
    takeScreenshot: async () => ({ png: Buffer.from('png'), of: 'the screen' }),
    showPicture: (_ask, { width, height }) => `f-${width}x${height}`,
    isOwnText: (path) => path.startsWith(at('Library/tasks/')),
  })
  // The words that decide whether a file was asked for. The current ask speaks of a shopping list
  // and follows `a1`, which still waits for the user and speaks of a spreadsheet of pier prices. A
  // file name can thus be justified by either of them.
  const situation = {
    ask: { said: 'Save my shopping list', follows: 'a1' },
    thread: [{ ask_id: 'a1', status: 'needs_user', said: 'Make a spreadsheet of the pier prices' }],
  } as unknown as Situation
  // A step counts as a plain change unless `more` says otherwise. Tests pass `effect: 'delete'` to
  // play a step that the user has approved, and leave it out to see the tool ask for that
  // approval.
  const stepOf = (action: string, target: string, more?: Partial<LoopStep>) =>
    loopStep('files', { action, target, effect: 'change', ...more })
  return {
    at,
    trash,
    readHead,
    textOf: (path: string) => readFileSync(at(path), 'utf8'),
    removes: (target: string, input = {}) => tool.removes!(stepOf('trash', target, { input }), situation),
    precheck: (action: string, target: string, more?: Partial<LoopStep>) =>
      tool.precheck!(stepOf(action, target, more), { ask_id: 'ask', situation }),
    // Runs one step as the agent's loop would. The default signal is a new one that nobody aborts,
    // and `holdUnordered` is missing unless a test wants to see, or use, the moment just before a
    // change.
    run: (
      action: string,
      target: string,
      more?: Partial<LoopStep>,
      signal = new AbortController().signal,
      holdUnordered?: ToolRunContext['holdUnordered'],
    ) =>
      tool.run({
        ask_id: 'ask',
        step: stepOf(action, target, more),
        situation,
        signal,
        holdUnordered,
        // The constant id is what the test of top-level folders expects as `artifact` in the
        // receipt of a write.
        saveArtifact: async () => 'a1',
        batch: [],
      }),
  }
}

// Each row is an action, its target and the error of the receipt. The paths leave home, climb out
// of it with "..", name a hidden or a blocked folder, write Library in capitals, or pass through
// one of the fixture's links. The later rows are about places that are fine but steps that aren't,
// such as a new file with the type of a script, or a trashing without approval.
it.each([
  ['read', '/etc/hosts', 'not_allowed'],
  ['read', 'Documents/../../x', 'not_allowed'],
  ['read', '~/.ssh/config', 'not_allowed'],
  ['read', '~/LIBRARY/x', 'not_allowed'],
  ['read', '~/Documents/Work/.env', 'not_allowed'],
  ['read', '~/Documents/Box/Private/pin.txt', 'not_allowed'],
  ['read', '~/Documents/Work/to-private/pin.txt', 'not_allowed'],
  ['list', '~/Documents/Work/to-ssh', 'not_allowed'],
  ['write', '~/Documents/Work/to-private/deep/new.txt', 'not_allowed'],
  ['write', '~/Documents/Work/to-outside/new.txt', 'not_allowed'],
  ['write', '~/Documents/Work/dangling.txt', 'not_allowed'],
  ['write', '~/.local/bin/x.txt', 'not_allowed'],
  ['write', '~/Documents/Work/run.command', 'not_text'],
  ['write', '~/New/Sub/f.txt', 'no_folder'],
  ['write', '~/Desktop/facts.txt', 'not_asked'],
  ['write', NOTES, 'exists'],
  ['trash', '~/Documents', 'not_allowed'],
  ['trash', NOTES, 'needs_confirm'],
  ['move', '~/Documents/Box', 'not_allowed'],
  ['move', NOTES, 'exists'],
  ['rename', NOTES, 'bad_name'],
  ['screenshot', '~/Desktop/bug.jpg', 'bad_name'],
])('refuses to %s %s with %s', async (action, target, error) => {
  // A move fails with `exists` only when something is at its goal, so those rows go to
  // Desktop/a.txt, which the fixture creates. For the other rows the goal is free. As the new name
  // in a rename, "~/Desktop/b" is a path and not a name, which gives `bad_name`.
  const { run, trash } = fixture()
  const to = error === 'exists' ? '~/Desktop/a.txt' : '~/Desktop/b'
  expect(await run(action, target, { text: 'x', input: { to } })).toMatchObject({ ok: false, error })
  // The error alone would not prove much, since a tool could trash first and complain later.
  expect(trash).not.toHaveBeenCalled()
})

const PHOTOS = 'Pictures/Photos Library.photoslibrary'

// A library of photos or music may go as a whole, but nothing may be taken out of it, also not
// through a link from Documents or when its ending is written with capitals. Shop.app shows the
// other side: a folder in a code project that merely ends like a package doesn't close the files
// in it.
it.each([
  [`~/${PHOTOS}/originals/harbour.jpg`, 'not_allowed'],
  [`~/${PHOTOS}/originals`, 'not_allowed'],
  ['~/Documents/originals/harbour.jpg', 'not_allowed'],
  ['~/Music/Music.MusicLibrary/songs.db', 'not_allowed'],
  [`~/${PHOTOS}`, undefined],
  ['~/Pictures/beach.jpg', undefined],
  ['~/code/Shop.app/main.js', undefined],
])('answers a trashing and a move of %s with %j', async (target, error) => {
  const { run, precheck, at } = fixture({
    [`${PHOTOS}/originals/harbour.jpg`]: '',
    'Music/Music.MusicLibrary/songs.db': '',
    'Pictures/beach.jpg': '',
    'code/Shop.app/main.js': '',
  })
  symlinkSync(at(`${PHOTOS}/originals`), at('Documents/originals'))
  // The user isn't asked about a trashing that is refused.
  expect((await precheck('trash', target))?.error).toBe(error)
  // The effect is "delete", so an error here is about the place and not a missing approval. The
  // trash of the fixture leaves the file on the disk, which is why the move in the next line still
  // finds it.
  expect((await run('trash', target, { effect: 'delete' })).error).toBe(error)
  expect((await run('move', target, { input: { to: '~/Desktop/moved' } })).error).toBe(error)
})

const DROPBOX = '~/Library/CloudStorage/Dropbox'
const DRIVE = '~/Library/CloudStorage/GoogleDrive-ada@a.example'
const ICLOUD = '~/Library/Mobile Documents'

// `undefined` means that the step goes through. Library is closed except for the folders of the
// clouds, and these are open only where the user keeps files: below a provider's folder, in "My
// Drive", and in the Documents folder of an app in iCloud. A provider that isn't there is not
// created, and a folder that stands for Documents or Desktop can't be trashed under its real path
// either.
it.each([
  ['read', '~/Documents/letter.txt', undefined],
  ['read', `${DROPBOX}/list.txt`, undefined],
  ['read', `${DRIVE}/My Drive/plan.txt`, undefined],
  ['read', `${ICLOUD}/com~apple~CloudDocs/plan.txt`, undefined],
  ['read', `${ICLOUD}/com~apple~TextEdit/Documents/note.txt`, undefined],
  ['read', `${ICLOUD}/com~apple~TextEdit/data.txt`, 'not_allowed'],
  ['read', '~/Library/Mail/mail.txt', 'not_allowed'],
  ['read', `${DROPBOX}/../../Mail/mail.txt`, 'not_allowed'],
  ['read', `${DROPBOX}/to-mail/mail.txt`, 'not_allowed'],
  ['read', `${DROPBOX}/.cache/x.txt`, 'not_allowed'],
  ['read', '~/Documents/Private/pin.txt', 'not_allowed'],
  ['read', '~/Library/CloudStorage/OneDrive-Harbour/Documents/Private/pin.txt', 'not_allowed'],
  ['list', '~/Library/CloudStorage', undefined],
  ['list', ICLOUD, 'not_allowed'],
  ['write', `${DROPBOX}/New/a.txt`, undefined],
  ['write', '~/Library/CloudStorage/Box/a.txt', 'no_folder'],
  ['write', '~/Documents/to-library/CloudStorage/Box/a.txt', 'no_folder'],
  ['write', `${ICLOUD}/com~apple~Pages/Documents/a.txt`, 'no_folder'],
  ['write', `${DRIVE}/a.txt`, 'no_folder'],
  ['write', '~/Library/CloudStorage/a.txt', 'no_folder'],
  ['mkdir', '~/Library/CloudStorage/Box', 'no_folder'],
  ['trash', `${DROPBOX}/list.txt`, undefined],
  ['trash', `${DRIVE}/My Drive/plan.txt`, undefined],
  ['trash', '~/Documents', 'not_allowed'],
  ['trash', DROPBOX, 'not_allowed'],
  ['trash', `${DRIVE}/My Drive`, 'not_allowed'],
  ['trash', '~/Library/CloudStorage/OneDrive-Harbour/Documents', 'not_allowed'],
  ['trash', '~/Library/CloudStorage/OneDrive-Harbour/Schreibtisch', 'not_allowed'],
])("in the clouds' folders of a Mac, answers %s %s with %j", async (action, target, error) => {
  // Blocks "~/Documents/Private", while Documents becomes a link into OneDrive below. The block
  // has to hold for both spellings of the path, the one through the link and the one through
  // CloudStorage.
  const { run, at } = fixture(
    {
      'Library/CloudStorage/OneDrive-Harbour/Documents/letter.txt': 'x',
      'Library/CloudStorage/OneDrive-Harbour/Documents/Private/pin.txt': '1234',
      'Library/CloudStorage/OneDrive-Harbour/Schreibtisch/a.txt': 'x',
      'Library/CloudStorage/Dropbox/list.txt': 'x',
      'Library/CloudStorage/Dropbox/.cache/x.txt': 'x',
      'Library/CloudStorage/GoogleDrive-ada@a.example/My Drive/plan.txt': 'x',
      'Library/Mobile Documents/com~apple~CloudDocs/plan.txt': 'x',
      'Library/Mobile Documents/com~apple~TextEdit/Documents/note.txt': 'x',
      'Library/Mobile Documents/com~apple~TextEdit/data.txt': 'x',
      'Library/Mail/mail.txt': 'x',
    },
    'darwin',
    ['~/Documents/Private'],
  )
  // The fixture has already made both folders, and a link can't be created where something exists.
  // Removing Documents also removes the fixture's own links in Documents/Work, but not what they
  // point to.
  for (const folder of ['Documents', 'Desktop']) rmSync(at(folder), { recursive: true })
  symlinkSync(at('Library/CloudStorage/OneDrive-Harbour/Documents'), at('Documents'))
  symlinkSync(at('Library/CloudStorage/OneDrive-Harbour/Schreibtisch'), at('Desktop'))
  symlinkSync(at('Library/Mail'), at('Library/CloudStorage/Dropbox/to-mail'))
  // Has to follow the link for Documents, through which it is placed: it ends up in the Documents
  // folder of OneDrive. It lets a row reach CloudStorage by a second way.
  symlinkSync(at('Library'), at('Documents/to-library'))
  const receipt = await run(action, target, { text: 'x', effect: action === 'trash' ? 'delete' : 'change' })
  expect(receipt.error).toBe(error)
  // Three rows aim at a provider named Box that isn't there. They must not leave its folder
  // behind, which a write that makes parent folders before it checks would do.
  expect(existsSync(at('Library/CloudStorage/Box'))).toBe(false)
})

// The expected text is the start of the output. A search that finds nothing mentions the closed
// folder only when that folder was part of it: the search of Desktop ends without the request. A
// file that doesn't exist is reported as missing and not as a matter of access.
it.each([
  ['find', 'letter', undefined, 'no file matches "letter" under ~. I need access to your Documents folder.'],
  ['find', 'letter', '~/Documents', 'no file matches "letter" under ~/Documents. I need access to your'],
  ['list', '~/Documents', undefined, 'I need access to your Documents folder. Please allow it'],
  ['read', '~/Documents/Work/notes.txt', undefined, 'I need access to your Documents folder.'],
  ['read', '~/Documents/missing.txt', undefined, '~/Documents/missing.txt does not exist'],
  ['find', 'letter', '~/Desktop', 'no file matches "letter" under ~/Desktop'],
])('says that macOS keeps Documents from it (%s %s under %j)', async (action, target, under, line) => {
  // The index finds nothing and no folder is blocked, so the answers depend on the disk calls that
  // are replaced below.
  const { run } = fixture({}, 'darwin', [], async () => [])
  // The real functions are needed here. Those of the plain import are the spies, and a replacement
  // that called its own spy would call itself without end.
  const fs = await vi.importActual<typeof import('node:fs/promises')>('node:fs/promises')
  const guarded =
    <Args extends unknown[], Result>(read: (...args: Args) => Promise<Result>) =>
    async (...args: Args) => {
      // Asks for the path first, so that a missing file fails with its own error and only an
      // existing one in Documents gets EPERM. Without this line, missing.txt would look like a
      // file that macOS keeps back.
      await fs.stat(String(args[0]))
      if (!/\/Documents(?:\/|$)/.test(String(args[0]))) return read(...args)
      throw Object.assign(new Error('operation not permitted'), { code: 'EPERM' })
    }
  vi.mocked(readdir).mockImplementation(guarded(fs.readdir) as typeof readdir)
  vi.mocked(open).mockImplementation(guarded(fs.open))
  const { ok, out } = await run(action, target, { input: under ? { under } : {} })
  expect([ok, out?.slice(0, line.length)]).toEqual([false, line])
})

// Opening a named pipe for reading normally blocks until another program opens it for writing.
// Nobody does so here, so a tool that simply opened it would hang until the test runs out of time.
it('does not wait for a program to write into a named pipe', async () => {
  const { run, at } = fixture({}, 'darwin')
  execFileSync('mkfifo', [at('Documents/pipe')])
  expect((await run('read', '~/Documents/pipe')).error).toBe('not_found')
})

it('searches the folders of OneDrive, which Node lists as links on Windows, but follows no link', async () => {
  const { run, at } = fixture({ 'OneDrive/Dokumente/Rent.txt': '' }, 'win32')
  // A real link back to the top of the OneDrive folder. A search that followed it would find
  // Rent.txt again on each round.
  symlinkSync(at('OneDrive'), at('OneDrive/Dokumente/loop'))
  const fs = await vi.importActual<typeof import('node:fs/promises')>('node:fs/promises')
  vi.mocked(readdir).mockImplementation((async (folder: string) => {
    const entries = await fs.readdir(folder, { withFileTypes: true })
    const asLink = { isDirectory: () => false, isFile: () => false, isSymbolicLink: () => true }
    // The functions are put on the entry itself and hide those of its class. Below OneDrive, both
    // the real folder and the link `loop` now claim to be links, so the entry alone can't tell
    // them apart. The expected output has Dokumente, but not `loop`.
    return entries.map((entry) => (folder.includes('OneDrive') ? Object.assign(entry, asLink) : entry))
  }) as unknown as typeof readdir)
  expect((await run('find', 'rent')).out).toBe('~/OneDrive/Dokumente/Rent.txt')
  expect((await run('list', '~/OneDrive')).out).toBe('Dokumente/')
})

// Each row has what is there already, the name as written and the file that gets the text. A name
// without a type means the file of exactly that name if there is one. If a folder has the name, or
// the written name has its own type, the text goes into a new file beside it.
it.each([
  ['Documents/Work/README', 'README', 'Documents/Work/README'],
  ['Documents/Work/gradle.properties', 'gradle.properties', 'Documents/Work/gradle.properties'],
  ['Documents/Work/list/a.txt', 'list', 'Documents/Work/list.txt'],
  ['Documents/Work/list', 'list.txt', 'Documents/Work/list.txt'],
])('beside %s, writes %s into %s', async (present, name, written) => {
  const { run, textOf } = fixture({ [present]: 'one\n' })
  const input = { mode: present === written ? 'append' : 'create' }
  expect(await run('write', `~/Documents/Work/${name}`, { text: 'two', input })).toMatchObject({ ok: true })
  expect(textOf(written)).toBe(present === written ? 'one\ntwo\n' : 'two\n')
})

// The order counts. The first three writes are justified by words: "shopping list" in the ask,
// "pier prices" in the ask that it completes, and a .csv because that one wants a spreadsheet. The
// last, facts.md, has no such words and is allowed only after the read of `NOTES` in the same
// Documents folder. The first step also has no action and a target in quotes, and is still taken
// as a write to a .txt file.
it('writes into a top-level folder when the ask, or the one that it completes, names the file, wants one or has worked there', async () => {
  const { run, textOf } = fixture()
  expect(await run('', '"~/Desktop/shopping list"', { text: 'milk' })).toMatchObject({
    out: 'wrote ~/Desktop/shopping list.txt',
    artifact: 'a1',
  })
  expect(await run('write', '~/Documents/pier prices.txt', { text: '3' })).toMatchObject({ ok: true })
  expect(await run('write', '~/Documents/Harbour.csv', { text: 'a,b' })).toMatchObject({ ok: true })
  await run('read', NOTES)
  await run('write', '~/Documents/B/C/facts.md', { text: 'x' })
  expect(textOf('Documents/B/C/facts.md')).toBe('x\n')
})

it('tells when photos were taken, and when other files were changed', async () => {
  // Holds two camera times, the later one first. `fileDate` turns them into "2024-08-05 09:00" and
  // "2024-08-02 10:14", sorts them and takes the first, so the answer is 2 August. The \0 after
  // each time is part of the pattern.
  const photo = Buffer.from('\xff\xd8 2024:08:05 09:00:00\0 2024:08:02 10:14:00\0', 'latin1')
  const { run, at } = fixture({ 'Documents/Trip/IMG_1.jpg': photo, 'Documents/Trip/list.txt': 'tent' })
  // Months count from 0 here, so 7 is August. The date is built in local time, as `fileDate` reads
  // it, which lets the test pass in any time zone.
  utimesSync(at('Documents/Trip/list.txt'), new Date(2024, 7, 1, 8, 5), new Date(2024, 7, 1, 8, 5))
  const dates = ['IMG_1.jpg  2024-08-02 10:14', 'list.txt  2024-08-01 08:05']
  const input = { dates: true }
  expect((await run('list', '~/Documents/Trip', { input })).out).toBe(dates.join('\n'))
  // The folder's own line ends with a slash and therefore gets no date, while the lines of its
  // files do.
  expect((await run('find', 'trip', { input })).out).toBe(
    ['~/Documents/Trip/', ...dates.map((line) => `~/Documents/Trip/${line}`)].join('\n'),
  )
})

it('downloads no photo that is only in the cloud to tell its date', async () => {
  const photo = Buffer.from('\xff\xd8 2024:08:02 10:14:00\0', 'latin1')
  const { run, at } = fixture({ 'Documents/Trip/IMG_1.jpg': photo })
  utimesSync(at('Documents/Trip/IMG_1.jpg'), new Date(2025, 0, 1, 8, 5), new Date(2025, 0, 1, 8, 5))
  const fs = await vi.importActual<typeof import('node:fs/promises')>('node:fs/promises')
  // A size above 0 with no blocks on the disk is how `fileDate` recognizes a file that is only in
  // the cloud. It then doesn't open the picture and falls back to the time of the last change. Had
  // it read the file, the answer would be 2024-08-02 10:14 and not the date of 2025 set above.
  const withoutBlocks = async (path: string) => Object.assign(await fs.stat(path), { blocks: 0 })
  vi.mocked(stat).mockImplementation(withoutBlocks as typeof stat)
  const { out } = await run('list', '~/Documents/Trip', { input: { dates: true } })
  expect(out).toBe('IMG_1.jpg  2025-01-01 08:05')
})

// Follows one file through its owners. Adding a line to the user's text needs no approval, but
// doesn't make the text the tool's own, so cutting it down to "one" does. After the approved
// replacement the whole text is the tool's, and the next one is free. The user's edit takes that
// back, and an append by the tool doesn't regain it.
it("replaces its own file freely, but the user's only when every line stays or the user approved", async () => {
  const { run, at, textOf } = fixture()
  const replace = async (text: string, effect: LoopStep['effect'] = 'change') =>
    (await run('write', NOTES, { text, effect, input: { mode: 'replace' } })).error
  expect(await replace('one\ntwo\nthree')).toBeUndefined()
  expect(await replace('one')).toBe('needs_confirm')
  expect(await replace('mine', 'delete')).toBeUndefined()
  expect(await replace('mine again')).toBeUndefined()
  writeFileSync(at(NOTES), 'edited by the user')
  await run('write', NOTES, { text: 'more', input: { mode: 'append' } })
  expect(await replace('mine')).toBe('needs_confirm')
  expect(textOf(NOTES)).toBe('edited by the user\nmore\n')
})

it.each<[string, Partial<LoopStep>]>([
  ['keeps every line', { text: 'one\ntwo\nthree' }],
  ['the user has to approve', { text: 'three', effect: 'delete' }],
])(
  'keeps a line that was saved while the user was asked about a replacement that %s',
  async (_name, step) => {
    const { run, precheck, at, textOf } = fixture()
    const replacement = { ...step, input: { mode: 'replace' } }
    const save = () => writeFileSync(at(NOTES), 'one\ntwo\nsaved')
    // The two cases lose time at different places. A replacement that keeps every line is held
    // inside `run`, so the user's save happens there. One that needs approval is asked about
    // between `precheck` and `run`, so its save comes before the run. In both, the file is no
    // longer the one that was checked.
    const whileAsked = async () => {
      if (step.effect !== 'delete') save()
      return undefined
    }
    expect(await precheck('write', NOTES, replacement)).toBeUndefined()
    if (step.effect === 'delete') save()
    expect(await run('write', NOTES, replacement, undefined, whileAsked)).toMatchObject({
      ok: false,
      error: 'file_changed',
    })
    expect(textOf(NOTES)).toBe('one\ntwo\nsaved')
    // The next try is about the file as it is now.
    const next = { ...replacement, text: 'one\ntwo\nsaved\nthree' }
    // A new check takes the file as it is now, with the line "saved" in it. The run after it
    // compares with this state and goes through.
    expect(await precheck('write', NOTES, next)).toBeUndefined()
    expect(await run('write', NOTES, next)).toMatchObject({ ok: true })
  },
)

it('keeps a byte-order mark and line ends, and loses neither of two edits that run at once', async () => {
  const { run, textOf } = fixture({ [NOTES]: '\ufeffa\r\nb\r\nb\r\nc' })
  // "b" is there twice, and the tool must not pick one of them.
  expect(await run('edit', NOTES, { input: { old: 'b', new: 'x' } })).toMatchObject({
    error: 'several_matches',
  })
  // The edits of one step build on each other: "a" becomes "z", and that "z" becomes "$&". The
  // latter would insert the match itself if it were used as a replacement pattern, so the result
  // shows that it is taken literally. The second step runs at the same time. If both read the file
  // before either wrote, one of the changes would be missing.
  await Promise.all([
    run('edit', NOTES, {
      input: {
        edits: [
          { old: 'a', new: 'z' },
          { old: 'z', new: '$&' },
        ],
      },
    }),
    run('edit', NOTES, { input: { old: 'c', new: '' } }),
  ])
  expect(textOf(NOTES)).toBe('\ufeff$&\r\nb\r\nb\r\n')
})

const APPEND = { mode: 'append' }
const REPLACE = { mode: 'replace' }

// Each row has the file's content, the step and the content afterwards. `null` means that the step
// is refused with `not_text` and the file keeps its bytes. An added line takes over the encoding
// and the line ends of the file, be it \r\n, \n or a lone \r, and a file without a final line end
// gets one before the new line.
it.each([
  ['an added line ends as the others do', 'a\r\nb', { text: 'c', input: APPEND }, 'a\r\nb\r\nc\r\n'],
  [
    'a replaced text keeps mark and line ends',
    '\ufeffä\r\n',
    { text: 'ä\nb', input: REPLACE },
    '\ufeffä\r\nb\r\n',
  ],
  [
    'a line is added in UTF-16',
    Buffer.from('\ufeffa', 'utf16le'),
    { text: '\u4e94', input: APPEND },
    Buffer.from('\ufeffa\n\u4e94\n', 'utf16le').toString('latin1'),
  ],
  [
    'an umlaut is added in Latin-1',
    Buffer.from('K\xe4se', 'latin1'),
    { text: '\xd6l', input: APPEND },
    'K\xe4se\n\xd6l\n',
  ],
  [
    'a letter that Latin-1 lacks is not added',
    Buffer.from('K\xe4se', 'latin1'),
    { text: '\u4e94', input: APPEND },
    null,
  ],
  [
    'plain letters are added to Latin-1',
    Buffer.from('a\xa0', 'latin1'),
    { text: 'b', input: APPEND },
    'a\xa0\nb\n',
  ],
  [
    'a line is added to a text of an old Mac',
    Buffer.from('Caf\x8e\rTh\x8e\r', 'latin1'),
    { text: 'b', input: APPEND },
    'Caf\x8e\rTh\x8e\rb\r',
  ],
  [
    'Russian is not added to what may be Russian too, but was read as Chinese',
    Buffer.from(iconv.encode('Молоко\r\nХлеб\r\n', 'windows-1251')),
    { text: 'Сыр', input: APPEND },
    null,
  ],
])('in a file from elsewhere, %s', async (_name, content, step, expected) => {
  const { run, at } = fixture({ [NOTES]: content })
  expect((await run('write', NOTES, step)).error).toBe(expected === null ? 'not_text' : undefined)
  // Latin-1 maps each byte to one character, so comparing such strings compares the bytes,
  // whatever encoding the file really has. For a refused step the expectation is the original
  // content.
  const encoding = typeof content === 'string' ? 'utf8' : 'latin1'
  const after = readFileSync(at(NOTES))
  expect(after.toString(encoding)).toBe(expected ?? Buffer.from(content).toString(encoding))
})

// The old text is given with \n, but the file has \r\n. It has to match all the same, and the
// added line has to end like the others. `String.raw` keeps the backslashes, since the output
// shows line ends as the two characters \n.
it('edits several lines at once in a file with the line ends of Windows', async () => {
  const { run, textOf } = fixture({ [NOTES]: 'a\r\nb\r\n' })
  const { out } = await run('edit', NOTES, { input: { old: 'a\nb', new: 'a\nx\nb' } })
  expect(out).toContain(String.raw`: "a\nb" -> "a\nx\nb"`)
  expect(textOf(NOTES)).toBe('a\r\nx\r\nb\r\n')
})

const YAML = 'web:\n  port: 1\nmail:\n  host: a\n'

// Keeping every line is more than having the same words. Indentation and the heading or parent
// above a line count as well: "milk" moved from Buy to Sell needs approval. In a plain list the
// order is free, but equal lines are counted, so two "milk" may not become one.
it.each([
  ['a line more', YAML, 'web:\n  port: 1\nmail:\n  host: a\n  port: 2', undefined],
  ['another indentation', YAML, 'web:\nport: 1\nmail:\nhost: a', 'needs_confirm'],
  ['a line under another parent', YAML, 'web:\nmail:\n  host: a\n  port: 1', 'needs_confirm'],
  ['a line under another heading', '# Buy\nmilk\n# Sell\ncar', '# Buy\n# Sell\ncar\nmilk', 'needs_confirm'],
  ['the lines of a plain list sorted', 'milk\neggs\nmilk', 'eggs\nmilk\nmilk', undefined],
  ['one of two equal lines', 'milk\neggs\nmilk', 'eggs\nmilk', 'needs_confirm'],
])("answers a replacement of the user's text by one with %s", async (_name, before, text, error) => {
  const { run } = fixture({ [NOTES]: before })
  expect((await run('write', NOTES, { text, input: REPLACE })).error).toBe(error)
})

it('edits a Latin-1 file in its encoding, and refuses a letter that it lacks', async () => {
  const { run, at } = fixture({ [NOTES]: Buffer.from('caf\u00e9 one', 'latin1') })
  expect((await run('edit', NOTES, { input: { old: 'one', new: 'zw\u00f6lf' } })).ok).toBe(true)
  expect(readFileSync(at(NOTES), 'latin1')).toBe('caf\u00e9 zw\u00f6lf')
  const refused = await run('edit', NOTES, { input: { old: 'caf\u00e9', new: '\u4e94' } })
  // The refused edit must leave the file as the first edit made it, and not write a replacement
  // character for the letter.
  expect([refused.error, readFileSync(at(NOTES), 'latin1')]).toEqual(['not_text', 'caf\u00e9 zw\u00f6lf'])
})

it('writes nothing once the ask is stopped', async () => {
  const { run, at } = fixture()
  const receipt = await run('write', '~/Documents/Work/New/x.txt', { text: 'x' }, AbortSignal.abort())
  // The target's folder New doesn't exist. Checking for it shows that the stop comes before the
  // making of folders, and not just before the write.
  expect([receipt.error, existsSync(at('Documents/Work/New'))]).toEqual(['cancelled', false])
})

it('leaves blocked and hidden files out of listings, searches and step checks', async () => {
  const { run, at, readHead } = fixture()
  // The index of the fixture offers four files. The blocked pin.txt and the hidden .ssh/config are
  // dropped although they exist, invoice.pdf because it isn't on this disk, and `NOTES` remains.
  expect((await run('find', 'pin')).out).toBe(`~/${NOTES}`)
  expect(await run('find', 'to private')).toMatchObject({ ok: false, error: 'no_match' })
  expect((await run('list', '~/Documents/Box')).out).not.toContain('Private')
  // `readHead` gives `null` for a blocked file, also when the path reaches it through a link. For
  // an open one it gives the first part of the text, here 3 of its 7 characters.
  expect(await readHead(at('Documents/Work/to-private/pin.txt'), 9)).toBeNull()
  expect(await readHead(at(NOTES), 3)).toBe('one')
})

it('finds a folder with its entries, each once', async () => {
  const { run } = fixture({
    'Documents/Letters/Landlord.txt': '',
    'Documents/Letters/Old/letter.txt': '',
    'Documents/Letters/.draft': '',
  })
  const folder = '~/Documents/Letters/'
  // Landlord.txt and Old/ are here as entries of the folder that matches, not for their own names.
  // Old/letter.txt matches by itself, the hidden .draft is left out, and nothing is repeated.
  expect((await run('find', 'letter')).out!.split('\n')).toEqual([
    folder,
    `${folder}Landlord.txt`,
    `${folder}Old/`,
    `${folder}Old/letter.txt`,
  ])
  expect((await run('list', folder)).out).toBe('Landlord.txt\nOld/')
})

it('finds a name without its accents, and says that a file is empty', async () => {
  // The first accent is a separate combining character and the second is part of its letter.
  // "resume" has to match both forms. The path that `find` gives then serves as the target of
  // `read` without any change.
  const { run } = fixture({ 'Documents/Work/Re\u0301sumé.txt': '' })
  const { out } = await run('find', 'resume')
  expect((await run('read', out!)).out).toBe(`${out} is empty`)
})

it.each([
  ['edit', { input: { old: 'one', new: 'two' } }],
  ['write', { input: { mode: 'append' }, text: 'two' }],
  ['write', { input: { mode: 'replace' }, text: 'one\ntwo' }],
])('names the files beside the one that it is about to change (%s %j)', async (action, more) => {
  const { run } = fixture({ 'Documents/letter.txt': 'one\n', 'Documents/cv.txt': 'Ada' })
  const acts: unknown[] = []
  // `holdUnordered` is told what is about to happen before the file changes. An append and a
  // replacement are reported as "edit" too, and the act comes exactly once, with the names of the
  // neighbouring files.
  await run(action, 'Documents/letter.txt', more, undefined, async (act) => {
    acts.push(act)
    return undefined
  })
  expect(acts).toMatchObject([{ does: 'edit', beside: expect.arrayContaining(['cv.txt']) }])
})

// On "darwin" the fixture's index offers the download, on "win32" it offers nothing and the file
// has to be found on the disk. The lines are sorted because their order isn't part of this test.
it.each(['darwin', 'win32'] as const)('finds a download beside a match elsewhere on %s', async (system) => {
  const { run } = fixture({ 'Documents/Invoice 2020.pdf': '', 'Downloads/invoice.pdf': '' }, system)
  expect((await run('find', 'invoice')).out!.split('\n').sort()).toEqual([
    '~/Documents/Invoice 2020.pdf',
    '~/Downloads/invoice.pdf',
  ])
})

it('lists the entries of a folder that a search inside Downloads finds', async () => {
  const { run } = fixture({ 'Downloads/Trip/plan.txt': '' })
  const { out } = await run('find', 'trip', { input: { under: '~/Downloads' } })
  expect(out).toBe('~/Downloads/Trip/\n~/Downloads/Trip/plan.txt')
})

// A single matching folder is shown with its entries, as the tests above expect. With twelve of
// them the entries would bury the matches, so only the folders are named.
it('lists no entries of the folders among many matches', async () => {
  const trips = Array.from({ length: 12 }, (_, at) => `Documents/Trip ${at}`)
  const { run } = fixture(Object.fromEntries(trips.map((trip) => [`${trip}/plan.txt`, ''])))
  expect((await run('find', 'trip')).out!.split('\n').sort()).toEqual(
    trips.map((trip) => `~/${trip}/`).sort(),
  )
})

// Old exists when the move runs, so notes.txt goes into it under its own name. The rename then
// takes a bare name and stays in the folder. The second screenshot finds shot.png taken and gets "
// (2)" before its type.
it('moves into a folder, renames, and saves screenshots without overwriting', async () => {
  const { run, textOf } = fixture()
  await run('mkdir', '~/Desktop/Old')
  await run('move', NOTES, { input: { to: '~/Desktop/Old' } })
  const renamed = await run('rename', '~/Desktop/Old/notes.txt', { input: { to: 'kept.txt' } })
  expect(renamed.data?.moved).toEqual({ from: '~/Desktop/Old/notes.txt', to: '~/Desktop/Old/kept.txt' })
  expect(textOf('Desktop/Old/kept.txt')).toBe('one\ntwo')
  await run('screenshot', 'shot.png')
  expect((await run('screenshot', 'shot.png')).out).toBe(
    'saved a picture of the screen as ~/Desktop/shot (2).png',
  )
})

// A dot doesn't always start a type. ".5" and ".Smith" belong to the name, so the photo's .JPG is
// added, while ".jpeg" and ".Jpg" are types of a photo and are kept as written. For a move, a goal
// without a file type is a folder, which is made if it is missing. Quotes around the whole path
// are dropped, but the apostrophe and the quotes inside a name stay.
it.each([
  ['rename', 'Rome 1.5', 'Documents/Trip/Rome 1.5.JPG'],
  ['rename', 'The "best"', 'Documents/Trip/The "best".JPG'],
  ['rename', 'Rome.jpeg', 'Documents/Trip/Rome.jpeg'],
  ['rename', 'Rome.Jpg', 'Documents/Trip/Rome.Jpg'],
  ['rename', 'Dr.Smith', 'Documents/Trip/Dr.Smith.JPG'],
  ['move', '~/Documents/Dr.Smith', 'Documents/Dr.Smith/IMG.JPG'],
  ['move', '~/Documents/Old', 'Documents/Old/IMG.JPG'],
  ['move', '~/Documents/Photos 12.2026', 'Documents/Photos 12.2026/IMG.JPG'],
  ['move', '~/Documents/The "best"', 'Documents/The "best"/IMG.JPG'],
  ['move', `'~/Documents/Ann's'`, `Documents/Ann's/IMG.JPG`],
])('keeps the type of a photo on a %s to %s', async (action, to, path) => {
  const { run, textOf } = fixture({ 'Documents/Trip/IMG.JPG': 'photo' })
  await run(action, '~/Documents/Trip/IMG.JPG', { input: { to } })
  expect(textOf(path)).toBe('photo')
})

// Keeping only the last part would give backup.gz and hide that there is a tar archive inside.
it('keeps both extensions of an archive on a rename', async () => {
  const { run, textOf } = fixture({ 'Documents/Trip/all.tar.gz': 'zip' })
  await run('rename', '~/Documents/Trip/all.tar.gz', { input: { to: 'backup' } })
  expect(textOf('Documents/Trip/backup.tar.gz')).toBe('zip')
})

it('lists what a trashing removes, without looking into a blocked folder', async () => {
  const { removes } = fixture({ 'Documents/Box/.hidden': '' })
  // The user has to see what goes, so the hidden file is listed. The blocked folder is named as
  // well, but pin.txt in it is not, only that its content goes too. A folder that can't be trashed
  // gives `null` below instead of a list.
  expect(await removes('~/Documents/Box')).toEqual([
    '~/Documents/Box (the folder)',
    '~/Documents/Box/.hidden',
    '~/Documents/Box/Private/',
    '~/Documents/Box/Private/… (blocked for Jarn, goes too)',
  ])
  expect(await removes('~/Documents')).toBeNull()
})

it('trashes several files after one question, or none when one of them may not go', async () => {
  const { run, removes, trash, at } = fixture({ 'Documents/a.txt': '', 'Documents/b.txt': '' })
  const [target, other] = ['~/Documents/a.txt', '~/Documents/b.txt']
  expect(await removes(target, { also: [other] })).toEqual([target, other])
  // Takes just the first two lines: the targets themselves come first, and the content of Work
  // follows them.
  const [first, second] = (await removes('~/Documents/Work', { also: [other] })) ?? []
  expect([first, second]).toEqual(['~/Documents/Work (the folder)', other])
  const trashBoth = (also: string[]) => run('trash', target, { effect: 'delete', input: { also } })
  // One forbidden path refuses the whole step. That the trash wasn't called shows that the paths
  // are checked before the first of them is moved.
  expect(await trashBoth([other, '~/Documents'])).toMatchObject({ error: 'not_allowed' })
  expect(trash).not.toHaveBeenCalled()
  expect((await trashBoth([other])).out).toBe(`moved ${target}, ${other} to the Trash`)
  expect(trash.mock.calls).toEqual([[at('Documents/a.txt')], [at('Documents/b.txt')]])
})

it('trashes a folder also when a file in it is listed too', async () => {
  const { run, removes, trash } = fixture()
  const [folder, also] = ['~/Documents/Work', [`~/${NOTES}`]]
  const lines = (await removes(folder, { also })) ?? []
  expect(lines.filter((line) => line === also[0])).toHaveLength(1)
  // This time the trash really removes. When notes.txt has its turn, it is already gone with its
  // folder, and this must not turn into an error. The receipt names the folder alone.
  trash.mockImplementation(async (path) => rmSync(path, { recursive: true }))
  expect(await run('trash', folder, { effect: 'delete', input: { also } })).toMatchObject({
    ok: true,
    out: `moved ${folder} to the Trash`,
  })
})

it('applies the rules of Windows to a Windows home', async () => {
  const home = homeOf('C:\\Users\\Ada')
  // Another drive, AppData in lower case, a device name with an extension and a stream behind a
  // colon. Each has to be refused for one of the three reasons in the pattern.
  for (const path of ['D:\\x.txt', '~\\appdata\\x', 'Documents\\nul.txt', 'Documents\\a.txt:stream'])
    expect(() => resolveUserPath(path, home, 'read')).toThrow(/home folder|AppData|Windows allows/)
  const moved = 'C:\\Users\\Ada\\OneDrive - Acme\\Documents'
  // On this disk only the moved Documents folder exists. `writablePath` adds .txt to the bare name
  // "a", and the path then follows the folder to OneDrive - Acme.
  const disk = {
    entriesOf: vi.fn().mockResolvedValue([{ name: 'OneDrive - Acme' }]),
    statOf: vi.fn().mockImplementation(async (path) => (path === moved ? { isDirectory: () => true } : null)),
  }
  const path = writablePath(resolveUserPath('~/Documents/a', home, 'write'), home)
  expect(await followKnownFolderMove(path, home, false, disk)).toBe(`${moved}\\a.txt`)
  expect(parseWindowsUrlShortcut('[InternetShortcut]\r\nurl = https://a.example/')).toBe('https://a.example/')
  // The first URL line decides. Its scheme isn't one for the web, whatever its capitals, and the
  // valid line after it isn't used instead.
  expect(parseWindowsUrlShortcut('URL=JavaScript:x\nURL=https://a.example/')).toBeNull()
})

// The old and the new Documents folder exist side by side. What exists in the old one stays there:
// old.txt, and a new file in Old, a folder that only the old one has. Work is in both, so a new
// file in it goes to OneDrive, as does a new file directly in Documents. Desktop hasn't moved.
it.each([
  ['~/Documents/new.txt', 'OneDrive\\Dokumente\\new.txt'],
  ['~/documents/Work/new.txt', 'OneDrive\\Dokumente\\Work\\new.txt'],
  ['~/Documents', 'OneDrive\\Dokumente'],
  ['~/Documents/Work', 'OneDrive\\Dokumente\\Work'],
  ['~/Documents/Work/old.txt', 'Documents\\Work\\old.txt'],
  ['~/Documents/Old/new.txt', 'Documents\\Old\\new.txt'],
  ['~/Desktop/a.txt', 'Desktop\\a.txt'],
])('finds %s in %s on a German PC with an old Documents folder', async (written, found) => {
  const at = (path: string) => `C:\\Users\\Ada\\${path}`
  // Electron names no Desktop that is missing, and a folder on another disk is none of home.
  const home = homeOf('C:\\Users\\Ada', { documents: at('OneDrive\\Dokumente'), music: 'D:\\Music' })
  const files = [at('Documents\\Work\\old.txt')]
  const folders = ['Documents', 'Documents\\Work', 'Documents\\Old', 'OneDrive\\Dokumente'].map(at)
  folders.push(at('OneDrive\\Dokumente\\Work'))
  const disk = {
    entriesOf: vi.fn().mockResolvedValue([{ name: 'OneDrive' }]),
    statOf: vi.fn(async (path: string) =>
      files.includes(path) || folders.includes(path) ? { isDirectory: () => folders.includes(path) } : null,
    ) as never,
  }
  const path = resolveUserPath(written, home, 'read')
  expect(await followKnownFolderMove(path, home, false, disk)).toBe(at(found))
  // The German folder in OneDrive counts as the top-level Documents folder, so a new file directly
  // in it needs an ask that wants it, and "Thanks" doesn't.
  expect(unaskedRootFile(at('OneDrive\\Dokumente\\x.txt'), home, 'Thanks', undefined)).toContain(
    'did not ask',
  )
})

it('asks the index for the folders of the clouds too', async () => {
  const asked: string[] = []
  const list = 'Library/CloudStorage/Dropbox/Groceries.txt'
  const { run, at } = fixture(
    { [list]: '', 'Documents/groceries 2020.txt': '' },
    'darwin',
    [],
    async (args) => {
      // The second argument is the folder to search. Only the question about CloudStorage gets an
      // answer, with one real file and one path that doesn't exist, which must not show up in the
      // result. The file in Documents is found without the index.
      asked.push(args[1]!)
      return args[1] === at('Library/CloudStorage') ? [at(list), at('Library/CloudStorage/Groceries')] : []
    },
  )
  expect((await run('find', 'groceries')).out).toBe(`~/Documents/groceries 2020.txt\n~/${list}`)
  expect(asked).toEqual(
    [at(''), at('Library/Mobile Documents'), at('Library/CloudStorage')].map((path) =>
      path.replace(/\/$/, ''),
    ),
  )
})

// Library is closed to the tool, but `isOwnText` opens the tasks folder for reading. The link
// there leads to .ssh/config and is refused, so the permission covers the real file and not what a
// path in that folder points to. It doesn't extend to trashing.
it('reads a draft that a background task has left, but no link there, and never changes one', async () => {
  const { run, at } = fixture({ 'Library/tasks/7/draft.md': '# Rome' })
  symlinkSync(at('.ssh/config'), at('Library/tasks/7/link.md'))
  expect(await run('read', at('Library/tasks/7/draft.md'))).toMatchObject({ ok: true, out: '# Rome' })
  expect(await run('read', at('Library/tasks/7/link.md'))).toMatchObject({ ok: false })
  expect(await run('trash', at('Library/tasks/7/draft.md'))).toMatchObject({ ok: false })
})

it('reads a document by the name in the title of its window, and says why one has no text', async () => {
  const samples = join(import.meta.dirname, '../../../documents/samples')
  // Names and contents don't always agree: bank.xls is plain text with tabs, and budget.xlsx has
  // only the first bytes of a zip file. The first is read as text, the second gets a hint at
  // another way, and the locked and the damaged document each get their own reason.
  const { run } = fixture({
    'Documents/Letters/Council letter.pdf': readFileSync(join(samples, 'filled-form.pdf')),
    'Documents/broken.pdf': '%PDF-1.4',
    'Documents/bank.xls': 'Date\tAmount\n1 May\t-12.50',
    'Documents/budget.xlsx': 'PK\x03\x04\x14\0\x06\0',
    'Documents/will.docx': readFileSync(join(samples, 'locked-letter.docx')),
  })
  expect((await run('read', 'council letter')).out).toContain('Name | Ada Lind')
  expect((await run('read', '~/Documents/broken.pdf')).out).toContain('the PDF is damaged')
  expect((await run('read', '~/Documents/bank.xls')).out).toContain('1 May\t-12.50')
  expect((await run('read', '~/Documents/budget.xlsx')).out).toContain('via session using Python')
  expect((await run('read', '~/Documents/will.docx')).out).toBe('~/Documents/will.docx: it needs a password')
})

// The file is a PNG named .jpg with 3000 x 1500 pixels. The longer side is brought down to 1568,
// and 1500 * 1568 / 3000 gives 784. The fixture's `showPicture` puts the size into the picture's
// name, where the test can read it.
it('shows a picture, whatever its name says', async () => {
  const { run, at } = fixture()
  await sharp({ create: { width: 3000, height: 1500, channels: 4, background: 'teal' } })
    .png()
    .toFile(at('Desktop/Screenshot 12.jpg'))
  expect((await run('read', '~/Desktop/Screenshot 12.jpg')).out).toMatch(/ is the picture f-1568x784$/)
})

// The scan has six pages. The first read shows pages 1 to 5 and gives 6 as `next`, and passing
// that number as `from` shows the one that is left.
it('shows five pages of a scan at a time, and says where to go on', async () => {
  const scan = readFileSync(join(import.meta.dirname, '../../../documents/samples/scanned-lease.pdf'))
  const { run } = fixture({ 'Documents/lease.pdf': scan })
  const start = await run('read', '~/Documents/lease.pdf')
  expect(start.out?.match(/^is the picture f-1108x1568$/gm)).toHaveLength(5)
  expect(start.data?.part).toEqual({ unit: 'page', first: 1, next: 6 })
  const rest = await run('read', '~/Documents/lease.pdf', { input: { from: 6 } })
  expect(rest.out).toBe('[page 6 of 6]\nis the picture f-1108x1568')
})

// A bare name that fits two files isn't resolved by picking one. The output has both full paths,
// so that the next step can name the right one.
it('names the files that share the name to read', async () => {
  const { run } = fixture({ 'Documents/a/plan.txt': 'one', 'Documents/b/plan.txt': 'two' })
  expect((await run('read', 'plan.txt')).out).toContain('~/Documents/a/plan.txt\n~/Documents/b/plan.txt')
  expect((await run('read', 'missing.txt')).error).toBe('not_found')
})
