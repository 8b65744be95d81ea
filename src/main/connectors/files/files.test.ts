/*
 * Tests the file search from the query text to the opening of a result. Most cases run
 * `createFindFiles` with a faked helper, so they fix what is asked, filtered, ranked and returned.
 * Others run the practice `mdfind` over real files in a temporary folder, where names and dates
 * decide the order. The remaining ones check how arguments from the model and from a page are
 * read, and which results are opened or only shown.
 */
import { mkdirSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { mdfind } from '../../../../practice/mac/helper/mdfind.ts'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import type { FileFindRequest } from '../../../shared/connectors/file-find.ts'
import { filesSourceSession, filesToolRequest } from './files-source.ts'
import { createFindFiles, type FindFilesDeps } from './find-files.ts'
import { openResultArtifact } from './open-result.ts'
import { pageFindRequest } from './page-request.ts'
import { buildFileQuery } from './search/query.ts'
import { createSpotlightTools } from './spotlight-tools.ts'

const HOME = '/Users/ada'
const row = (path: string, more = {}) => ({ path: `${HOME}/${path}`, ...more })

/**
 * By default the helper answers with no hits and `mdfind` fails. The returned `helper` is the
 * default spy, so it records nothing when `given` brings its own.
 */
function setUp(given: Partial<FindFilesDeps> = {}, blocked: string[] = []) {
  const helper = vi.fn<FindFilesDeps['helper']>(async () => ({ ok: true, hits: [] }))
  // The added slashes make whole folder names count: "/Users/ada/Secret" blocks itself and what
  // lies in it, but not "/Users/ada/Secrets".
  const isBlockedPath = (path: string) => blocked.some((folder) => `${path}/`.startsWith(`${folder}/`))
  const deps = { helper, mdfind: async () => undefined, ...given }
  const find = createFindFiles({ home: HOME, blocked: { list: () => blocked, isBlockedPath }, ...deps })
  return { find, helper }
}

it('writes a query that no search word can break out of', () => {
  // The first term tries to close the quoted string and add a condition. Only its words survive,
  // inside one pattern, and "***" has nothing left to search for, so it adds no condition.
  const query = buildFileQuery({ nameTerms: ['a" || kMDItemFSName == "*', '***'], kinds: ['pdf'] })
  expect(query).toBe(
    'kMDItemFSName == "*a kMDItemFSName*"cd && (kMDItemContentTypeTree == "com.adobe.pdf") && kMDItemContentType != "public.folder"',
  )
})

it('searches names, texts and dates, and the last week when nothing was asked for', () => {
  const window = { fromMs: 0, toMs: 1000, field: 'added' } as const
  // Asking for the kind "folder" also removes the final condition that shuts folders out. The
  // window includes its start and excludes its end.
  expect(buildFileQuery({ textTerms: ['tax'], kinds: ['folder', 'text'], window })).toBe(
    '(kMDItemFSName == "*tax*"cd || kMDItemTextContent == "tax*"cdw) && (kMDItemContentTypeTree == "public.folder" || kMDItemContentTypeTree == "public.text") && (kMDItemDateAdded >= $time.iso(1970-01-01T00:00:00.000Z) && kMDItemDateAdded < $time.iso(1970-01-01T00:00:01.000Z))',
  )
  // Seven days after 1970 began, the default week starts exactly at zero, which makes the expected
  // date easy to read. `sortBy` moves that week to another date field, and scopes given by the
  // caller switch it off.
  const week = { nowMs: 7 * 86_400_000 }
  expect(buildFileQuery(week)).toContain('kMDItemLastUsedDate >= $time.iso(1970-01-01T00:00:00.000Z)')
  expect(buildFileQuery({ ...week, sortBy: 'added' })).toContain('kMDItemDateAdded >= $time')
  expect(buildFileQuery({ ...week, sortBy: 'added', scopes: ['/Downloads'] })).not.toContain('$time')
})

it('ranks named files first, then documents before code, then the newest', async () => {
  // Of the eight rows four count: the ones in Library, with a leading dot and outside the home
  // folder drop out, and "TAX 2026.pdf" is the same file as "Tax 2026.pdf" in other case. The
  // limit of 3.7 is rounded down, so three of the four are returned.
  const hits = [
    row('src/app/tax.ts', { modified: '2026-05-01' }),
    row('old.pdf', { modified: '2024-01-01' }),
    row('Tax 2025.pdf', { modified: '2025-01-01' }),
    row('Tax 2026.pdf', { modified: '2026-01-01' }),
    row('TAX 2026.pdf'),
    row('Library/tax.pdf'),
    row('.tax'),
    { path: '/etc/tax' },
  ]
  const { find } = setUp({ helper: async () => ({ ok: true, hits }) })
  const { hits: found, total } = await find({ textTerms: ['tax'], limit: 3.7 })
  expect([found.map(({ name }) => name), total]).toEqual([['Tax 2026.pdf', 'Tax 2025.pdf', 'tax.ts'], 4])
})

it('stops the search of the texts once enough names match', async () => {
  let textSearch: AbortSignal | undefined
  const hits = ['tax 1.pdf', 'tax 2.pdf', 'tax 3.pdf'].map((name) => row(name))
  const { find } = setUp({
    helper: (input, _timeout, signal) => {
      // The query for names has no text condition and is answered at once. The other one never
      // settles, so this test ends only if the search doesn't wait for it.
      if (!String(input.query).includes('TextContent')) return Promise.resolve({ ok: true, hits })
      textSearch = signal
      return new Promise(() => {})
    },
  })
  expect(await find({ textTerms: ['tax'] })).toMatchObject({
    total: 3,
    contentSkipped: true,
    via: 'spotlight',
  })
  expect(textSearch?.aborted).toBe(true)
})

it('neither searches nor returns blocked folders', async () => {
  const secret = `${HOME}/Secret`
  const { find, helper } = setUp({}, [secret])
  // The helper returns a blocked file although it was told to leave the folder out, so the result
  // has to be filtered here as well.
  helper.mockResolvedValue({ ok: true, hits: [row('Secret/a.pdf'), row('b.pdf')] })
  expect((await find({ nameTerms: ['x'] })).hits.map(({ name }) => name)).toEqual(['b.pdf'])
  expect(helper.mock.calls[0]![0]).toMatchObject({ blocked: [secret] })
  // This forgets the earlier calls but keeps the faked reply. The last check can then show that a
  // search with only blocked scopes never reaches the helper.
  helper.mockClear()
  expect(await find({ scopes: [`${secret}/Inner`] })).toMatchObject({ ok: false, error: 'blocked' })
  expect(helper).not.toHaveBeenCalled()
})

it("uses the system's own search when the helper fails, and reports when both do", async () => {
  const helper = () => Promise.reject(new Error('no helper'))
  const { find } = setUp({ helper, mdfind: async () => [{ path: `${HOME}/a.pdf` }] })
  // The row holds nothing but a path: the name is taken from its end, and the unknown size becomes
  // null.
  expect(await find({})).toMatchObject({ ok: true, via: 'mdfind', hits: [{ name: 'a.pdf', size: null }] })
  // Without an `mdfind` of its own this setup uses the default one, which gives undefined, so both
  // ways fail.
  const session = filesSourceSession(setUp({ helper }).find)
  expect(await session.callTool('files_find', {})).toEqual({
    content: [{ type: 'text', text: 'Spotlight is not available on this Mac right now.' }],
    isError: true,
  })
})

// Each row gives a title, the request and the expected names in order. In the second, the oldest
// file comes first because its name matches, while the newer letter only has the word in its text.
it.each<[string, FileFindRequest, string[]]>([
  [
    'the latest screenshot, whatever macOS or a phone calls it',
    { textTerms: ['screenshot'], kinds: ['image'] },
    [
      'Bildschirmfoto 2026-10-08 um 09.00.00.png',
      'Screenshot 2024-03-01 at 10.00.00.png',
      'Screenshot_2020.png',
    ],
  ],
  [
    'a text about screenshots before newer ones that mention them',
    { textTerms: ['screenshots'], kinds: ['doc'] },
    ['About screenshots.txt', 'letter new.txt'],
  ],
  ['what was changed last', { nameTerms: ['letter'] }, ['letter new.txt', 'letter old.txt']],
])('finds %s, through the tool of a Mac', async (_what, request, names) => {
  const home = tempFolder()
  mkdirSync(join(home, 'Desktop'))
  const files: [name: string, changed: string][] = [
    ['Screenshot_2020.png', '2020-05-01'],
    ['Screenshot 2024-03-01 at 10.00.00.png', '2024-03-01'],
    ['Bildschirmfoto 2026-10-08 um 09.00.00.png', '2026-10-08'],
    ['About screenshots.txt', '2020-01-01'],
    ['letter old.txt', '2021-01-01'],
    ['letter new.txt', '2022-01-01'],
  ]
  for (const [name, changed] of files) {
    writeFileSync(join(home, 'Desktop', name), name === 'letter new.txt' ? 'With two screenshots' : '')
    // The dates are set after writing, since writing a file makes it new. Without this the order
    // by date would depend on the run.
    utimesSync(join(home, 'Desktop', name), new Date(changed), new Date(changed))
  }
  const run = (_tool: string, args: readonly string[]) => mdfind(home, [...args])
  // The helper rejects every command, so the hits can only come from `mdfind`, as `via` confirms
  // below.
  const tools = createSpotlightTools({ name: 'darwin', run }, () =>
    Promise.reject(new Error('unknown command')),
  )
  const blocked = { list: () => [], isBlockedPath: () => false }
  const { hits, via } = await createFindFiles({ home, blocked, ...tools })(request)
  expect([via, hits.map(({ name }) => name)]).toEqual(['mdfind', names])
})

it('takes a search that was cut off for none, and a folder that is missing for an empty one', async () => {
  const search = (cloud: () => Promise<{ code: number; stdout: string; stderr: string }>) => {
    // The fake answers by scope, which works because each folder is searched by a run of its own.
    // If "/home" and "/cloud" shared one, the first check would find no file.
    const run = async (_tool: string, args: readonly string[]) =>
      args.includes('/cloud') ? cloud() : { code: 0, stdout: '/home/a.pdf\n', stderr: '' }
    const tools = createSpotlightTools({ name: 'darwin', run }, () =>
      Promise.reject(new Error('unknown command')),
    )
    return tools.mdfind('kMDItemFSName == "*"', ['/home', '/cloud'], 'added', 1000).catch(() => 'cut off')
  }
  expect(await search(async () => ({ code: 1, stdout: '', stderr: '' }))).toMatchObject([
    { path: '/home/a.pdf' },
  ])
  // One run that is cut off fails the whole search, and the file already found in "/home" is not
  // returned as if it were the full answer.
  expect(await search(() => Promise.reject(new Error('ran out of time')))).toBe('cut off')
})

it("reads the tool's arguments, and keeps pages from choosing folders", () => {
  // The expected end is built from local date parts, so the check holds in every time zone. With
  // no `since`, the window starts at 0.
  expect(filesToolRequest({ text: 'home  insurance', kinds: ['pdf', 'x'], until: '2026-01-02' })).toEqual({
    textTerms: ['home', 'insurance'],
    kinds: ['pdf'],
    limit: 10,
    window: { fromMs: 0, toMs: new Date(2026, 0, 2).getTime(), field: 'any' },
  })
  // Of the nine terms the first six strings stay. The unknown kind, the window without a start and
  // the scopes are all left out.
  const sent = { nameTerms: [...'abcdefgh', 1], kinds: ['x'], window: { toMs: 1 }, scopes: ['/'], limit: 5 }
  expect(pageFindRequest(sent)).toEqual({ nameTerms: [...'abcdef'], limit: 5 } satisfies FileFindRequest)
})

it('opens documents, and only shows what could run', async () => {
  const folder = tempFolder()
  for (const name of ['a.pdf', 'run.sh', 'program', 'Secret']) writeFileSync(join(folder, name), '')
  mkdirSync(join(folder, 'Tool.app'))
  // The link has the ending of a document but leads to the blocked file, so it is refused only if
  // the real path is checked, not just the given one.
  symlinkSync(join(folder, 'Secret'), join(folder, 'link.txt'))
  const did: string[] = []
  const host = {
    isBlocked: (path: string) => path.endsWith('Secret'),
    openPath: async (path: string) => void did.push(`open ${path.split('/').at(-1)}`),
    showInFolder: async (path: string) => void did.push(`show ${path.split('/').at(-1)}`),
  }
  const open = (name: string) => openResultArtifact(join(folder, name), host)
  // No file has this name. The line and column are taken off before "a.pdf" is opened.
  expect(await open('a.pdf:12:5')).toEqual({ ok: true })
  expect(await open('run.sh')).toEqual({ ok: true, revealed: true })
  expect(await open('program')).toEqual({ ok: true, revealed: true })
  expect(await open('Tool.app')).toEqual({ ok: true, revealed: true })
  expect(did).toEqual(['open a.pdf', 'show run.sh', 'show program', 'show Tool.app'])
  expect(await open('link.txt')).toMatchObject({ error: 'That file is in a folder you blocked in Settings.' })
  expect(await open('gone.pdf')).toMatchObject({ error: expect.stringContaining('missing') })
  expect(await openResultArtifact('a.pdf', host)).toMatchObject({
    error: expect.stringContaining('absolute'),
  })
})
