/*
 * The tests here run the documentation reader that createDocsFly makes against a site kept in
 * memory and a real temporary folder. A test opens the reader, requests one or more tools, waits
 * for idle() and then checks two things: which addresses were fetched, and which page titles
 * reached the last onPacks call. Opening again with the same dependencies stands for a restart,
 * because the folder is the only thing that carries over. The clock is a plain number that tests
 * move forward to let stored results expire. The last test leaves the reader out and checks the
 * web search alone.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import type { KnowledgeTool } from '../../for-ask/tools/knowledge-tool.ts'
import { createDocsFly, type DocsFlyDeps } from './docs-on-the-fly.ts'
import { createDocsSearch } from './docs-search.ts'
import { FLY_EMPTY_TTL_MS, FLY_MAX_PAGES, FLY_PACK_TTL_MS } from './limits.ts'

/**
 * It has a bundleId, so a request made from it is matched by that id and never needs
 * resolveBundleId inside readDocs.
 */
const EASEL: KnowledgeTool = {
  id: 'easel',
  name: 'Easel',
  names: ['easel'],
  bundleId: 'com.example.easel',
  docs: { help: 'https://docs.easel.example/en/start' },
}
/**
 * The title stands in the heading and again in the paragraph, so the page names its subject twice.
 * What is passed as more goes in as raw HTML.
 */
const page = (title: string, more = '') =>
  `<!doctype html><h1>${title}</h1><p>Here you learn about: ${title}.</p>${more}`
/**
 * Masks and Colours lie in the folder /en/ of the start page and exist on the site. Pricing, the
 * shop and the other host are there to be left alone: the first test lists every address that may
 * be asked for, and they are not in it.
 */
const START = page(
  'Basics',
  `<a href="masks">Masks</a> <a href="/en/colours">Colours</a> <a href="/en/pricing">Pricing</a>
   <a href="/shop/easel">Shop</a> <a href="https://other.example/en/x">Other</a>`,
)

interface World extends Partial<Omit<DocsFlyDeps, 'onPacks'>> {
  pages?: Record<string, string | (() => Response)>
}

/**
 * Entries in pages replace or extend the default site by full address, and any other field
 * replaces the dependency of the same name.
 */
function startDocs({ pages = {}, ...more }: World = {}) {
  const site: Record<string, string | (() => Response)> = {
    'https://docs.easel.example/en/start': START,
    'https://docs.easel.example/en/masks': page('Masks'),
    'https://docs.easel.example/en/colours': page('Colours'),
    ...pages,
  }
  // Each address is noted before it is looked up, so requests that end in a 404 count too, such as
  // the one for llms.txt.
  const asked: string[] = []
  // An object and not a bare number, so that a test can move the clock after the reader has been
  // made.
  const state = { now: Date.parse('2026-01-02') }
  const deps = {
    folder: join(tempFolder(), 'packs'),
    tools: [EASEL],
    fetch: vi.fn(async (address: string | URL | Request) => {
      asked.push(String(address))
      const answer = site[String(address)]
      if (!answer) return new Response('', { status: 404 })
      // The body of a Response can be read only once, so a fresh one is made for each request. The
      // fake does not follow redirects: it hands them back, and a further hop shows up in asked if
      // it is taken.
      return typeof answer === 'string' ? new Response(answer) : answer()
    }) as typeof fetch,
    search: vi.fn(async () => [{ label: 'Easel', url: 'https://docs.easel.example/en/start' }]),
    searchAllowed: () => true,
    upload: vi.fn(),
    onPacks: vi.fn<DocsFlyDeps['onPacks']>(),
    resolveBundleId: async () => undefined,
    isForWindows: false,
    isOnline: () => true,
    now: () => state.now,
    log: () => {},
    perHostDelayMs: 0,
    ...more,
  }
  // Each call makes a new reader over the same folder and mocks, as a restart would.
  const open = async () => {
    const docs = createDocsFly(deps)
    await docs.start()
    return docs
  }
  // Only the last call counts. The result is undefined as long as onPacks has not been called.
  const titles = () =>
    deps.onPacks.mock.lastCall?.[0].flatMap(({ topics }) => topics.map(({ title }) => title))
  return { deps, asked, state, open, titles }
}

it("reads a tool's documentation once and keeps it across restarts", async () => {
  const { deps, asked, state, open, titles } = startDocs()
  const docs = await open()
  docs.request({ ...EASEL, about: 'how do I use colours?' })
  await docs.idle()
  // The start page comes first, then the host's llms.txt, which gives a 404 here, and only then
  // the links. Colours comes before Masks because the question names it, although the start page
  // links to Masks first.
  expect(asked).toEqual(
    ['start', 'colours', 'masks']
      .map((path) => `https://docs.easel.example/en/${path}`)
      .toSpliced(1, 0, 'https://docs.easel.example/llms.txt'),
  )
  expect(titles()).toEqual(['Basics', 'Colours', 'Masks'])
  expect(deps.upload).toHaveBeenCalledWith(expect.objectContaining({ source: 'onTheFly' }), {
    candidateCount: 0,
  })

  const next = await open()
  // These titles come from the folder: the new reader has not been asked for anything yet.
  expect(titles()).toEqual(['Basics', 'Colours', 'Masks'])
  next.request(EASEL)
  await next.idle()
  // Still the four requests of the first reading, since the stored pack is fresh enough.
  expect(asked).toHaveLength(4)
  // At exactly this age the pack counts as old, so the same four addresses are fetched again,
  // which makes eight.
  state.now += FLY_PACK_TTL_MS
  next.request(EASEL)
  await next.idle()
  expect(asked).toHaveLength(8)
})

it('forgets the tools that were asked about, and keeps the documentation that was read', async () => {
  const { deps, open, titles } = startDocs({ search: async () => [] })
  const docs = await open()
  // The second name belongs to no known or installed application, so its reading ends as
  // unknown-app without a fetch. The attempt still leaves a trace on disk, which is what has to
  // go.
  for (const tool of [EASEL, { name: 'Secret plan' }]) docs.request(tool)
  await docs.idle()
  expect(readdirSync(deps.folder)).toHaveLength(3)
  await docs.forgetAsked()
  // Only the record of the tool that was read remains. The ledger goes as well.
  expect(readdirSync(deps.folder)).toEqual([expect.stringContaining('easel')])
  await open()
  expect(titles()).toContain('Basics')
})

it('moves a damaged ledger aside and skips damaged records', async () => {
  const { deps, open, titles } = startDocs()
  const docs = await open()
  docs.request(EASEL)
  await docs.idle()
  const [record = ''] = readdirSync(deps.folder).filter((file) => file !== 'ledger.json')
  // Three kinds of damage follow: a ledger cut off in the middle, a record that is no JSON, and
  // one that parses but whose pack lacks its topics.
  writeFileSync(join(deps.folder, 'ledger.json'), '{"triggers":')
  writeFileSync(join(deps.folder, 'broken.json'), '{')
  const stored = JSON.parse(readFileSync(join(deps.folder, record), 'utf8')) as object
  writeFileSync(join(deps.folder, 'old.json'), JSON.stringify({ ...stored, key: 'old', pack: { app: {} } }))
  await open()
  // The intact record still loads. No question was asked here, so the pages keep the order of the
  // links on the start page.
  expect(titles()).toEqual(['Basics', 'Masks', 'Colours'])
  expect(readdirSync(deps.folder)).toContainEqual(expect.stringMatching(/^ledger\.json\.invalid-/))
})

// The last body is a single character, so it is the declared length that makes that page too long.
it.each([
  ['a redirect to another host', () => Response.redirect('https://other.example/en/masks')],
  ['a redirect into the private network', () => Response.redirect('https://127.0.0.1/en/masks')],
  ['a PDF', () => new Response('%PDF', { headers: { 'content-type': 'application/pdf' } })],
  ['a page that is too long', () => new Response('a', { headers: { 'content-length': '99999999' } })],
])('does not read %s', async (_name, answer) => {
  const { asked, open, titles } = startDocs({ pages: { 'https://docs.easel.example/en/masks': answer } })
  const docs = await open()
  docs.request(EASEL)
  await docs.idle()
  expect(titles()).toEqual(['Basics', 'Colours'])
  // The titles alone would not show a request whose answer was thrown away, so the addresses are
  // checked as well.
  expect(asked.every((address) => address.startsWith('https://docs.easel.example/'))).toBe(true)
})

// No link leads to masks-2, so its title can only come from following the redirect. Its HTML is
// served as text/plain and must still be read as a page.
it('follows a redirect within the documentation, and reads a page that is served as plain text', async () => {
  const { open, titles } = startDocs({
    pages: {
      'https://docs.easel.example/en/masks': () => Response.redirect('https://docs.easel.example/en/masks-2'),
      'https://docs.easel.example/en/masks-2': () =>
        new Response(page('New masks'), { headers: { 'content-type': 'text/plain' } }),
    },
  })
  const docs = await open()
  docs.request(EASEL)
  await docs.idle()
  expect(titles()).toContain('New masks')
})

// The start page lies at the root here, so there is no folder to stay in. With a start under /en/,
// the link to /shop/easel is not followed.
it('reads all folders of a site whose documentation begins outside of any', async () => {
  const { open, titles } = startDocs({
    tools: [{ ...EASEL, docs: { help: 'https://docs.easel.example/start' } }],
    pages: {
      'https://docs.easel.example/start': page('Basics', '<a href="/payments/refunds">Refunds</a>'),
      'https://docs.easel.example/payments/refunds': page('Refunds'),
    },
  })
  const docs = await open()
  docs.request(EASEL)
  await docs.idle()
  expect(titles()).toEqual(['Basics', 'Refunds'])
})

// The mask links alone would fill the page limit, and each of them gives a 404. Colours has
// nothing to do with the question, so it appears only if some of the reading is kept for other
// pages.
it('reads pages about other things too when many are about the question', async () => {
  const masks = Array.from({ length: FLY_MAX_PAGES }, (_, at) => `<a href="mask-${at}">Mask ${at}</a>`)
  const { open, titles } = startDocs({
    pages: {
      'https://docs.easel.example/en/start': page(
        'Basics',
        `<a href="colours">Colours</a> ${masks.join(' ')}`,
      ),
    },
  })
  const docs = await open()
  docs.request({ ...EASEL, about: 'How do I mask?' })
  await docs.idle()
  expect(titles()).toEqual(['Basics', 'Colours'])
})

// The addresses differ by scheme, closing slash, .md ending or a redirect. The copy at start/
// links to Colours, which the site has, so the absence of that title also shows that the links of
// the copy were not followed.
it('reads a page once that has several addresses', async () => {
  const { open, titles } = startDocs({
    pages: {
      'https://docs.easel.example/en/start': page(
        'Basics',
        `<a href="http://docs.easel.example/en/masks/">Masks</a> <a href="masks.md">Masks</a>
         <a href="mask">Mask</a> <a href="start/">Start</a>`,
      ),
      'https://docs.easel.example/en/masks/': page('Masks'),
      'https://docs.easel.example/en/masks.md': page('Masks'),
      'https://docs.easel.example/en/mask': () => Response.redirect('http://docs.easel.example/en/masks/'),
      'https://docs.easel.example/en/start/': START,
    },
  })
  const docs = await open()
  docs.request(EASEL)
  await docs.idle()
  expect(titles()).toEqual(['Basics', 'Masks'])
})

// Neither failure may be remembered as an empty result. The clock stands still in this test, so a
// stored one would block the later requests.
it('reads again what was cut off by quitting or asked for without a connection', async () => {
  const quit: { now?(): void } = {}
  const { deps, asked, open, titles } = startDocs({
    pages: {
      'https://docs.easel.example/en/masks': () => {
        // Stops the reader while the page is being fetched, after the start page has already been
        // read.
        quit.now?.()
        return new Response(page('Masks'))
      },
    },
    isOnline: vi.fn(() => true).mockReturnValueOnce(false),
  })
  const docs = await open()
  docs.request(EASEL)
  await docs.idle()
  expect(asked).toEqual([])
  quit.now = docs.stop
  docs.request(EASEL)
  await docs.idle()
  // The one call comes from opening the empty folder. What was read before the stop is not handed
  // on as a pack.
  expect(deps.onPacks).toHaveBeenCalledExactlyOnceWith([])
  quit.now = undefined
  const next = await open()
  next.request(EASEL)
  await next.idle()
  expect(titles()).toContain('Masks')
})

// The tool is installed but not in the list of known tools, so it has no documentation address and
// a search is the only way to one.
it('searches for the documentation of an unknown tool, only while that is allowed', async () => {
  const sharing = { on: false }
  const { deps, asked, state, open, titles } = startDocs({
    searchAllowed: () => sharing.on,
    resolveBundleId: async () => 'com.example.quill',
  })
  const docs = await open()
  docs.request({ name: 'Quill' })
  await docs.idle()
  expect(deps.search).not.toHaveBeenCalled()
  expect(asked).toEqual([])
  sharing.on = true
  // The first request ended without documentation, and that result has to expire before the tool
  // is tried again.
  state.now += FLY_EMPTY_TTL_MS
  docs.request({ name: 'quill' })
  await docs.idle()
  expect(deps.search).toHaveBeenCalledOnce()
  expect(titles()).toContain('Basics')
  // There is no toolId, because only a known tool supplies one.
  expect(deps.onPacks.mock.lastCall?.[0][0]?.app).toEqual({ bundleId: 'com.example.quill' })
})

// In the first row the name matches a known tool, so its id is enough to find the pack by. In the
// second, "easel" is not among the names and nothing is installed, so there is nothing to store a
// pack under.
it.each([
  ['a tool that is known by its name only', [{ ...EASEL, bundleId: undefined }], { toolId: 'easel' }],
  ['a name that belongs to no application', [{ ...EASEL, names: ['easel pro'] }], undefined],
])('reads the documentation of %s only when its pack can be found again', async (_name, tools, app) => {
  const { deps, asked, open } = startDocs({ tools })
  const docs = await open()
  docs.request({ name: 'Easel' })
  await docs.idle()
  expect(deps.onPacks.mock.lastCall?.[0][0]?.app).toEqual(app)
  expect(asked.length > 0).toBe(app !== undefined)
  // The first row has a documentation address already, and the second ends before a search would
  // come.
  expect(deps.search).not.toHaveBeenCalled()
})

// Pages are sorted by which tool they name more often. The label "Keys of Suite Docs" names only
// the other tool, so that link is never fetched. The Colours page has to be fetched to be judged:
// it names Suite Docs twice and Suite Sheets once, so it is left out of the pack.
it('reads of the help that two tools share only the pages that are about the one', async () => {
  const suite = { origin: 'https://suite.example' }
  const sheets = { ...suite, id: 'suite-sheets', name: 'Suite Sheets', names: ['suite sheets'] }
  const tools: KnowledgeTool[] = [
    { ...sheets, docs: { help: 'https://docs.easel.example/en/start' } },
    { ...suite, id: 'suite-docs', name: 'Suite Docs', names: ['suite docs'] },
  ]
  const { asked, open, deps, titles } = startDocs({
    tools,
    pages: {
      'https://docs.easel.example/en/start': page(
        'Suite Sheets',
        `<a href="masks">Formulas</a> <a href="colours">Colours</a> <a href="letters">Keys of Suite Docs</a>`,
      ),
      'https://docs.easel.example/en/masks': page('Formulas', '<p>Open a table in Suite Sheets.</p>'),
      'https://docs.easel.example/en/colours': page(
        'Colours',
        '<p>Suite Docs has them. So has Suite Docs 2, not Suite Sheets.</p>',
      ),
    },
  })
  const docs = await open()
  docs.request({ ...sheets, toolId: sheets.id, about: 'How do I add a formula?' })
  await docs.idle()
  expect(titles()).toEqual(['Suite Sheets', 'Formulas'])
  expect(asked).not.toContain('https://docs.easel.example/en/letters')
  expect(deps.onPacks.mock.lastCall?.[0][0]?.app).toEqual({ ...suite, toolId: 'suite-sheets' })
  docs.request({ ...suite, toolId: 'suite-docs', name: 'Suite Docs' })
  await docs.idle()
  // The ledger and one record for each tool. Both have the same origin, so the toolId has to keep
  // the second from replacing the first.
  expect(readdirSync(deps.folder)).toHaveLength(3)
})

// Only the first request needs resolveBundleId. The second brings its own bundleId, so it can
// succeed if the queue survives the rejection.
it('goes on with the next tool when one fails', async () => {
  const log = vi.fn()
  const { open, titles } = startDocs({
    log,
    resolveBundleId: () => Promise.reject(new Error('no plutil')),
  })
  const docs = await open()
  docs.request({ name: 'Quill' })
  docs.request(EASEL)
  await docs.idle()
  expect(log).toHaveBeenCalledWith('[jarn-atlas] docs on the fly failed for Quill: no plutil')
  expect(titles()).toContain('Basics')
})

// Of the two sources, the one with a plain http address is not passed on.
it('asks the service for nothing but the documentation of a named tool', async () => {
  const sources = [
    { label: 'Keys', url: 'https://docs.easel.example/keys' },
    { label: 'Mirror', url: 'http://mirror.example/' },
  ]
  const callAsUser = vi.fn(async () => ({
    ok: true,
    status: 200,
    body: { success: true, searched: true, sources },
    ms: 1,
  }))
  const search = createDocsSearch(callAsUser)
  expect(await search('Easel 2')).toEqual([sources[0]])
  expect(callAsUser).toHaveBeenCalledExactlyOnceWith(
    'desktop-answer',
    expect.objectContaining({ ask: 'Easel 2 official documentation keyboard shortcuts', mode: 'search' }),
    expect.anything(),
  )
  // This text does not pass for the name of a tool, so nothing is sent: the call count stays at
  // one.
  expect(await search("Ann's letter: draft")).toEqual([])
  expect(callAsUser).toHaveBeenCalledOnce()
})
