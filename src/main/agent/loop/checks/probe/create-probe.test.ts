/*
 * Drives createProbe with fake readers and real Handles, so that ids are given out and looked up
 * as in use. setUp builds a fresh probe for each case and lets a test replace single readers. The
 * answers separate three outcomes: true for in front, false for known but behind, and null when
 * nothing can be said. The last test covers promptFromTerminalTitle, which needs no probe.
 */
import { expect, test } from 'vitest'
import { Handles, type SessionHandle } from '../../../names/handles.ts'
import { createProbe, HEAD_MAX_SIZE } from './create-probe.ts'
import type { Inventory, ProbeReaders, TerminalTab } from './target-probe.ts'
import { promptFromTerminalTitle } from './terminal-title.ts'

/**
 * The rows stand back to front on purpose: the front window comes last and the front browser
 * window second, so a listing in the right order proves that the probe sorts.
 */
const inventory: Inventory = {
  windows: [
    { id: 30, app: 'Mail', pid: 3, title: 'Drafts', onScreen: false, minimized: true },
    { id: 20, app: 'Notes', pid: 2, title: 'Shopping', onScreen: true, z: 1 },
    { id: 10, app: 'Safari', pid: 1, title: 'Docs', onScreen: true, z: 0 },
  ],
  browsers: [
    { app: 'Safari', pid: 1, window: 1, tabs: [{ index: 0, title: 'Music', selected: true }] },
    {
      app: 'Safari',
      pid: 1,
      window: 0,
      frontmost: true,
      url: 'https://a.test/docs?token=abc',
      tabs: [
        { index: 0, title: 'News' },
        { index: 1, title: 'Docs', selected: true },
      ],
    },
  ],
}

/**
 * The front reading agrees with the inventory's Safari window. readHead returns the path it was
 * given, so a file's head shows how the path was expanded, and home ends in a slash to cover its
 * removal.
 */
function setUp(given: Partial<ProbeReaders> = {}, backgroundRead = false) {
  const handles = new Handles()
  const readers: ProbeReaders = {
    front: async () => ({ app: 'Safari', pid: 1, title: 'Docs', url: 'https://a.test/docs?token=abc' }),
    inventory: async () => inventory,
    screenText: async () => 'front text',
    windowText: async ({ app }, options) => `${app} text${options?.background ? ' from behind' : ''}`,
    termTabs: async () => [],
    stat: async () => null,
    readHead: async (path) => path,
    memoryHas: async () => false,
    ...given,
  }
  return { handles, probe: createProbe(readers, handles, { home: '/Users/me/', backgroundRead }) }
}

// Asking for the front first gives Safari w1, and the listing afterwards must reuse that id. The
// token in the address must not appear in either result.
test('lists front to back with stable ids and masked addresses', async () => {
  const { probe } = setUp()
  expect(await probe.front()).toEqual({ app: 'Safari', title: 'Docs', url: 'a.test/docs', window: 'w1' })
  expect((await probe.windows())?.map(({ id, app }) => `${id} ${app}`)).toEqual([
    'w1 Safari',
    'w2 Notes',
    'w3 Mail',
  ])
  expect((await probe.tabs())?.map(({ title, url }) => url ?? title)).toEqual([
    'a.test/docs',
    'News',
    'Music',
  ])
})

// 'Shopping' and 'Music' exist behind the front, hence false. 'w99' has the form of an id that was
// never given out, and the http address differs in scheme from the open https one, hence null.
test.each([
  ['front', null],
  ['w99', null],
  ['Nothing like it', null],
  ['safari', true],
  ['https://A.test/docs/', true],
  ['http://a.test/docs', null],
  ['Shopping', false],
  ['Music', false],
])('the target %j is in front: %s', async (target, inFront) => {
  expect(await setUp().probe.isFront(target)).toBe(inFront)
})

// Window 0 now holds News at 0 and Docs, selected, at 1. A title or address that is still shown
// finds the tab wherever it moved. 'Shop' is shown nowhere, so only its old place can identify it,
// and that holds only while the tab count is still 2.
test.each([
  ['moved', { title: 'Docs' }, true],
  ['was renamed', { title: 'Loading', url: 'https://a.test/docs' }, true],
  ['is not selected', { title: 'News' }, false],
  ['shows another page', { title: 'Shop', tab: 1, tabCount: 2, url: 'https://shop.test/' }, true],
  ['was closed', { title: 'Shop', tab: 1, tabCount: 3 }, false],
  ['shows another page and is not selected', { title: 'Shop', tab: 0, tabCount: 2 }, false],
  ['is in the window behind', { title: 'Music', tab: 1, tabCount: 2 }, false],
])('judges a tab that %s', async (_, remembered, inFront) => {
  const { probe, handles } = setUp()
  const id = handles.idFor('t', { kind: 'tab', app: 'Safari', pid: 1, window: 0, tab: 0, ...remembered })
  expect(await probe.isFront(id)).toBe(inFront)
})

// The ids are taken while both tabs are called Shop. When the first becomes Basket, one Shop is
// left, and it must not be mistaken for the tab that was in front.
test('tells two tabs of one title apart after a link was pressed in the one in front', async () => {
  const shown = (title: string) => {
    const tabs = [
      { index: 0, title, selected: true },
      { index: 1, title: 'Shop' },
    ]
    return { windows: [], browsers: [{ app: 'Safari', pid: 1, window: 0, frontmost: true, tabs }] }
  }
  let now = shown('Shop')
  const { probe } = setUp({ inventory: async () => now })
  const ids = (await probe.tabs())!.map(({ id }) => id)
  const areInFront = () => Promise.all(ids.map((id) => probe.isFront(id)))
  expect(await areInFront()).toEqual([true, false])
  now = shown('Basket')
  expect(await areInFront()).toEqual([true, false])
})

// The tty decides when the terminal shows one, with or without /dev/. Position counts only when no
// tty is shown at all: if another tty shows at the same place, the answer is false.
test.each<[string, Partial<SessionHandle>, Partial<TerminalTab>, boolean | null]>([
  ['its tty is selected', {}, { tty: 'ttys001' }, true],
  ['its window is behind', {}, { tty: 'ttys001', window: 1 }, false],
  ['only other ttys show', { window: 0, tab: 0 }, { tty: 'ttys002' }, false],
  ['no tty shows', {}, {}, null],
  ['no tty shows, but its position is selected', { window: 0, tab: 0 }, {}, true],
])('judges a session when %s', async (_, position, tab, inFront) => {
  const { probe, handles } = setUp({
    front: async () => ({ app: 'Terminal', pid: 5 }),
    termTabs: async () => [{ app: 'Terminal', pid: 5, window: 0, tab: 0, selected: true, ...tab }],
  })
  const id = handles.idFor('s', {
    kind: 'session',
    app: 'Terminal',
    pid: 5,
    tty: '/dev/ttys001',
    ...position,
  })
  expect(await probe.isFront(id)).toBe(inFront)
})

// Notes is visible behind Safari and can be read once background reading is on. Mail is minimized,
// so it stays unread even then.
test.each([
  ['Safari', false, 'front text'],
  ['Notes', false, null],
  ['Notes', true, 'Notes text from behind'],
  ['Mail', true, null],
])('the text of %s with background reading %s is %j', async (target, backgroundRead, text) => {
  expect(await setUp({}, backgroundRead).probe.text(target)).toBe(text)
})

// 'Notes' is an app of its own and also part of the front page's title; the app must win.
// 'Release' fits only the title, so it means the front.
test('reads the app that was named, not a page whose title mentions it', async () => {
  const browsers = [
    { app: 'Safari', pid: 1, window: 0, tabs: [{ index: 0, title: 'Release notes', selected: true }] },
  ]
  const { probe } = setUp(
    {
      front: async () => ({ app: 'Safari', pid: 1, title: 'Release notes' }),
      inventory: async () => ({ ...inventory, browsers }),
    },
    true,
  )
  expect([await probe.text('Notes'), await probe.text('Release')]).toEqual([
    'Notes text from behind',
    'front text',
  ])
})

test('reads the focused field only for the target in front', async () => {
  const { probe } = setUp({ fieldText: async () => 'draft' })
  expect([await probe.fieldText?.('Safari'), await probe.fieldText?.('Notes')]).toEqual(['draft', null])
})

// A missing file is a firm answer, while one that cannot be examined gives null. A file over the
// size limit exists but comes without a head.
test.each<[ProbeReaders['stat'], object | null]>([
  [async () => ({ size: 1, mtimeMs: 7 }), { exists: true, mtime_ms: 7, head: '/Users/me/a.txt' }],
  [async () => ({ size: HEAD_MAX_SIZE + 1, mtimeMs: 7 }), { exists: true, mtime_ms: 7 }],
  [async () => null, { exists: false }],
  [() => Promise.reject(new Error('EACCES')), null],
])('tells a small, a large, a missing and an unreadable file apart (%#)', async (stat, file) => {
  expect(await setUp({ stat }).probe.file('~/a.txt')).toEqual(file)
})

// Options and the window size are cut from a prompt. An option alone, a shell substitution, a very
// short prompt and a word that merely begins like the command show none.
test.each([
  ['site — codex --full-auto fix the login bug — 80×24', 'fix the login bug'],
  ['site — claude --continue', undefined],
  ['claude "$(cat prompt.txt)"', undefined],
  ['codex hi — 80x24', undefined],
  ['claudette writes a letter', undefined],
])('the terminal title %j shows the prompt %j', (title, prompt) => {
  expect(promptFromTerminalTitle(title)).toBe(prompt)
})
