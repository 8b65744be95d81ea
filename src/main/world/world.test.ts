/*
 * Tests the world as its callers see it, with a real database in a temporary folder and one fake
 * reader in place of the machine's sources. `setUp` builds a world whose clock, account, wipe time
 * and blocked folder come from one `state` object, so a test changes the surroundings by assigning
 * to it. `readWorld` also waits until the first read has been stored, which most tests need before
 * they ask anything. Several tests search the raw bytes of the database folder, because erased
 * words must be gone from the files and not just from the answers.
 */
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { soon } from '../../../tests/soon.testing.ts'
import { nearScore } from '../agent/names/near-names.ts'
import type { FactDraft } from './facts/fact.ts'
import type { WorldReader } from './readers/reader.ts'
import { databasePath } from './store/database.ts'
import { folderWith } from './world.testing.ts'
import { createWorld } from './world.ts'

const fact = (id: string, kind: string, attrs: FactDraft['attrs']) => ({ id, kind, attrs })
const SHOP = fact('repo:acme/shop', 'repo', {
  name: 'storefront',
  path: '/work/shop',
  url: 'https://github.com/acme/shop',
})
/**
 * Covers one case for each rule below: a repository with a folder and one without, a project with
 * its service's own id, a link that is no web address, a much visited site and a signed-out
 * account.
 */
const FACTS = [
  SHOP,
  fact('default:editor', 'default', { app: 'Zed' }),
  fact('repo:acme/docs', 'repo', { name: 'docs', url: 'https://github.com/acme/docs' }),
  fact('project:linear:launch', 'project', {
    service: 'linear',
    ref: 'L-1',
    url: 'https://l.app/p',
    issues_url: 'https://l.app/p/issues',
  }),
  fact('ws:T12345', 'workspace', { service: 'slack', name: 'Acme', url: 'https://acme.slack.com' }),
  fact('link:steam://run/1', 'link', { url: 'steam://run/1' }),
  fact('link:https://vercel.com', 'link', { url: 'https://vercel.com', name: 'Vercel', visits: 900 }),
  fact('app:Zed', 'app', { name: 'Zed' }),
  fact('acct:notion', 'account', { name: 'Notion', signed_out: 'yes' }),
]
const PATH = { ask: 'send the weekly note', app: 'Slack', steps: [{ tool: 'open' }], verified: true }

/**
 * Returns while the first read may still be running, so a test can step in before it ends.
 * `settled` waits until no source is being read.
 */
async function setUp(read: WorldReader['read'] = async () => FACTS, dir = folderWith()) {
  const state = { account: 'ada' as string | undefined, now: 1e12, wipedAt: 0, blocked: '' }
  const reader = { source: 'slack-local', ttlMs: 600_000, read: vi.fn(read) }
  const world = createWorld({
    dir,
    home: '/Users/ada',
    appVersion: '1.0',
    platform: 'darwin',
    readers: [reader],
    nearScore,
    power: { idleSeconds: () => 0 },
    now: () => state.now,
    account: async () => state.account,
    wipedAt: async () => state.wipedAt,
    isBlocked: (path) => path === state.blocked,
    isDir: async () => false,
  })
  // Vitest runs these hooks in reverse order, so the world stops before `folderWith` removes its
  // folder.
  onTestFinished(world.stop)
  const settled = () => soon(() => world.status().some(({ reading }) => reading)).toBe(false)
  async function signIn(account?: string) {
    // Set before the world is told, because `accountChanged` asks for the account again.
    state.account = account
    await world.accountChanged()
  }
  await world.start()
  return { world, state, reader, dir, signIn, settled }
}

async function readWorld(dir?: string) {
  const context = await setUp(undefined, dir)
  await context.settled()
  return context
}

// The editor for the shop comes from the `default:editor` fact. A project opens at its issues, and
// spaces around an id do not matter.
it.each([
  ['repo:acme/shop', { path: '/work/shop', app: 'Zed' }],
  ['repo:acme/docs', { url: 'https://github.com/acme/docs' }],
  ['project:linear:launch', { url: 'https://l.app/p/issues' }],
  [' app:Zed ', { app: 'Zed' }],
  ['ws:T12345', null],
  ['link:steam://run/1', null],
  ['repo:unknown/thing', null],
])('opens %s as %j', async (id, target) => {
  expect((await readWorld()).world.openTarget(id)).toEqual(target)
})

it('finds facts by their words, and by sound only when no word matches', async () => {
  const { world, state } = await readWorld()
  // 12 minutes is more than the reader's `ttlMs` of 10, yet the fact is still found and tells its
  // age.
  state.now += 12 * 60_000
  expect(world.search('acme storefronts')[0]).toBe(
    'repo:acme/shop (repo; slack-local; read; 12 min old): name=storefront, path=/work/shop, url=https://github.com/acme/shop',
  )
  expect(world.search('versel')).toEqual([
    expect.stringMatching(/^near "versel" \(sounds like Vercel, score 0\.\d+\): link:https:\/\/vercel.com /),
  ])
  // One matching word is enough to leave out the match by sound: "docs" is found, so "versel" does
  // not bring in Vercel.
  expect(world.search('versel docs')).toEqual([expect.stringMatching(/^repo:acme\/docs /)])
  // The first query is made of full-text operators, which must neither throw nor match.
  for (const query of ['"* OR (', 'the invoice page']) expect(world.search(query)).toEqual([])
  world.learn('website', 'repo:acme/docs')
  expect(world.search('what is new in website')).toEqual([expect.stringMatching(/^repo:acme\/docs /)])
})

it('finds by sound what was stored after an earlier search, and not what is blocked or wiped', async () => {
  const { world, state } = await readWorld()
  const heard = () => ['storefrunt', 'marketplase'].map((query) => world.search(query).length)
  // The first search comes before the alias is learned, so the second proves that matching by
  // sound takes in later additions.
  expect(heard()).toEqual([1, 0])
  world.learn('marketplace', 'app:Zed')
  expect(heard()).toEqual([1, 1])
  state.blocked = '/work/shop'
  // The block hides the shop and the wipe removes the alias "marketplace", so both counts fall to
  // 0.
  world.memoryWiped('ada', state.now)
  expect(heard()).toEqual([0, 0])
})

it('ranks names by use and leaves out signed-out accounts', async () => {
  const names = (await readWorld()).world.names()
  // Zed is listed once, although it is both an app and the default editor.
  expect(names.map(({ name }) => name)).toEqual(['Vercel', 'docs', 'storefront', 'Acme', 'Zed'])
  expect(names[0]?.weight).toBe(1)
})

it('lists a project under the names of its folder and its repository, unless the folder is blocked', async () => {
  const { world, state } = await readWorld()
  // The docs repository has no folder on this machine, so it is no project here.
  expect(world.projects()).toEqual([
    { projectName: 'shop', projectPath: '/work/shop' },
    { projectName: 'storefront', projectPath: '/work/shop' },
  ])
  state.blocked = '/work/shop'
  expect(world.projects()).toEqual([])
})

it('moves an alias to the fact that it was last learned for', async () => {
  const { world } = await readWorld()
  // Case and punctuation are dropped, so "My Baby!" and the later "my baby" are one alias, which
  // leaves the docs and goes to the shop. The docs keep their other alias.
  expect(world.learn('My Baby!', 'repo:acme/docs')).toBe(true)
  world.learn('the manual', 'repo:acme/docs')
  world.learn('my baby', SHOP.id)
  expect(world.learn('ghost', 'repo:unknown/thing')).toBe(false)
  expect(world.search('baby')).toEqual([expect.stringMatching(/^repo:acme\/shop .*aliases=my baby/)])
  expect(world.card()).toContain('[repo:acme/docs] name=docs, aliases=the manual')
})

it('hides a fact and its aliases as soon as its folder is blocked', async () => {
  const { world, state } = await readWorld()
  world.learn('my baby', SHOP.id)
  // Nothing is read again after this, so the block has to work on facts that are already stored.
  state.blocked = '/work/shop'
  expect([world.search('baby'), world.search('storefront'), world.openTarget(SHOP.id)]).toEqual([
    [],
    [],
    null,
  ])
  expect(world.card()).not.toContain('shop')
})

it("shows a second account none of the first one's aliases and paths, and keeps them for the first", async () => {
  const { world, signIn, settled } = await readWorld()
  world.learn('my baby', SHOP.id)
  world.recordTrajectory(PATH)
  await signIn(undefined)
  // Without an open store the lists are empty, the card is undefined and recording returns null.
  expect([world.facts(), world.card(), world.recordTrajectory(PATH)]).toEqual([[], undefined, null])
  await signIn('../bob')
  await settled()
  expect([world.search('baby'), world.recallTrajectories('weekly note')]).toEqual([[], []])
  await signIn('ada')
  expect([world.search('baby').length, world.recallTrajectories('weekly note').length]).toEqual([1, 1])
})

it('drops a read that ends after the account has changed', async () => {
  const late = Promise.withResolvers<FactDraft[]>()
  // Uses `setUp`, since `readWorld` would wait for a read that has not ended yet.
  const { world, reader, signIn, settled } = await setUp(() => late.promise)
  // Later reads fail with null, so any fact that shows up could only come from the late one.
  reader.read.mockResolvedValue(null)
  await signIn('bob')
  late.resolve(FACTS)
  await settled()
  expect(world.facts()).toEqual([])
  // The late facts were dropped, not filed under the account for which they were read.
  await signIn('ada')
  expect(world.facts()).toEqual([])
})

it('opens no store for a sync that began before a sign-out', async () => {
  const { world, signIn } = await readWorld()
  // Both calls start in the same turn: the first begins a sync while `ada` is signed in, and the
  // second signs out before it can finish.
  await Promise.all([world.accountChanged(), signIn(undefined)])
  expect(world.openAccount()).toBeUndefined()
})

it('reads a source again when it is due, and keeps its facts while it cannot be read', async () => {
  // Must come before the world is built, so that its timers are the fake ones.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { world, state, reader } = await readWorld()
  async function after(ms: number) {
    // The world's clock jumps by `ms`, while the timers advance just 16 seconds, enough for the
    // scheduler to look for due sources.
    state.now += ms
    await vi.advanceTimersByTimeAsync(16_000)
    return [reader.read.mock.calls.length, world.facts().length]
  }
  // A sync for the same account causes no second read, as the count of 1 on the next line shows.
  await world.sync()
  expect(await after(599_000)).toEqual([1, FACTS.length])
  // Null means that the source could not be read and keeps the old facts; an empty list means that
  // it has none and removes them. The failed read comes at 600 seconds and is tried again within
  // 30, not after another 10 minutes.
  reader.read.mockResolvedValueOnce(null).mockResolvedValueOnce([])
  expect(await after(1000)).toEqual([2, FACTS.length])
  expect(await after(30_000)).toEqual([3, 0])
})

it('erases aliases and paths from the files at a wipe, and keeps what is learned afterwards', async () => {
  const { world, state, dir, signIn } = await readWorld()
  world.learn('zanzibar', 'repo:acme/docs')
  // Moving the alias also leaves its earlier row behind as something to erase.
  world.learn('zanzibar', SHOP.id)
  world.recordTrajectory({ ...PATH, ask: 'send zanzibar a note' })
  // The wipe gets the old time and the clock moves on by 1 ms, so what follows is later than the
  // wipe.
  state.wipedAt = state.now++
  // A wipe for another account leaves this one alone.
  world.memoryWiped('bob', state.wipedAt)
  expect(world.search('zanzibar')).toHaveLength(1)
  world.memoryWiped('ada', state.wipedAt)
  expect(readdirSync(dir).filter((name) => readFileSync(join(dir, name)).includes('zanzibar'))).toEqual([])

  world.recordTrajectory(PATH)
  // Opening the store again applies the same wipe time, which must spare the path recorded after
  // it.
  await signIn('ada')
  expect(world.recallTrajectories('note').map(({ ask }) => ask)).toEqual([PATH.ask])
  expect(world.search('storefront')).toHaveLength(1)
})

it('erases the paths that tell a forgotten fact, and no others', async () => {
  const { world, dir } = await readWorld()
  world.recordTrajectory({ ...PATH, ask: 'write zanzibar on the note' })
  world.recordTrajectory(PATH)
  // The name Tool is also a key in the steps of `PATH`, and the third fact shares "note" with its
  // ask. Neither is enough to erase it.
  world.factsForgotten([
    'My canoe is called Zanzibar',
    'My favourite band is Tool',
    'Tomorrow (2026-01-02) I have to write a note',
  ])
  expect(world.recallTrajectories('note').map(({ ask }) => ask)).toEqual([PATH.ask])
  expect(readdirSync(dir).filter((name) => readFileSync(join(dir, name)).includes('zanzibar'))).toEqual([])
})

it('erases the paths of deleted asks, but none that another ask has taken', async () => {
  const { world, dir } = await readWorld()
  const [zanzibar, note] = [{ ...PATH, ask: 'write zanzibar on the note' }, PATH]
  const left = () => world.recallTrajectories('note').map(({ ask }) => ask)
  for (const path of [zanzibar, note]) world.recordTrajectory(path)
  // The app matches in any case, so "SLACK" finds "Slack". `note` is in both lists, and `but`
  // wins.
  world.forgetPaths({ of: [{ ...zanzibar, app: zanzibar.app.toUpperCase() }, note], but: [note] })
  expect(left()).toEqual([PATH.ask])
  expect(readdirSync(dir).filter((name) => readFileSync(join(dir, name)).includes('zanzibar'))).toEqual([])
  world.forgetPaths()
  expect(left()).toEqual([])
})

it('moves a damaged database aside and starts a private one', async () => {
  const dir = folderWith()
  // Written before the world starts, so that its first open meets the damaged file.
  writeFileSync(databasePath(dir, 'ada'), 'not a database '.repeat(100))
  const { world } = await readWorld(dir)
  expect(world.facts()).toHaveLength(FACTS.length)
  expect(readdirSync(dir)).toContainEqual(expect.stringContaining('.invalid-'))
  expect(statSync(databasePath(dir, 'ada')).mode & 0o777).toBe(0o600)
})

it('reports the first named thing that is unknown or gone, and reads Slack again for a workspace', async () => {
  const { world, reader } = await readWorld()
  // "word" is no world id and is skipped. The app needs no check, and the workspace is still there
  // after a new read.
  expect(await world.probe(['word', 'app:Zed', 'ws:T12345'])).toBeNull()
  expect(await world.probe(['app:Nope', SHOP.id])).toEqual({ id: 'app:Nope', reason: 'unknown' })
  // `isDir` answers false in `setUp`, so the shop's folder counts as gone.
  expect(await world.probe([SHOP.id])).toEqual({ id: SHOP.id, reason: 'stale' })
  reader.read.mockResolvedValue([])
  expect(await world.probe(['ws:T12345'])).toEqual({ id: 'ws:T12345', reason: 'stale' })
})

it("replaces world ids only by the asked service's own ids", async () => {
  const { world } = await readWorld()
  // The shop's id belongs to no service and the limit is no id, so both pass through unchanged.
  const input = { project: 'project:linear:launch', ids: ['project:linear:launch', SHOP.id], limit: 3 }
  expect(world.serviceArgs('linear', input)).toEqual({ project: 'L-1', ids: ['L-1', SHOP.id], limit: 3 })
  expect(world.serviceArgs('notion', input)).toEqual(input)
})
