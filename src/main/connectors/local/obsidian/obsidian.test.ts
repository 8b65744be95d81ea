/*
 * Runs the Obsidian ops on real files in a temporary home folder. `setUp` fills a vault, puts
 * `withObsidian` around a mocked helper and returns `run`, so a test can read the reply, the files
 * on disk and the calls that went on to the helper. One `isBlocked` function answers for both the
 * folder reader and the check that throws, so a blocked path is the same for both.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { createLocalSourceOps } from '../../../../helper/macos/local-sources/local-sources.ts'
import { createFolderReader } from '../../../safety/blocked-folders/folder-reader.ts'
import type { LocalHelper } from '../helper.ts'
import { LOCAL_SOURCE_TOOLS } from '../tools/tools.ts'
import { createObsidianOps, withObsidian } from './obsidian-ops.ts'

/** A home folder with a vault. `isBlocked` says which paths the user has blocked. */
function setUp(isBlocked: (path: string) => boolean = () => false) {
  const home = tempFolder()
  const vault = join(home, 'Ideas')
  const write = (path: string, text: string) => {
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, text)
  }
  // Each text holds "beans" in some case, but only Garden.md (in its name) and the daily note (in
  // its text) also have "garden". The two-word search below depends on that.
  const notes = {
    'Garden.md': '---\ntags: home\n---\nPlant the beans behind the shed',
    'Daily/2026-09-24.md': 'Met Mara.\nThe BEANS are up in the garden.',
    'Private/Diary.md': 'Beans again',
    '.trash/Old.md': 'beans',
    'Board.canvas': 'beans',
  }
  for (const [path, text] of Object.entries(notes)) write(join(vault, path), text)
  const deps = {
    home,
    reader: createFolderReader({
      system: 'darwin',
      blocked: { isBlockedPath: isBlocked },
      guarded: { folderOf: () => '', isGranted: async () => true },
      runGit: vi.fn(),
    }),
    blocked: {
      assertNotBlocked(path: string) {
        if (isBlocked(path)) throw new Error('That folder is blocked for Jarn.')
      },
    },
  }
  // It says ok to whatever reaches it, so its calls show where an op went, not its reply.
  const helper = vi.fn<LocalHelper>(async () => ({ ok: true }))
  const run = withObsidian(helper, deps)
  return {
    home,
    vault,
    write,
    helper,
    // `input` is spread last, so a test can name another vault than the default one.
    run: (op: string, input: object = {}) => run(op, { vault_root: vault, ...input }),
  }
}

it('has an op for every tool that it lists', () => {
  // Only the keys are read and no op runs, so empty dependencies do. That holds as long as neither
  // factory uses them while it builds its ops.
  const ops = [createObsidianOps({} as never), createLocalSourceOps({} as never)].flatMap(Object.keys)
  const tools = [...LOCAL_SOURCE_TOOLS.values()].flat().map(({ name }) => name)
  // Jarn's own player answers this one.
  expect(tools.filter((name) => !ops.includes(name))).toEqual(['spotify_play'])
})

it('lists the open vault first, then the one that was used last, and none that is gone', async () => {
  const { home, run, write } = setUp()
  // Nothing has written obsidian.json yet, and that gives an empty list, not a failure.
  expect(await run('obsidian_vaults')).toEqual({ ok: true, vaults: [] })
  // "gone" is open and has the highest `ts`, 9, so it would lead the list if missing folders were
  // kept. "open" has only 2 but comes before "newer" with 5, because being open outranks the time.
  const vaults = Object.fromEntries(
    [
      { path: join(home, 'old'), ts: 1 },
      { path: join(home, 'gone'), ts: 9, open: true },
      { path: join(home, 'newer'), ts: 5 },
      { path: join(home, 'open'), ts: 2, open: true },
    ].map((vault, at) => [`v${at}`, vault]),
  )
  for (const name of ['old', 'newer', 'open']) mkdirSync(join(home, name))
  write(join(home, 'Library/Application Support/obsidian/obsidian.json'), JSON.stringify({ vaults }))
  const reply = await run('obsidian_vaults')
  expect(reply).toMatchObject({
    vaults: ['open', 'newer', 'old'].map((name) => ({ path: join(home, name) })),
  })
})

it('finds notes by their names first and then by their texts, but none in a blocked folder', async () => {
  const { run } = setUp((path) => path.includes('/Private'))
  // The words may be spread over name and text: Garden.md has one in each. The whole reply is
  // compared, so an extra note would fail here.
  expect(await run('obsidian_search', { query: 'Garden beans' })).toEqual({
    ok: true,
    truncated: false,
    notes: [
      { path: 'Daily/2026-09-24.md', title: '2026-09-24', line: 'The BEANS are up in the garden.' },
      { path: 'Garden.md', title: 'Garden', line: 'Plant the beans behind the shed' },
    ],
  })
  // Now the name alone matches, which moves Garden.md ahead of the daily note.
  expect(await run('obsidian_search', { query: 'garden' })).toMatchObject({
    notes: [{ path: 'Garden.md', title: 'Garden' }, { path: 'Daily/2026-09-24.md' }],
  })
  expect(await run('obsidian_search', { query: 'diary' })).toMatchObject({ notes: [] })
  // A blocked note gets the same error as one that does not exist.
  expect(await run('obsidian_read', { path: 'Private/Diary.md' })).toMatchObject({ error: 'not_found' })
  expect(await run('obsidian_create', { path: 'Private/New.md', text: 'x' })).toMatchObject({ ok: false })
  expect(await run('obsidian_append', { path: 'Private/Diary.md', text: 'x' })).toMatchObject({ ok: false })
})

it('writes notes, but never over one that is there', async () => {
  const { run, vault } = setUp()
  // Neither the folder Trips nor the ending ".md" is there; the read below finds both.
  expect(await run('obsidian_create', { path: 'Trips/Ferry', text: 'At 9:40' })).toMatchObject({ ok: true })
  expect(await run('obsidian_create', { path: 'Garden.md', text: '' })).toEqual({
    ok: false,
    error: 'failed',
    detail: 'exists',
  })
  await run('obsidian_append', { path: 'Trips/Ferry.md', text: 'Pier 2' })
  // The first text had no line break at its end, so the append puts one between the two texts and
  // one after.
  expect(readFileSync(join(vault, 'Trips/Ferry.md'), 'utf8')).toBe('At 9:40\nPier 2\n')
  // Appending does not create a missing note.
  expect(await run('obsidian_append', { path: 'Trips/Train.md', text: 'x' })).toMatchObject({
    error: 'not_found',
  })
})

it('leaves every other op to the helper, and asks for a vault that is gone', async () => {
  const { run, helper, home } = setUp()
  await run('notes_search', { query: 'beans' })
  expect(helper).toHaveBeenCalledOnce()
  expect(await run('obsidian_search', { query: 'beans', vault_root: join(home, 'gone') })).toEqual({
    ok: false,
    error: 'access_off',
    detail: 'obsidian',
  })
})
