/*
 * Checks the editor's draft logic without any interface: reading links, applying actions, judging
 * a draft and working out what to save. Most cases start from one saved workspace and run actions
 * through the reducer. The last one checks the line shown after a capture.
 */
import { expect, it } from 'vitest'
import { MAX_TABS, type SavedWorkspace } from '../../../../shared/workspaces/workspaces.ts'
import {
  draftFrom,
  draftPatch,
  draftProblem,
  type EditorAction,
  editorReducer,
  newTerminalProblem,
  normalizeTabUrl,
} from './draft.ts'
import { recaptureLine } from './lines.ts'

/**
 * The first tab spells its browser in lower case, unlike the app, so the tests show that names are
 * matched without regard to case. Safari has a tab but no app.
 */
const SHOP = {
  id: 'shop',
  name: 'Shop',
  apps: [
    { name: 'Google Chrome', bundle: '', role: 'browser', windows: [] },
    { name: 'Notes', bundle: '', role: 'app', windows: [] },
    { name: 'iTerm', bundle: '', role: 'terminal', windows: [] },
  ],
  tabs: [
    { browser: 'google chrome', url: 'https://shop.test/' },
    { browser: 'Safari', url: 'https://news.test/' },
  ],
  terminals: [{ app: 'iTerm', cwd: '/work/shop', command: 'npm', window: 2 }],
} as unknown as SavedWorkspace

const edited = (...actions: EditorAction[]) => actions.reduce(editorReducer, draftFrom(SHOP))
const patchAfter = (...actions: EditorAction[]) => draftPatch(SHOP, edited(...actions))

it.each([
  ['shop.test', 'https://shop.test/'],
  ['localhost', 'https://localhost/'],
  ['http://localhost:3000/a', 'http://localhost:3000/a'],
  ['localhost:3000', ''],
  ['shop', ''],
  ['file:///etc/passwd', ''],
  [' ', ''],
])('reads the typed link %j as %j', (typed, url) => {
  expect(normalizeTabUrl(typed)).toBe(url)
})

it('removes a browser with its tabs and a terminal app with its terminals, and nothing with another app', () => {
  // Only the Safari tab is left, since the other one belongs to the removed browser.
  expect(edited({ type: 'remove-app', index: 0 }).tabs).toEqual([SHOP.tabs[1]])
  expect(edited({ type: 'remove-app', index: 2 }).terminals).toEqual([])
  expect(edited({ type: 'remove-app', index: 1 })).toMatchObject({
    tabs: SHOP.tabs,
    terminals: SHOP.terminals,
  })
})

it('sends only what has changed', () => {
  expect(patchAfter({ type: 'move-app', index: 1, dir: -1 })).toEqual({
    fields: ['apps'],
    patch: { apps: ['Notes', 'Google Chrome', 'iTerm'] },
  })
  // The spaces around the name are dropped before comparing, and the first tab has no neighbour to
  // swap with, so nothing counts as changed.
  expect(
    patchAfter({ type: 'rename', name: ' Shop ' }, { type: 'move-tab', index: 0, dir: -1 }).fields,
  ).toEqual([])
  const added = patchAfter(
    { type: 'add-tab', url: 'maps.test' },
    { type: 'add-terminal', cwd: '/work/garden/', command: 'rm -rf' },
  )
  expect(added.patch.tabs?.at(-1)).toEqual({ browser: 'Google Chrome', url: 'https://maps.test/' })
  // The last slash goes, the command is not an accepted one and becomes empty, and the window is
  // taken from the terminal before.
  expect(added.patch.terminals?.at(-1)).toEqual({ app: 'iTerm', cwd: '/work/garden', command: '', window: 2 })
})

it('gives a link to the browser of the workspace, and without one to whichever is open', () => {
  const link = { type: 'add-tab', url: 'maps.test' } as const
  const browsersOf = (saved: Partial<SavedWorkspace>) =>
    editorReducer(draftFrom({ ...SHOP, ...saved }), link).tabs.map(({ browser }) => browser)
  expect(browsersOf({ tabs: [] })).toEqual(['Google Chrome'])
  // Without a browser among the apps, the new link takes the browser of the first tab.
  expect(browsersOf({ apps: [], tabs: SHOP.tabs.slice(1) })).toEqual(['Safari', 'Safari'])
  expect(browsersOf({ apps: [], tabs: [] })).toEqual([''])
})

it('adds no duplicate, nothing invalid and nothing beyond the limit', () => {
  // 40 links on top of the 2 saved ones go past the limit, and the surplus is ignored.
  const full = edited(
    ...Array.from({ length: 40 }, (_, at) => ({ type: 'add-tab', url: `${at}.test` }) as const),
  )
  expect(full.tabs).toHaveLength(MAX_TABS)
  const draft = draftFrom(SHOP)
  // A link that is already there, one that is no address and one of another scheme. toBe asks for
  // the very same object, because the tab list tells a refused link by it.
  for (const url of ['shop.test', 'shop', 'mailto:a@b.test'])
    expect(editorReducer(draft, { type: 'add-tab', url })).toBe(draft)
  // In turn: not absolute, forbidden characters, already there once its last slash is gone, and
  // fine.
  expect(['work', '/a; rm', '/work/shop/', '/work/new'].map((cwd) => newTerminalProblem(cwd, draft))).toEqual(
    [
      'Type an absolute folder path, letters, digits, dots and dashes only.',
      'Type an absolute folder path, letters, digits, dots and dashes only.',
      'That folder is already here.',
      '',
    ],
  )
})

// Each change breaks one rule, and the last, empty one shows that the plain draft passes.
it.each([
  [{ name: ' ' }, 'Give it a name.'],
  [{ apps: [], tabs: [], terminals: [] }, 'Keep at least one app, tab or terminal.'],
  [{ tabs: [{ browser: '', url: 'shop' }] }, 'One of the tab links is not a web address.'],
  [{}, ''],
])('judges a draft with %j', (change, problem) => {
  expect(draftProblem({ ...draftFrom(SHOP), ...change })).toBe(problem)
})

it('says which apps a capture did not find', () => {
  const reply = {
    ok: true,
    windows: 2,
    displays: 1,
    missing: ['', 'Notes'],
    windowless: [],
    workspace: SHOP,
  } as const
  // The empty name in the missing list is left out of the sentence.
  expect(recaptureLine({ ...reply, missing: [...reply.missing] } as never)).toBe(
    'Captured 2 windows on 1 display. Notes not on screen, kept as saved.',
  )
  expect(recaptureLine()).toBe('Could not read the layout. Try again.')
})
