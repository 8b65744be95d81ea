import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AtlasDocument, AtlasEntry, AtlasKnowledgePack } from '../../../shared/atlas/document.ts'
import { createAtlasStore, SYNC_DELAY_MS } from './store.ts'
import { ATLAS_SUSPECT_MAX_AGE_MS } from './suspects.ts'
import {
  ATLAS_CAPABILITIES_TTL_MS,
  ATLAS_MIN_SYNC_INTERVAL_MS,
  ATLAS_RETRY_AFTER_FAILURE_MS,
} from './sync.ts'
import { createToolPacks } from './tool-packs.ts'

const NOTES = 'com.example.notes'
const entry = (url: string, version = '*'): AtlasEntry => ({
  app: { bundleId: NOTES, version, surface: 'native' },
  kind: 'deeplink',
  goal: ['new note'],
  invoke: { url },
  params: [],
  sideEffect: 'none',
  landedCheck: null,
  verified: true,
  source: { type: 'manual' },
})
const packOf = (app: AtlasKnowledgePack['app'], name: string): AtlasKnowledgePack => ({
  app,
  topics: [],
  source: 'docs',
  commands: [{ name, summary: 'Does it.', sourceUrl: 'https://example.com/docs' }],
})
const document = (given: Partial<AtlasDocument>): AtlasDocument => ({
  schemaVersion: 1,
  entries: [],
  packs: [],
  rejected: [],
  ...given,
})

let folder = ''
let installed = ''
const seed = document({ entries: [entry('notes://seed')] })
const answer = vi.fn<(url: URL, headers: Headers) => Response>()

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'atlas-'))
  installed = '1.0'
  vi.useFakeTimers({ now: Date.parse('2026-12-01') })
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
})
afterEach(() => {
  rmSync(folder, { recursive: true })
  answer.mockReset()
})

const createStore = (anonKey = 'public') =>
  createAtlasStore({
    access: {
      supabaseUrl: 'http://127.0.0.1:1',
      supabaseAnonKey: anonKey,
      getAccessToken: async () => null,
      fetchImpl: async (url, init) => answer(new URL(String(url)), new Headers(init?.headers)),
    },
    cachePath: join(folder, 'atlas.json'),
    suspectsPath: join(folder, 'suspects.json'),
    versions: { appVersion: async () => installed, cachedAppVersion: () => installed },
    toolPacks: createToolPacks({
      os: { name: 'darwin' },
      folders: [join(folder, 'missing'), folder],
      maxPacks: 1,
    }),
    seed,
  })
const reply = (given: object, etag = 'one') =>
  new Response(JSON.stringify({ capabilities: { docsSearch: true }, ...given }), { headers: { etag } })
const linksOf = (store: ReturnType<typeof createStore>, version?: string) => {
  const { exact, otherVersions } = store.lookup(NOTES, version)
  return [exact, otherVersions].map((entries) => entries.map(({ invoke }) => invoke.url))
}

test('lays the reply over the built-in entries, and answers from the cache after a restart', async () => {
  const store = createStore()
  answer.mockReturnValueOnce(
    reply({
      entries: [
        { ...entry('notes://seed'), goal: ['newer'] },
        entry('notes://dead'),
        entry('notes://old', '0.9'),
        7,
      ],
      rejected: [{ bundleId: NOTES, url: 'notes://dead', note: 'Nothing.', checkedAt: '2026-11-01' }],
    }),
  )
  expect(await store.sync()).toBe('updated')
  expect(answer.mock.lastCall?.[0].search).toBe(`?app=${encodeURIComponent(`${NOTES}@*`)}`)
  expect(linksOf(store)).toEqual([['notes://seed'], ['notes://old']])
  expect(console.log).toHaveBeenCalledWith(expect.stringContaining('dropped 1 malformed'))

  const restarted = createStore()
  await restarted.start()
  expect(restarted.lookup(NOTES).exact[0]?.goal).toEqual(['newer'])
  expect(restarted.capabilities()).toEqual({ docsSearch: true })
  answer.mockReturnValueOnce(new Response(null, { status: 304 }))
  expect(await restarted.sync(true)).toBe('unchanged')
  expect(answer.mock.lastCall?.[1].get('if-none-match')).toBe('one')
  expect(linksOf(restarted)).toEqual([['notes://seed'], ['notes://old']])
})

test('keeps what it has when the service fails, and asks again after a pause', async () => {
  const store = createStore()
  answer
    .mockReturnValueOnce(reply({ entries: [entry('notes://new')] }))
    .mockReturnValue(new Response('', { status: 500 }))
  await store.sync()
  expect(await store.sync()).toBe('skipped')
  vi.advanceTimersByTime(ATLAS_MIN_SYNC_INTERVAL_MS)
  expect(await store.sync()).toBe('failed')
  expect(console.warn).toHaveBeenCalledWith(expect.stringContaining('status 500'))
  expect(linksOf(store)[0]).toEqual(['notes://seed', 'notes://new'])
  expect(await store.sync()).toBe('skipped')
  vi.advanceTimersByTime(ATLAS_RETRY_AFTER_FAILURE_MS)
  expect(await store.sync()).toBe('failed')
  expect(await createStore('').sync(true)).toBe('skipped')
})

// The last sync of a test must have ended before its folder is removed, so both tests await it.
test('asks once for each application that the user meets', async () => {
  const store = createStore()
  answer.mockImplementation(() => reply({}))
  await store.sync()
  for (let ask = 0; ask < 3; ask++) {
    store.lookup(NOTES)
    store.lookup('not an id"')
    await vi.advanceTimersByTimeAsync(SYNC_DELAY_MS)
  }
  expect(answer).toHaveBeenCalledTimes(2)
  await store.sync()
  store.noteApp(NOTES, '2.0')
  store.noteOrigin('https://notes.example.com/a/b')
  store.noteOrigin('http://plain.example.com')
  await vi.advanceTimersByTimeAsync(SYNC_DELAY_MS)
  expect(answer).toHaveBeenCalledTimes(3)
  const { searchParams } = answer.mock.lastCall![0]
  expect(searchParams.getAll('app')).toEqual([`${NOTES}@2.0`, `${NOTES}@1.0`, `${NOTES}@*`])
  expect(searchParams.getAll('origin')).toEqual(['https://notes.example.com'])
  await store.sync()
})

test('turns everything off while the capabilities are too old, and asks for them once', async () => {
  const store = createStore()
  answer.mockImplementation(() => reply({}))
  await store.sync()
  vi.advanceTimersByTime(ATLAS_CAPABILITIES_TTL_MS + 1)
  expect([store.capabilities(), store.capabilities()]).toEqual([{ docsSearch: false }, { docsSearch: false }])
  await vi.advanceTimersByTimeAsync(0)
  expect(answer).toHaveBeenCalledTimes(2)
  await store.sync()
  expect(store.capabilities()).toEqual({ docsSearch: true })
})

test('hides an entry that had no effect, also after a restart', () => {
  createStore().markSuspect(entry('notes://seed'))
  const store = createStore()
  expect(linksOf(store)).toEqual([[], []])
  installed = '1.1'
  expect(linksOf(store)).toEqual([['notes://seed'], []])
  store.markSuspect(entry('notes://seed'))
  expect(linksOf(store)).toEqual([[], []])
  vi.advanceTimersByTime(ATLAS_SUSPECT_MAX_AGE_MS + 1)
  expect(linksOf(createStore())).toEqual([['notes://seed'], []])
})

test('starts empty when the stored files are damaged', async () => {
  for (const file of ['atlas.json', 'suspects.json'])
    writeFileSync(join(folder, file), '{"v": 1, "suspects": 3')
  const store = createStore()
  await store.start()
  expect(linksOf(store)).toEqual([['notes://seed'], []])
})

test('finds packs by application, site and tool, and prefers those of the service', async () => {
  const painter = { toolId: 'painter', bundleId: 'com.example.painter' }
  writeFileSync(join(folder, 'painter.json'), JSON.stringify(packOf(painter, 'Mask')))
  writeFileSync(join(folder, 'broken.json'), '{"app": {}}')
  const store = createStore()
  const names = (key: string) =>
    store.lookupKnowledge(key).flatMap(({ commands }) => commands?.map(({ name }) => name))
  store.setLocalPacks([
    packOf({ bundleId: 'com.example.painter' }, 'Learned'),
    packOf({ origin: 'https://draw.example.com' }, 'Draw'),
  ])
  expect(names('com.example.painter')).toEqual(['Learned'])
  expect([
    store.loadToolPack('painter'),
    store.loadToolPack('broken'),
    store.loadToolPack('../painter'),
  ]).toEqual([true, false, false])
  expect(names('com.example.painter')).toEqual(['Mask', 'Learned'])
  expect(names('tool:painter')).toEqual(['Mask'])
  expect(names('HTTPS://draw.example.com/board?id=1')).toEqual(['Draw'])
  expect([names('tool:'), names('  ')]).toEqual([[], []])
  answer.mockReturnValueOnce(reply({ packs: [packOf({ origin: 'https://draw.example.com' }, 'Reviewed')] }))
  await store.sync()
  expect(names('https://draw.example.com')).toEqual(['Reviewed'])
})
