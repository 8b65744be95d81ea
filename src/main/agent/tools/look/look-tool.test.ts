/*
 * Checks what the look tool tells the planner about the screen, and what it must keep back. The
 * first tests call the helpers for targets, view state and links directly. The others go through
 * `look`, which builds the tool on fakes of an ordinary Safari page, so that a test overrides only
 * the reads it is about. Many of them compare the whole `out`, so that an extra note or a leaked
 * line fails too.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type { ToolRunContext } from '../../loop/tool-contract.ts'
import { type LookDeps, lookTool } from './look-tool.ts'
import { formatPageLinks } from './page-links.ts'
import { resolveNonIdLookTarget } from './target.ts'
import { viewStateOf } from './view-state.ts'

// `void` matters: the spy is itself a function, and Vitest would call a function returned from
// `beforeEach` as a cleanup.
beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}))

const front = { app: 'Safari', title: 'Tide table', url: 'sea.example/tides' }
/**
 * `t1` is the same page as `front`, so a target that fits both has to give "front" and not the
 * tab.
 */
const tabs = [
  { id: 't1', app: 'Safari', window: 1, title: 'Tide table', active: true },
  { id: 't2', app: 'Safari', window: 1, title: 'Ferries', active: false, url: 'https://sea.example/ferries' },
  { id: 't3', app: 'Google Chrome', window: 1, title: 'Mail', active: false },
  { id: 't4', app: 'Google Chrome', window: 1, title: 'Maps', active: true },
]
const windows = [
  { id: 'w1', app: 'Notes', title: 'Old list', on_screen: false },
  { id: 'w2', app: 'Notes', title: 'Shopping', on_screen: true },
]

// Where several fit, the visible one wins: "chrome" gives the active `t4` and not `t3`, and
// "Notes" gives `w2`, which is on screen. A title can still pick out the hidden `w1`. An address
// may have an extra query, as with `?day=2`, but another path on the same host is no match.
it.each([
  ['safari', 'front'],
  ['ferries', 't2'],
  ['cargo', undefined],
  ['chrome', 't4'],
  ['Notes', 'w2'],
  ['old list', 'w1'],
  ['table', 'front'],
  ['https://sea.example/ferries', 't2'],
  ['https://sea.example/ferries?day=2', 't2'],
  ['sea.example/cargo', undefined],
])('resolves the target %s', (target, id) => {
  expect(resolveNonIdLookTarget(target, { front, tabs, windows })).toBe(id)
})

it('resolves the name of an open app to that app, not to a page in front whose title has the word', () => {
  const page = { app: 'Safari', title: 'Release notes' }
  expect(resolveNonIdLookTarget('Notes', { front: page, tabs, windows })).toBe('w2')
})

// Real cues stand beside prose with similar words. "Last 7 days" on a line of its own is a range,
// while "In the past 3 weeks" within a sentence is not. "Clear filters" has no count and gives
// nothing. Of the addresses only `q=quince` becomes a cue, so an access token is not repeated to
// the planner.
it.each([
  ['Filters (2)\nLast 7 days', '', ['2 filters active', 'range Last 7 days']],
  [
    'In the past 3 weeks the crew sent no messages, because the water had to be filtered by hand first.',
    '',
    [],
  ],
  [
    'No results found for "harbour budget, final version". Try other words or remove your search filters.',
    '',
    ['an empty state ("No results found")'],
  ],
  [
    'No data is ever sold to anyone, as our long policy explains in detail on another page of this site.',
    '',
    [],
  ],
  ['Clear filters\nReset', '', []],
  ['Last 7 days', 'https://a.example/?utm_source=x&access_token=abc', []],
  [
    'No results',
    'https://a.example/?q=quince',
    ['the URL carries q=quince', 'an empty state ("No results")'],
  ],
])('finds the view state of %j', (text, url, cues) => {
  expect(viewStateOf(text, url)).toEqual(cues)
})

it('lists each web address once, under its first usable label', () => {
  const links = [
    ['x', 'https://a.example/'],
    ['Home  page', 'https://a.example/'],
    ['Again', 'https://a.example/'],
    ['Run', 'javascript:1'],
  ] as const
  // The pattern ends right after the first entry, so it also proves that "Again" and the
  // `javascript:` link are left out. The label `x` is passed over, and the double space in `Home
  // page` becomes one.
  expect(formatPageLinks(links.map(([label, url]) => ({ label, url }))).block).toMatch(
    /:\n- Home page -> https:\/\/a\.example\/\]\n$/,
  )
})

/**
 * Runs one look and resolves to its receipt. `app` is both the app in front and the owner of `w2`,
 * the only handle that exists, so one argument changes what either target leads to.
 */
function look(step: object, overrides: Partial<LookDeps>, app = 'Safari', url = front.url) {
  const deps: LookDeps = {
    handles: { get: (id) => (id === 'w2' ? { kind: 'window', app, pid: 7, windowId: 2 } : undefined) },
    probe: {
      front: async () => ({ ...front, app, url }),
      isFront: async () => false,
      windows: async () => [],
      tabs: async () => [],
    },
    frontShows: async (address) => address === 'https://sea.example/tides',
    frontText: async () => ({ text: 'High water at six', cut: [], blank: null }),
    textMarkers: async () => null,
    pageLinks: async () => [],
    getSelectedText: async () => '',
    axFind: async () => [],
    scroll: async () => false,
    inPlace: async () => ({ text: 'Behind' }),
    picture: async () => 'f-12345678',
    askScreenAccess() {},
    pageLoaded: async () => {},
    forgetCachedReads() {},
    ...overrides,
  }
  const context = {
    ask_id: 'a',
    step: { input: {}, ...step },
    situation: {},
    signal: new AbortController().signal,
  }
  return lookTool(deps).run(context as ToolRunContext)
}

// The second selection does not occur in the text of the page, so it must not be reported as
// something selected there.
it.each([
  ['High water', 'High water at six\n(the user has selected: "High water")'],
  ['what is in the field of Jarn', 'High water at six'],
])('with %j selected, returns %j', async (selected, out) => {
  expect(await look({}, { getSelectedText: async () => selected })).toMatchObject({ out })
})

it('removes the sign-in prompt and secrets from the text, and takes no picture when the text is enough', async () => {
  // The prompt goes as a block, from "Sign in to" down to "Continue as Ada", and takes the name
  // and the mail address with it. The password label stays and only the line below it is replaced,
  // so the planner still sees that there is a field.
  const text =
    'Tides\nSign in to sea.example with google.com\nAda Lovelace\nada@example.com\nContinue as Ada\nYour password:\nxK9#mQ2$vL7pR4!wZ\nHigh water'
  const receipt = await look(
    { text: 'high water' },
    { frontText: async () => ({ text, cut: [], blank: null }) },
  )
  // The receipt is compared as a whole, so a picture in `out` or `data` would fail. "high water"
  // is found in spite of its capital letter on the page.
  expect(receipt).toEqual({
    ok: true,
    out: 'Tides\nYour password:\n[hidden-secret]\nHigh water',
    data: { from: 'sea.example/tides' },
  })
})

it('shows names, numbers and prices that fill a line of their own, and hides keys without a label', async () => {
  // These lines mix capitals, digits and signs much as keys do, and have to come through
  // unchanged. The last line of the text has to be hidden although no label stands above it.
  const shown = [
    'Invoice_2026-01_Anna-Lovelace_final.pdf',
    'Ada.Lovelace85@example.com',

    '39,99€/Monat',
    'Invoice#2026-118',
    'Key features',
    'WH-1000XM6/Black',
  ].join('\n')
  const text = `${shown}\nghp_${'a1B2'.repeat(9)}`
  const { out } = await look({}, { frontText: async () => ({ text, cut: [], blank: null }) })
  expect(out).toBe(`${shown}\n[hidden-secret]`)
})

// Empty lines are kept but not counted. Around "ferry" the result has one filled line before the
// hit and four after it, so it reaches from "b" to "€7" and leaves out "a" and "c".
it.each([
  [
    'keeps the empty lines between its lines',
    {},
    '\n \nDear Mara,\n\nSee you at noon.\n\n\nAda\n\n',
    'Dear Mara,\n\nSee you at noon.\n\n\nAda',
  ],
  [
    'hides a password below an empty line',
    {},
    'Your password:\n\nxK9#mQ2$vL7pR4!wZ\n\nHigh water',
    'Your password:\n\n[hidden-secret]\n\nHigh water',
  ],
  [
    'finds the price of a product behind empty lines',
    { find: 'ferry' },
    'a\n\nb\n\nFerry\n\n\nNew\n\n4.5 stars\n\n\n€9\n\n€7\n\nc',
    '(the lines around "ferry":)\nb\n\nFerry\n\n\nNew\n\n4.5 stars\n\n\n€9\n\n€7',
  ],
])('%s', async (_name, input, text, out) => {
  const frontText = async () => ({ text, cut: [], blank: null, whole: true })
  expect(await look({ input }, { frontText })).toMatchObject({ out })
})

it('adds a picture when the text lacks what the step needs, and finds text below the fold', async () => {
  expect((await look({ text: 'the chart' }, {})).out).toContain(
    'does not show "the chart": picture f-12345678',
  )
  // The step has one line break where the page has two. The text still counts as shown, so no
  // picture is needed.
  const frontText = async () => ({ text: 'Dear Mara,\n\nSee you', cut: [], blank: null, whole: true })
  expect((await look({ text: 'Dear Mara,\nSee you' }, { frontText })).out).not.toContain('picture')
  // The front text of the fakes is only "High water at six", so this hit can come from nowhere but
  // the document text.
  const textMarkers = async () => ({ text: 'a\nb\nFerry\nNew\n4.5 stars\n€9\n€7\nc\nd', truncated: false })
  expect((await look({ input: { find: 'ferry' } }, { textMarkers })).out).toBe(
    '(the lines around "ferry":)\nb\nFerry\nNew\n4.5 stars\n€9\n€7',
  )
})

// `cards` is how often the user is asked for screen access. That helps only when the permission is
// missing; when capture is turned off, the look fails without asking.
it.each([
  ['screen_recording', 'needs_permission', 1],
  ['capture_off', 'unreadable', 0],
] as const)('fails without text when the picture is missing for %s', async (none, error, cards) => {
  const askScreenAccess = vi.fn()
  const frontText = () => Promise.reject(new Error('timed out'))
  expect(await look({}, { frontText, askScreenAccess, picture: async () => ({ none }) })).toMatchObject({
    ok: false,
    error,
  })
  expect(askScreenAccess).toHaveBeenCalledTimes(cards)
})

// App, title and address are those of an ordinary page here, so the row alone has to stop the
// look.
it.each([
  ['a private window that only its toolbar marks', { tag: 'button', label: 'Incognito' }],
  [
    'a sign-in page that only its rows name',
    { tag: 'webarea', target: { document: 'https://a.example/login' } },
  ],
])('reads nothing of %s', async (_name, row) => {
  const frontText = async () => ({ text: 'High water', cut: [], blank: null, rows: [row as GuideElement] })
  const receipt = await look({}, { frontText })
  expect(receipt).toMatchObject({ ok: false, data: { picture: 'sensitive' } })
  // The text arrives together with the rows that give the window away, so the tool already holds
  // it and has to drop it.
  expect(receipt.out).not.toContain('High water')
})

// Without the front read there are no rows that could mark a private window. The document text is
// withheld for that reason, although it could be read.
it('gives no document of a browser whose toolbar could not be read', async () => {
  const frontText = () => Promise.reject(new Error('timed out'))
  const textMarkers = async () => ({ text: 'High water', truncated: false })
  expect((await look({ input: { full: true } }, { frontText, textMarkers })).out).not.toContain('High water')
})

it.each([
  [{ full: true }, 'Back\nMug\n€9\nCup\n€9\nJug\n€9\nPot\n€9', 'down down down up up'],
  [{ find: 'jug' }, '(the lines around "jug":)\n€9\nJug\n€9', 'down up'],
])(
  'pages through a browser without a document text for %j, and scrolls back',
  async (input, out, presses) => {
    // Neighbouring screens share one item and the fixed line "Back". The joined text must have
    // each item once and yet keep all four equal "€9" lines, so dropping repeated lines would not
    // do.
    const screens = ['Mug\n€9\nCup\n€9', 'Cup\n€9\nJug\n€9', 'Jug\n€9\nPot\n€9'].map(
      (page) => `Back\n${page}`,
    )
    const pressed: string[] = []
    // The screen stops changing after two presses. The third "down" brings nothing new and so
    // shows the end; it moved nothing, which is why only two "up" follow. A find stops at the
    // screen with the hit, here after one "down".
    const frontText = async () => ({ text: screens[Math.min(pressed.length, 2)]!, cut: [], blank: null })
    const receipt = await look(
      { input },
      { frontText, scroll: async (direction) => pressed.push(direction) > 0 },
    )
    expect([receipt.out, pressed.join(' ')]).toEqual([out, presses])
  },
)

it('pages on when the title changes with the end of loading, and says when the keys had no effect', async () => {
  // The first call gives the bare host as the title and later calls give the real one. Paging must
  // not take that for a change to another page.
  const titles = ['sea.example', 'Tide table']
  const probe = {
    front: async () => ({ ...front, title: titles.length > 1 ? titles.shift()! : titles[0]! }),
    isFront: async () => false,
    windows: async () => [],
    tabs: async () => [],
  }
  // The repeated "Two" is the unchanged screen that ends the paging.
  const texts = ['One', 'Two', 'Two']
  const frontText = async () => ({
    text: texts.length > 1 ? texts.shift()! : texts[0]!,
    cut: [],
    blank: null,
  })
  const input = { full: true }
  const scroll = async () => true
  expect((await look({ input }, { probe, frontText, scroll })).out).toBe('One\nTwo')
  // Here the keys report success but the text stays the same from the first press on. That may
  // mean they went nowhere, so the result has to say that it may lack a part.
  expect((await look({ input }, { scroll })).out).toContain('was cut (text-cap)')
})

it('reads a page once when nothing of it is out of sight, and says what its form holds', async () => {
  const row = { tag: 'combobox', label: 'Crossing', value: 'Morning' } as GuideElement
  const frontText = async () => ({ text: 'Book', cut: [], blank: null, whole: true, rows: [row] })
  // The mock would report success, so only the `whole` mark of the front text keeps the tool from
  // pressing keys.
  const scroll = vi.fn(async () => true)
  const input = { full: true }
  expect((await look({ input }, { frontText, scroll })).out).toBe('Book')
  expect(scroll).not.toHaveBeenCalled()
  // The document text has the label "Crossing" but not the choice made there, so the value is
  // added from the row as a line of its own. The front text above gets no such line.
  const textMarkers = async () => ({ text: 'Book\nCrossing', truncated: false })
  expect((await look({ input }, { frontText, textMarkers })).out).toBe('Book\nCrossing\nCrossing = "Morning"')
})

// The fake `frontShows` confirms the tides address alone. For the other one, the text of the page
// in front must not be returned as if it were the page asked for.
it.each([
  ['https://sea.example/tides', { out: 'High water at six' }],
  ['https://sea.example/ferries', { ok: false, error: 'not_found' }],
])('looks for the page %s in front only', async (target, receipt) => {
  expect(await look({ target }, {})).toMatchObject(receipt)
})

// The app's name comes from the probe for "front" and from the handle for `w2`, so both ways have
// to end in a refusal.
it.each(['front', 'w2'])('reads nothing of a password manager as %s', async (target) => {
  expect(await look({ target }, {}, '1Password')).toMatchObject({ ok: false, data: { picture: 'sensitive' } })
})

it('reads nothing of a sign-in page, and marks a page that only its user can open', async () => {
  const out = async (url: string) => (await look({}, {}, 'Safari', url)).out
  expect(await out('accounts.google.com/signin')).toContain('a sign-in page')
  expect(await out('docs.google.com/document/d/1')).toContain('needs the user to be signed in')
})
