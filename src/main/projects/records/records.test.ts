/*
 * Checks how claims become project records, how an ask is matched to a record, and how the records
 * survive being stored. Most tests build their records by feeding short claims one after another
 * through the real merge, so the order of the claims and their "at" values are part of each case.
 * The last test goes through the store and a file in a temporary folder.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import type { ProjectContribution } from '../../../shared/ipc/registry.ts'
import { domainMatchesInAsk } from './asks/domains-in-ask.ts'
import { resolveProjectByAsk } from './asks/project-in-ask.ts'
import { ingest } from './claims/ingest.ts'
import type { ProjectRecord } from './project-record.ts'
import { createRecordStore } from './record-store.ts'

type Claim = Omit<ProjectContribution, 'provenance'> & {
  source?: 'user' | 'observation' | 'import'
  at?: number
}

/**
 * A claim without a source is a static one, the lowest rank, and without a time it is made at 1.
 * Claims that leave out both tie, and in a tie the incoming one wins.
 */
const claimOf = ({ source, at = 1, ...claim }: Claim): ProjectContribution => ({
  ...claim,
  provenance: { source: source ?? 'static', at, feeder: 'test' },
})
/**
 * Each claim meets the records that the earlier ones left, starting from none.
 */
const recordsOf = (...claims: Claim[]): ProjectRecord[] =>
  claims.reduce<ProjectRecord[]>((records, claim) => ingest(records, claimOf(claim)).records, [])

/**
 * The last part of the address, "shop", is also what decides between two folders in the cases
 * below.
 */
const GITHUB = { service: 'GitHub', url: 'https://github.com/ada/shop' }

it('lets a claim replace a value only when it outranks the claim that set it', () => {
  // The second claim is later (9 against 5) but static, so it loses to the import. The last is
  // later too (9 against 2), but an observation does not outrank the user.
  const [record] = recordsOf(
    { names: ['shop'], originTool: 'lovable', source: 'import', at: 5 },
    { names: ['shop'], originTool: 'bolt', at: 9 },
    { names: ['shop'], brand: 'Larkspur', source: 'user', at: 2 },
    { names: ['shop'], brand: 'Shop Inc', source: 'observation', at: 9 },
  )
  expect(record).toMatchObject({ originTool: 'lovable', brand: 'Larkspur', names: ['shop'] })
  expect(record!.slotWinners).toMatchObject({ originTool: { source: 'import' }, brand: { source: 'user' } })
})

it.each<[string, Claim, Claim, string]>([
  ['a copy beside the project', { folder: '/c/shop' }, { folder: '/c/shop-2' }, '/c/shop'],
  [
    'a folder that the user names',
    { folder: '/c/shop' },
    { folder: '/c/shop-2', source: 'user' },
    '/c/shop-2',
  ],
  ['a folder named as the repository', { folder: '/c/web', repo: GITHUB }, { folder: '/c/shop' }, '/c/shop'],
  [
    'another folder than the repository',
    { folder: '/c/shop', repo: GITHUB },
    { folder: '/c/web' },
    '/c/shop',
  ],
])('decides about %s', (_, first, second, folder) => {
  // The shared name, compared without regard to case, makes both claims one project although their
  // folders differ. The second claim is later, so by rank alone its folder would win, and only the
  // folder rule can keep the first.
  const records = recordsOf({ ...first, names: ['Larkspur'] }, { ...second, names: ['larkspur'], at: 2 })
  expect(records).toMatchObject([{ folder }])
})

it('merges the records that a claim shows to be one project', () => {
  // The first four claims share nothing and give four records. The last one fits the first by
  // domain, the third by repository and the fourth by folder, which joins these three and leaves
  // "blog" alone.
  const records = recordsOf(
    { domains: ['https://www.Larkspur-Goods.com/'], analytics: [{ provider: 'PostHog' }] },
    { names: ['blog'] },
    { repo: GITHUB, names: ['shop'] },
    { folder: '/c/shop/' },
    {
      folder: '/c/shop',
      domains: ['larkspur-goods.com'],
      repo: { url: 'https://github.com/Ada/shop/' },
      at: 2,
    },
  )
  // The joined record keeps the id of the earliest one, which began with a domain.
  expect(records).toMatchObject([
    {
      id: 'domain:larkspur-goods.com',
      names: ['shop'],
      folder: '/c/shop',
      analytics: [{ provider: 'PostHog' }],
    },
    { id: 'name:blog' },
  ])
})

it('keeps projects apart that share a domain but not their repository, and those with generic names', () => {
  // Different repositories overrule the shared domain. "my app" consists of generic words, so it
  // gives no key to match by, and the two folders stay apart.
  expect(
    recordsOf(
      { domains: ['larkspur.com'], repo: GITHUB },
      { domains: ['larkspur.com'], repo: { url: 'https://github.com/ada/blog' } },
      { names: ['my app'], folder: '/c/one' },
      { names: ['my app'], folder: '/c/two' },
    ),
  ).toHaveLength(4)
})

it('binds a dashboard that names no project only where it fits one', () => {
  // The entry has a provider but no dashboardUrl, so the record is still waiting for a dashboard
  // of that provider.
  const shop = { names: ['shop'], analytics: [{ provider: 'PostHog' }] }
  const dashboard = { analytics: [{ provider: 'posthog', dashboardUrl: 'https://us.posthog.com/project/1' }] }
  // The provider is compared without regard to case. The claim is bound by a guess, which shows in
  // its feeder and in the lowest source.
  expect(recordsOf(shop, dashboard)).toMatchObject([
    {
      analytics: [{ ...dashboard.analytics[0], source: 'static' }],
      provenance: [{}, { feeder: 'test:unbound' }],
    },
  ])
  // Now two records wait for the same provider, so neither is chosen and the records stay as they
  // are.
  const two = recordsOf(shop, { ...shop, names: ['blog'] })
  expect(ingest(two, claimOf(dashboard))).toEqual({ records: two, record: null })
})

it.each([
  ['how is larkspur-goods.com/cart doing?', [{ domain: 'larkspur-goods.com', path: '/cart', index: 7 }]],
  ['Open https://www.shop.vercel.app.', [{ domain: 'shop.vercel.app', index: 5 }]],
  ['fix main.py, README.md and v1.2.dev', []],
  ['it broke.It says nothing', []],
  ['mail ada@larkspur.com', []],
  ['check staging.larkspur.com', [{ domain: 'staging.larkspur.com', index: 6 }]],
])('finds the sites in "%s"', (ask, sites) => {
  expect(domainMatchesInAsk(ask, ['larkspur.com'])).toEqual(sites)
})

it.each([
  ['what changed on staging.larkspur.com?', 'shop'],
  ['does the checkout service build?', 'checkout service'],
  ['is the checkout ok?', 'checkout'],
  ['compare blog and shop', undefined],
  ['compare the commits of blog and shop', 'shop'],
  ['how many visitors has my site?', 'shop'],
  ['what time is it?', undefined],
])('resolves "%s" to %s', (ask, name) => {
  // "checkout" is also the start of "checkout service", so the asks show that the longer name is
  // preferred when it is there. Only the shop has a repository and the confirmation of the user.
  const records = recordsOf(
    { names: ['shop'], domains: ['larkspur.com'], repo: GITHUB, confirmedByUser: true },
    { names: ['blog'], domains: ['blog.example.net'] },
    { names: ['checkout'], folder: '/c/checkout' },
    { names: ['checkout service'], folder: '/c/service' },
  )
  // An ask that fits no single record gives null, which shows up here as undefined.
  expect(resolveProjectByAsk(records, ask)?.names[0]).toBe(name)
})

it('stores the records, and loads what is well formed', () => {
  const file = join(tempFolder(), 'projects.json')
  // Each call makes a new store on the same file, as after a restart.
  const open = () => {
    const store = createRecordStore({
      file,
      baseName: (path) => basename(path),
      isNonProjectFolder: (folder) => folder === '/home/ada',
      canonical: (claim) => claim,
    })
    store.load()
    return store
  }
  const store = open()
  const claim = { names: ['shop'], folder: '/c/shop', repo: GITHUB }
  // An import is written at once, so the file can be read below. A static claim would wait for the
  // timer of the store.
  store.ingest(claimOf({ ...claim, source: 'import' }))
  // What is read from files again tells nothing new.
  store.ingest(claimOf({ ...claim, at: 9 }))
  expect(store.list()[0]!.provenance).toHaveLength(1)
  const stored = JSON.parse(readFileSync(file, 'utf8'))
  // Without its folder and the name taken from it, nothing identifies this record, so loading
  // drops it.
  const home = { id: 'path:/home/ada', names: ['ada'], folder: '/home/ada' }
  // The malformed fields are emptied or left out one by one, and the record stays because it has
  // an id.
  const broken = { id: 'name:blog', names: 'blog', brand: 'Blog', repo: 'none', analytics: [{}] }
  writeFileSync(file, JSON.stringify([...stored, home, { names: ['no id'] }, broken]))
  expect(open().list()).toEqual([
    ...stored,
    { id: 'name:blog', names: [], brand: 'Blog', domains: [], analytics: [], provenance: [] },
  ])
})
