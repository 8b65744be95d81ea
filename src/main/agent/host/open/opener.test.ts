/*
 * Exercises the opener against fakes of the system, the apps, the network and the input, and
 * compares the effects that the fakes recorded with the expected ones. fakeMac keeps the address
 * in front, the time of the last press and the list of effects in shared variables, so a page
 * opened by one call is the page that the next call finds. Its user object changes the address and
 * the press time without the opener's knowledge. The document cases use real files in a temporary
 * folder, and the Windows cases build smaller fakes of their own.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join, posix } from 'node:path'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { NULL_LOOP_OS } from '../../loop/os/loop-os.ts'
import { createAskFootprints } from '../live/footprints.ts'
import type { OpenerDeps } from './deps.ts'
import { createOpener } from './opener.ts'

// One table below fakes Date, and this restores the real clock even after a case that failed.
afterEach(() => void vi.useRealTimers())

/** A Mac with a browser in front. `navigates` is how its front tab takes the navigate script. */
function fakeMac(
  homeFolder = '/Users/ada',
  navigates: 'yes' | 'MOVED' | 'stuck' = 'yes',
  front = { name: 'Safari' },
  unreachable: Record<string, string> = {},
  loadsSlowly = false,
) {
  // Effects in the order in which they happened. Reads leave no entry.
  const opened: string[] = []
  // Copied now because pasteText renames `front`: openExternalUrl must go on reporting the browser
  // after the user has switched to the chat.
  const browser = front.name
  // One address for every read, whichever app is asked about. It starts on the user's own page,
  // which the opener has not loaded, so a first open gets a new tab.
  let frontUrl = 'https://mail.test/'
  // A minute before the fake was made, and so earlier than the pages that the opener loads.
  // Undefined stands for a system that cannot tell.
  let pressedAt: number | undefined = Date.now() - 60_000
  // push returns the new length, which is at least 1, so this records an effect and answers true
  // in one expression.
  const note = async (what: string) => opened.push(what) > 0
  const deps = {
    os: { name: 'darwin', homeFolder, path: posix, openPath: note },
    loopOs: {
      ...NULL_LOOP_OS,
      platform: 'darwin',
      activate: async () => true,
      openLink: note,
      openWith: (app: string) => note(`with ${app}`),
      // Stands in for the navigate script, which gets the new address first and the old one
      // second. 'MOVED' is not OK, so navigate fails at once. 'stuck' answers OK with the old
      // address still in front, so awaitLanding reads it 16 times and returns null. The newline
      // after OK is there because navigate trims the answer before it compares.
      async osa(_lines: string[], [url]: [string]) {
        if (navigates === 'MOVED') return navigates
        if (navigates === 'yes' && (await note(`same tab ${url}`))) frontUrl = url
        return 'OK\n'
      },
    },
    apps: {
      focusGuard: { intendedRaise() {} },
      isJarnApp: () => false,
      desktopInventory: async () => ({ windows: [{ id: 1 }] }),
      getFrontmostAppInfo: async () => front,
      frontmostBrowserUrl: async () => frontUrl,
      // The focusTab tests depend on these numbers: pid 7, window 0, and tabs whose indexes are 3
      // and 4 rather than 0 and 1.
      browserWindows: async () => [
        {
          pid: 7,
          window: 0,
          url: 'https://mail.test/',
          tabs: [
            { index: 3, title: 'Mail', selected: true },
            { index: 4, title: 'News' },
          ],
        },
      ],
      focusBrowserTab: async (_pid: number, _window: number, tab: number) => ({
        ok: await note(`tab ${tab}`),
      }),
      invalidateBrowserUrlCache() {},
      resolveOpenBrowser: async () => browser,
      async openExternalUrl(url: string) {
        // A slow page is recorded as opened while the old address stays in front.
        if (!loadsSlowly) frontUrl = url
        return { ok: await note(`new tab ${url}`), app: browser }
      },
    },
    network: {
      isOnline: () => true,
      // A failed request carries its code in `cause`, as Node's fetch reports it. Addresses are
      // matched exactly, so the keys of `unreachable` are origins with their closing slash, and an
      // address without a key answers.
      async fetch(address: string) {
        const code = unreachable[address]
        if (code) throw Object.assign(new TypeError('fetch failed'), { cause: { code } })
        return new Response()
      },
    },
    input: {
      pressKeyComboOpen: async (chord: string) => ({ ok: await note(chord) }),
      // Changes the object that getFrontmostAppInfo hands out, so the check that typeAddress makes
      // before Return finds another app.
      async pasteText() {
        // The user switches to a chat.
        front.name = 'Chat'
        return { ok: await note('paste') }
      },
    },
    world: { defaultEditor: () => 'Zed' },
    isBlockedPath: (path: string) => path.startsWith(join(homeFolder, 'Private')),
    // Keeps undefined as it is, which loadInFrontTab counts as a press just now.
    pressIdle: async () => pressedAt && Date.now() - pressedAt,
    // Resolves at once, so the polls for a landed page take no real time.
    sleep: async () => {},
  } as unknown as OpenerDeps
  const footprints = createAskFootprints()
  const user = {
    presses() {
      pressedAt = Date.now()
    },
    pressesUntold() {
      pressedAt = undefined
    },
    goesTo(url: string) {
      frontUrl = url
    },
  }
  // biome-ignore lint/nursery/noMisusedPromises: an object, which Biome mistakes for the result of its async method
  return { ...createOpener(deps, footprints), footprints, opened, user }
}

describe('a second page', () => {
  it.each([
    ['of the same ask replaces the first', 'first', {}, 'yes', 'same tab'],
    ['of another ask gets a tab of its own', 'second', {}, 'yes', 'new tab'],
    ['of another ask that follows on replaces the first', 'second', { follow: true }, 'yes', 'same tab'],
    [
      'that follows on from the page in front replaces it',
      'second',
      { follow: true, followed: 'shop.test/a' },
      'yes',
      'same tab',
    ],
    [
      'that follows on from a page the user has left gets a tab of its own',
      'second',
      { follow: true, followed: 'mail.test' },
      'yes',
      'new tab',
    ],
    ['for another browser gets a tab of its own', 'first', { browser: 'chrome' }, 'yes', 'new tab'],
    ['gets a new tab when the user changed the tab', 'first', {}, 'MOVED', 'new tab'],
    ['gets a new tab when the old page stays', 'first', {}, 'stuck', 'new tab'],
  ] as const)('%s', async (_name, askId, options, navigates, where) => {
    // Both calls share one page opener, so the load noted by the first bears on the second. With
    // `followed` as 'shop.test/a' the redacted front address is the same and `follow` holds; with
    // 'mail.test' it differs, so the ask counts as unrelated. 'chrome' names another browser than
    // Safari, which rules out the front tab before any script runs.
    const { openDeps, opened } = fakeMac(undefined, navigates)
    await openDeps('first').openUrl('https://shop.test/a')
    await openDeps(askId).openUrl('https://shop.test/b', options)
    expect(opened).toEqual(['new tab https://shop.test/a', `${where} https://shop.test/b`])
  })

  it.each([
    ['nothing has looked at the first', { mayLoadPage: true }],
    ['a computer step may have written in the first', { writtenAt: Infinity }],
  ])('gets a tab of its own when %s', async (_name, footprint) => {
    const { openDeps, opened, footprints } = fakeMac()
    await openDeps('ask').openUrl('https://shop.test/a')
    // Changes the ask's live footprint, which the opener reads too. Both cases come to the same:
    // mayLoadPage makes loadInFrontTab use Infinity as the time of writing, just as `writtenAt:
    // Infinity` does, and that is later than any load.
    Object.assign(footprints.of('ask'), footprint)
    await openDeps('ask').openUrl('https://shop.test/b')
    expect(opened.at(-1)).toBe('new tab https://shop.test/b')
  })

  // The callback runs between the two opens, when the first page is already a second old. What
  // counts is whether the last press came after the page in front was loaded.
  it.each<[string, 'same tab' | 'new tab', (mac: ReturnType<typeof fakeMac>) => unknown]>([
    ['nobody has pressed anything in the first', 'same tab', () => {}],
    ['the user may have written in the first', 'new tab', ({ user }) => user.presses()],
    ['nothing tells whether they have', 'new tab', ({ user }) => user.pressesUntold()],
    [
      'the first was asked for once more after they wrote',
      'new tab',
      ({ user, openDeps }) => {
        // The repeated open finds its page in front already and returns no loadedAt, so the time
        // of loading is not renewed. With the load at 0 ms, the press at 1000 and this open at
        // 2000, the press still counts as later than the load.
        user.presses()
        vi.advanceTimersByTime(1000)
        return openDeps('ask').openUrl('https://shop.test/a', { follow: true })
      },
    ],
    [
      'the form in which they wrote has changed its address',
      'new tab',
      ({ user }) => {
        user.presses()
        // The address is no longer the one noted at the load, yet what was written in the form
        // could still be lost.
        user.goesTo('https://shop.test/a#step-2')
      },
    ],
    [
      'nobody has pressed anything in the page that followed',
      'same tab',
      async ({ user, openDeps }) => {
        user.presses()
        // Puts the load of the next page after the press: pressed at 1000 ms, loaded at 2000,
        // replaced at 3000.
        vi.advanceTimersByTime(1000)
        await openDeps('ask').openUrl('https://news.test/')
        vi.advanceTimersByTime(1000)
      },
    ],
    [
      'they have opened an empty tab',
      'same tab',
      ({ user }) => {
        // An empty tab holds nothing to lose, so this press does not keep it from being used.
        user.presses()
        user.goesTo('about:blank')
      },
    ],
  ])('when %s, opens in the %s', async (_when, where, happens) => {
    // Only Date is faked. It stands still between the advances, so the times compared are exact,
    // while real timers go on firing.
    vi.useFakeTimers({ toFake: ['Date'] })
    // A follow-up must not override what the user may have written, so both values of `follow`
    // have to give the same result, each on a fresh Mac.
    for (const follow of [false, true]) {
      const mac = fakeMac()
      await mac.openDeps('ask').openUrl('https://shop.test/a')
      // Without this, the load and a press in the callback would fall on the same millisecond.
      vi.advanceTimersByTime(1000)
      await happens(mac)
      await mac.openDeps('ask').openUrl('https://shop.test/b', { follow })
      expect(mac.opened.at(-1)).toBe(`${where} https://shop.test/b`)
    }
  })

  it('leaves the page of the same site that the user had open', async () => {
    const { openDeps, opened } = fakeMac(undefined, 'yes', undefined, undefined, true)
    // The browser reports the user's page until the new one has loaded.
    for (const page of ['a', 'b']) await openDeps('ask').openUrl(`https://mail.test/${page}`)
    expect(opened).toEqual(['new tab https://mail.test/a', 'new tab https://mail.test/b'])
  })
})

// A plain http origin without a port is also tried over https, so shop.test counts as reachable.
// One with a port is tried once, so localhost:4000 is refused. shop.localhost:3000 is probed as
// localhost:3000, which has no key here and answers.
it.each([
  [
    'no server answers',
    'http://localhost:4000/a',
    { 'http://localhost:4000/': 'ECONNREFUSED' },
    'site_refused',
  ],
  ['there is no such site', 'https://shpo.test/', { 'https://shpo.test/': 'ENOTFOUND' }, 'site_not_found'],
  [
    'only the browser knows its name',
    'http://shop.localhost:3000/a',
    { 'http://shop.localhost:3000/': 'ENOTFOUND' },
    undefined,
  ],
  ['only its https address answers', 'http://shop.test/', { 'http://shop.test/': 'ECONNREFUSED' }, undefined],
  [
    'its certificate may have been accepted',
    'https://nas.test/',
    { 'https://nas.test/': 'SELF_SIGNED_CERT_IN_CHAIN' },
    undefined,
  ],
])(
  'opens a page, and when %s, returns the error of its error page',
  async (_name, url, unreachable, error) => {
    const { openDeps, opened } = fakeMac(undefined, 'yes', undefined, unreachable as Record<string, string>)
    // The page is opened whatever the probe finds; an error only changes the result.
    expect((await openDeps('ask').openUrl(url)).error).toBe(error)
    expect(opened).toEqual([`new tab ${url}`])
  },
)

it('presses no Return in an app that the user has switched to', async () => {
  const { openDeps, opened } = fakeMac(undefined, 'yes', { name: 'Firefox' })
  await openDeps('ask').openUrl('https://shop.test/a')
  await openDeps('ask').openUrl('https://shop.test/b')
  // Firefox gets typed keys instead of the navigate script. The app in front is checked again
  // after the paste, so 'return' is missing here and the page gets a new tab.
  expect(opened).toEqual(['new tab https://shop.test/a', 'cmd+l', 'paste', 'new tab https://shop.test/b'])
})

it('opens documents and source files, but nothing that is blocked or would run', async () => {
  const home = tempFolder()
  for (const folder of ['Private', 'Tool.app']) mkdirSync(join(home, folder))
  // These files have no executable bit, so go.command must be refused for its extension.
  for (const file of ['a.txt', 'b.ts', 'go.command', 'Private/c.txt']) writeFileSync(join(home, file), '')
  // An exFAT disk shows each of its files so.
  for (const file of ['run', 'run.sh', 'setup.pkg', 'lease.PDF', 'film.mkv', 'app.dmg', 'song.ogg'])
    writeFileSync(join(home, file), '', { mode: 0o755 })
  // The links have the names of plain documents. Their targets are a blocked file, a .command file
  // and an executable without an extension, so the check has to look at the target.
  symlinkSync(join(home, 'Private/c.txt'), join(home, 'blocked.txt'))
  symlinkSync(join(home, 'go.command'), join(home, 'runs.txt'))
  symlinkSync(join(home, 'run'), join(home, 'runs.pdf'))
  // The temporary folder is also the home folder, so `~/` names resolve into it and its Private
  // folder is the blocked one.
  const { openDeps, opened } = fakeMac(home)
  const errorOf = async (name: string) => (await openDeps('ask').openPath(`~/${name}`)).error
  const refused = 'run run.sh setup.pkg go.command Tool.app/ x/../Private/c.txt blocked.txt runs.txt runs.pdf'
  // The name is compared along with the error so that a failure tells which file it was.
  for (const name of refused.split(' ')) expect([name, await errorOf(name)]).toEqual([name, 'not_allowed'])
  expect([await errorOf('gone.txt'), await errorOf('a.txt'), await errorOf('b.ts')]).toEqual([
    'not_found',
    undefined,
    undefined,
  ])
  // An editor link that reaches Private/c.txt through a symlink must be refused as well.
  expect(await openDeps('ask').openLink(`vscode://file${home}/blocked.txt`)).toMatchObject({ ok: false })
  const images = ['lease.PDF', 'film.mkv', 'app.dmg', 'song.ogg']
  for (const name of images) expect([name, await errorOf(name)]).toEqual([name, undefined])
  // a.txt goes to the system and b.ts to the default editor. The refused files and gone.txt left
  // no entry, and the executable bit alone did not stop the last four.
  expect(opened).toEqual([join(home, 'a.txt'), 'with Zed', ...images.map((name) => join(home, name))])
})

// In the last link, %50 is an encoded P, so the path resolves to /Users/ada/Private/a.ts. It has
// to be decoded and normalized before it is compared with the blocked folder.
it.each([
  ['slack://open?team=T1', { ok: true, app: 'Slack' }],
  ['settings:WiFi', { ok: true, app: 'System Settings' }],
  ['settings:nonsense', { ok: false, error: 'not_found' }],
  ['shortcuts://run-shortcut?name=x', { ok: false, error: 'scheme_not_allowed' }],
  ['vscode://file/Users/ada/x/../%50rivate/a.ts:3', { ok: false, error: 'not_allowed' }],
])('answers the link %s with %j', async (link, expected) => {
  expect(await fakeMac().openDeps('ask').openLink(link)).toEqual(expected)
})

it('refuses to launch a program by its path, and to focus a tab that has gone', async () => {
  const deps = fakeMac().openDeps('ask')
  expect(await deps.openApp('Downloads/Tool.app')).toEqual({ ok: false, error: 'not_found' })
  // No tab has the index 0 or this title, and the window shows another address, so none of the
  // lookups in focusTab yields an index.
  const shop = { title: 'Shop', url: 'https://shop.test/' }
  expect(await deps.focusTab(7, 0, 0, shop)).toEqual({ ok: false, error: 'tab_gone' })
})

// Tab 3 is right in each case. In the first, no title matches, but the window's address does, so
// its selected tab is taken. In the last, 'News' is now the title of tab 4, which must not be
// focused in its place.
it.each([
  ['had another title while its page loaded', { title: 'mail.test', url: 'https://mail.test/' }],
  ['shows another page after a link', { title: 'Shop', url: 'https://shop.test/', tabCount: 2 }],
  ['had the title of another tab before a link', { title: 'News', tabCount: 2, twins: 1 }],
])('focuses a tab that %s', async (_what, page) => {
  const { openDeps, opened } = fakeMac()
  expect(await openDeps('ask').focusTab(7, 0, 3, page)).toEqual({ ok: true })
  expect(opened).toEqual(['tab 3'])
})

it.each([
  ['maximizes a window on Windows', true, ['maximize 4']],
  ['fills the screen with one that can not be maximized', false, ['maximize 4', 'move to maximize']],
])('%s', async (_what, canMaximize, done) => {
  const asked: string[] = []
  const windows = {
    // The first window belongs to this process and is filtered out, so window 4 is the one to
    // maximize.
    listWindows: async () => ({
      windows: [
        { id: 3, pid: process.pid, app: 'Jarn', onScreen: true },
        { id: 4, pid: 8, app: 'Notepad', onScreen: true },
      ],
    }),
    // When this answers false, the window is moved to fill the screen instead, which adds the
    // second entry.
    winWindowState: async (id: number, _pid: number, state: string) => {
      asked.push(`${state} ${id}`)
      return { ok: canMaximize }
    },
    tileWindow: async (_target: object, placement: string) => ({
      ok: asked.push(`move to ${placement}`) > 0,
    }),
  }
  const loopOs = { ...NULL_LOOP_OS, platform: 'win32' }
  const deps = { os: {}, loopOs, windows, world: {} } as unknown as OpenerDeps
  const { openDeps } = createOpener(deps, createAskFootprints())
  expect(await openDeps('ask').tileWindow({ placement: 'maximize' })).toMatchObject({ ok: true })
  expect(asked).toEqual(done)
})

it('starts one copy of an app on Windows, and then raises its window', async () => {
  const done: string[] = []
  const deps = {
    os: { name: 'win32' },
    loopOs: { ...NULL_LOOP_OS, platform: 'win32' },
    apps: {
      focusGuard: { intendedRaise() {} },
      desktopInventory: async () => ({ windows: [{ id: 1 }] }),
      resolveWindowsApp: async () => ({ kind: 'path', value: 'C:\\Windows\\notepad.exe', via: 'test' }),
      launchWindowsTarget: async () => ({ ok: done.push('launch') > 0 }),
    },
    windows: {
      // Succeeds only once the launch is recorded, as an app that is not running has no window to
      // raise. A failed try leaves no entry.
      winRaiseAppWindow: async ({ names }: { names: string[] }) => ({
        ok: names.includes('notepad') && done.includes('launch') && done.push('raise') > 0,
      }),
    },
    world: {},
  } as unknown as OpenerDeps
  const { openDeps } = createOpener(deps, createAskFootprints())
  // Both calls are made before either is awaited, so the second finds the first one's promise in
  // `starting` and shares its launch.
  const opened = [openDeps('ask').openApp('Notepad'), openDeps('ask').activateApp('Notepad')]
  expect(await Promise.all(opened)).toEqual([{ ok: true }, { ok: true }])
  await openDeps('ask').openApp('Notepad')
  // The second raise comes from the last call, which found `starting` emptied and the app running.
  expect(done).toEqual(['launch', 'raise', 'raise'])
})
