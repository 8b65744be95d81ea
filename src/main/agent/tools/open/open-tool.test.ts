/*
 * Checks which system calls the open tool makes for a target and what its receipt says, without
 * touching a real desktop. Fake deps note their calls in a list, and a helper returns that list
 * together with the receipt, so one assertion covers both. The tables after the main suite call
 * the tab focusing, the desktop links and the reading of the landed address directly.
 */
import { describe, expect, it, vi } from 'vitest'
import { loopStep } from '../../../../shared/loop/plan/builders.testing.ts'
import type { HandleRecord } from '../../names/handles.ts'
import { desktop } from '../../situation/desktop.testing.ts'
import type { OpenDeps } from './deps.ts'
import { desktopAppLinkFor } from './desktop-links.ts'
import { focusHandle } from './focus-handle.ts'
import { readLandedUrl } from './landed-url.ts'
import { openTool } from './open-tool.ts'

/**
 * The "dogs" case differs from this address in the query alone, which shows that an equal path is
 * not enough to reuse a tab.
 */
const searchTab = {
  kind: 'tab',
  app: 'Safari',
  pid: 7,
  window: 0,
  tab: 4,
  title: 'cats - Search',
  url: 'https://search.example.com/find?q=cats',
} as const
/**
 * The tool finds an id in the Situation and then looks up its handle here. "w9" has no entry,
 * hence its "stale_id".
 */
const HANDLES: Record<string, HandleRecord> = {
  w2: { kind: 'window', app: 'Notes', pid: 8, windowId: 20 },
  t5: searchTab,
}

function fakeDeps(given: Partial<OpenDeps> = {}) {
  const calls: string[] = []
  // Only the first argument is noted: raising pid 8 with window 20 reads "raiseWindow 8", and
  // `openWith` shows the app but not the path.
  const noting = (name: string) => async (first: unknown) => {
    calls.push(`${name} ${first}`)
    return { ok: true }
  }
  // `given` is spread last, so an override replaces the noting version and leaves no entry in
  // `calls`. That is why a failed `raiseWindow` is missing from the expected lists.
  const deps: OpenDeps = {
    raiseWindow: noting('raiseWindow'),
    focusTab: noting('focusTab'),
    activateApp: noting('activateApp'),
    openApp: noting('openApp'),
    openUrl: noting('openUrl'),
    openLink: noting('openLink'),
    openPath: noting('openPath'),
    openWith: noting('openWith'),
    tileWindow: async () => ({ ok: true }),
    // A running app thus gets no second window by default, which the "no_new_window" case relies
    // on.
    newWindow: async () => false,
    landedUrl: async () => null,
    frontTabShows: async () => null,
    frontApp: async () => 'Safari',
    frontTitle: async () => 'GitHub',
    // A dot in the path marks a file here, so "~/will.pdf" does not fall back to Finder.
    isDirectory: async (path) => !path.includes('.'),
    worldTarget: (id) => (id === 'repo:harbor' ? { path: '/code/harbor' } : null),
    invalidate() {},
    fileManager: 'Finder',
    ...given,
  }
  return { deps, calls }
}

/**
 * `input` goes into the step and `said` into the ask; every other option overrides a dep.
 */
async function open(
  target: string,
  { input = {}, said = 'open it', ...given }: Partial<OpenDeps> & { input?: object; said?: string } = {},
) {
  const { deps, calls } = fakeDeps(given)
  const tool = openTool({
    searchUrl: async () => undefined,
    openDeps: () => deps,
    closing: { isAnswered: () => false, close: async () => ({ ok: false }) },
    handles: { get: (id) => HANDLES[id] },
    probe: {
      tabs: async () => [
        { id: 't5', app: 'Safari', window: 0, title: '', active: true, url: 'https://since.test/' },
      ],
    },
    installedApps: async () => ['Linear.app'],
    findProject: async (name) => (name === 'harbor api' ? '/code/harbor-api' : null),
    // Resolving at once lets the polling loops run through all their reads without real waiting.
    sleep: async () => {},
  })
  const receipt = await tool.run({
    ask_id: 'ask',
    step: loopStep('open', { target, input: { ...input } }),
    situation: desktop(said),
    signal: new AbortController().signal,
    saveArtifact: async () => 'a-ask-1',
    batch: [],
  })
  return { ...receipt, calls }
}

/**
 * The tool has branches of its own for "on-another-desktop" and "tab_gone"; "helper-failed" stands
 * for any other error.
 */
const failing = async () => ({ ok: false, error: 'helper-failed' })
const elsewhere = async () => ({ ok: false, error: 'on-another-desktop' })
const gone = async () => ({ ok: false, error: 'tab_gone' })

describe('the open tool', () => {
  // Some rows differ only in what the step names. "Notes" on another desktop may still be
  // activated, because the app itself was asked for, and t5 with Firefox loads its address anew,
  // because that tab belongs to Safari. In "100%.txt" the stray percent sign must survive the
  // decoding instead of throwing.
  it.each([
    ['Notes', {}, ['raiseWindow 8']],
    ['Notes', { raiseWindow: failing }, ['activateApp Notes']],
    ['Notes', { raiseWindow: elsewhere }, ['activateApp Notes']],
    [searchTab.url, {}, ['focusTab 7']],
    [searchTab.url, { focusTab: gone }, [`openUrl ${searchTab.url}`]],
    ['https://search.example.com/find?q=dogs', {}, ['openUrl https://search.example.com/find?q=dogs']],
    ['https://linear.app/acme/issue/A-1', {}, ['openLink linear://acme/issue/A-1']],
    ['https://linear.app/acme', { openLink: failing }, ['openUrl https://linear.app/acme']],
    ['https://linear.app/acme', { said: 'open Linear in the browser' }, ['openUrl https://linear.app/acme']],
    ['https://a.test/', { frontTabShows: async () => ({ app: 'Firefox', url: 'https://a.test/' }) }, []],
    ['https://since.test', {}, ['focusTab 7']],
    ['https://search.example.com', { input: { follow: true } }, ['openUrl https://search.example.com']],
    ['localhost:3000', {}, ['openUrl http://localhost:3000']],
    ['localhost:3000?debug=1', {}, ['openUrl http://localhost:3000?debug=1']],
    ['mailto:ada@example.com', {}, ['openLink mailto:ada@example.com']],
    ['tel:5551234', {}, ['openLink tel:5551234']],
    ['tel:+49 30 5551234', {}, ['openLink tel:+49 30 5551234']],
    ['mailto:a@b.test?subject=Hi there', {}, ['openLink mailto:a@b.test?subject=Hi there']],
    ['file:///tmp/a%20b.txt', {}, ['openPath /tmp/a b.txt']],
    ['file:///tmp/100%.txt', {}, ['openPath /tmp/100%.txt']],
    ['file:///C:/Users/Ada/a.txt', {}, ['openPath C:/Users/Ada/a.txt']],
    ['t5', { input: { app: 'Safari' } }, ['focusTab 7']],
    ['t5', { input: { app: 'Firefox' } }, [`openUrl ${searchTab.url}`]],
    ['t5', { input: { new: true } }, [`openUrl ${searchTab.url}`]],
    ['~/lease.pdf', { input: { app: 'Books' } }, ['openWith Books']],
    ['vs code', {}, ['openApp Visual Studio Code']],
    ['harbor api', { input: { app: 'Cursor' } }, ['openWith Cursor']],
  ])('opens %s (%j) with %j', async (target, options, calls) => {
    // `toMatchObject` allows further receipt fields but compares the whole `calls` array, so an
    // extra call fails the case too.
    expect(await open(target, options)).toMatchObject({ ok: true, calls })
  })

  // A mail counts as a draft even without a body, while a message needs at least one character
  // after "body=" or "text=".
  it.each([
    ['mailto:ada@example.com?body=Hi', 'Opened a mail for you to send'],
    ['mailto:ada@example.com', 'Opened a mail for you to send'],
    ['sms:+15551234&body=I am late', 'Opened a message for you to send'],
    ['whatsapp://send?phone=15551234&text=Late', 'Opened a message for you to send'],
    ['sms:+15551234', undefined],
    ['whatsapp://send?phone=15551234&text=', undefined],
    ['slack://channel?team=T1&id=C2', undefined],
  ])('says of the link %s: %s', async (link, report) => {
    expect((await open(link)).data?.report).toBe(report)
  })

  it.each([
    ['w9', 'stale_id'],
    ['GitHub', 'ambiguous'],
    ['repo:harbor', 'is_folder'],
    ['repo:other', 'not_openable'],
    [' ', 'no_target'],
  ])('opens nothing for %j and reports %s', async (target, error) => {
    expect(await open(target)).toMatchObject({ ok: false, error, calls: [] })
  })

  // The target is the id "w2" and not the app's name, so activating Notes would not be what was
  // asked.
  it('says where a window is that the step names, and brings no other one forward', async () => {
    expect(await open('w2', { raiseWindow: elsewhere })).toMatchObject({
      ok: false,
      out: expect.stringContaining('is on another desktop'),
      calls: [],
    })
  })

  // The front stays Safari with the title "GitHub" through all reads, so neither a new app nor the
  // name "will" turns up. `toEqual` also rules out an `app` or `cold` field.
  it('does not name an app for a file when the front never changed', async () => {
    expect((await open('~/will.pdf')).data).toEqual({ path: '~/will.pdf', unread: true })
  })

  it('tiles what it opened, and still succeeds when the tiling fails', async () => {
    const input = { tile: 'full' }
    expect((await open('Notes', { input })).data?.tiled).toBe('maximize')
    expect(await open('Notes', { input, tileWindow: failing })).toMatchObject({
      ok: true,
      out: expect.stringContaining('could not be placed'),
    })
  })

  // The same tiling failure that only adds a remark above becomes an error through `mustTile`.
  it('fails when placing the window, or a new window, was the whole purpose and did not happen', async () => {
    const input = { tile: 'left', mustTile: true }
    expect((await open('Notes', { input, tileWindow: failing })).error).toBe('tile_failed')
    expect((await open('Notes', { input: { new: true } })).error).toBe('no_new_window')
  })
})

// Both titles in the first row contain "inbox", but only the second equals it when case is
// ignored, so the bridge focuses index 1. Two equal titles leave the choice to the handle's own
// position.
it.each([
  [['Inbox rules', 'inbox'], ['bridge 1']],
  [['Inbox', 'Inbox'], ['focusTab 7']],
])('focuses the tab "Inbox" among the bridge tabs %j with %j', async (titles, expected) => {
  const { deps, calls } = fakeDeps({
    browserBridge: {
      list_tabs: async () => ({
        connected: true,
        tabs: titles.map((title, at) => ({ tabId: `${at}`, title })),
      }),
      // `push` returns the new length, which is at least 1, so this notes the call and reports
      // success at once.
      focus_tab: async (tabId) => ({ ok: calls.push(`bridge ${tabId}`) > 0 }),
    },
  })
  await focusHandle({ ...searchTab, title: 'Inbox' }, deps)
  expect(calls).toEqual(expected)
})

const PAGE_ID = '0123456789abcdef0123456789abcdef'

// The third column replaces the default app list. Without Spotify in it, a track address gives no
// link, and "notzoom.us" guards against matching the mere end of a host name.
it.each<[string, string | undefined, string[]?]>([
  [`www.notion.so/acme/Plan-${PAGE_ID}?v=1`, `notion://www.notion.so/${PAGE_ID}`],
  ['https://notion.so/pricing', undefined],
  ['https://figma.com/files/recent', 'Figma'],
  ['https://acme.zoom.us/j/123?pwd=a%26b', 'zoommtg://zoom.us/join?confno=123&pwd=a%26b'],
  ['https://notzoom.us/j/123', undefined],
  ['https://app.slack.com/client/T1/C2', 'slack://channel?team=T1&id=C2'],
  ['https://open.spotify.com/track/x1', undefined],
  ['https://open.spotify.com/search/daft%20punk/tracks', 'spotify:search:daft%20punk', ['Spotify']],
  ['https://open.spotify.com/intl-de/track/x1?si=2', 'spotify:track:x1', ['Spotify']],
])(
  'maps %s to the desktop link %s',
  (address, expected, apps = ['Notion.app', 'Figma.exe', 'zoom.us', 'Slack']) => {
    const link = desktopAppLinkFor(address, apps)
    expect(link?.kind === 'link' ? link.url : link?.app).toBe(expected)
  },
)

it.each([
  ['https://a.test', ['https://a.test/', 'https://b.test'], 'https://a.test/', 1],
  [
    'docs.new',
    ['https://old.test', 'https://docs.google.com/document/create', '', 'https://d.test/1'],
    'https://d.test/1',
    4,
  ],
  ['docs.new', ['', 'about:blank', 'https://d.test/1'], null, 2],
])('reads where %s landed from %j', async (asked, seen, expected, reads) => {
  const read = vi.fn(async () => seen.shift())
  expect(await readLandedUrl(read, asked, async () => {}, { beforeUrl: 'old.test/' })).toBe(expected)
  expect(read).toHaveBeenCalledTimes(reads)
})
