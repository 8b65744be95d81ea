/*
 * Runs worker sessions against a fake browser, but with the real registry file, leases and tab
 * runner, and judges them by the pages, leases and records that remain. Calling `start` again with
 * the same fake browser plays a restart of the app: registry and leases begin empty in memory,
 * while the browser and the file live on. The first group runs for both Safari and Chrome, because
 * tabs known by place and tabs known by id can end differently. The last group builds a Safari
 * driver directly, to reach its single tabs.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createSurfaceLeases } from '../../leases/surface-leases.ts'
import { validateNavigationUrl } from '../../safety/gate/pages/navigation.ts'
import { createScriptAccess } from '../apple-events/script-access.ts'
import { createTabRunner } from '../apple-events/tab-runner.ts'
import type { BrowserJsTarget } from '../apple-events/targets.ts'
import { createAppleEventsDriver } from './apple-events/driver.ts'
import { createFakeBrowser } from './fake-browser.testing.ts'
import type { FirefoxAx } from './firefox/helper.ts'
import { createWindowRegistry } from './registry/window-registry.ts'
import { createUserBrowsers } from './user-browsers.ts'

const SAFARI: BrowserJsTarget = { app: 'Safari', family: 'safari' }
const CHROME: BrowserJsTarget = { app: 'Google Chrome', family: 'chromium' }

let folder: string
let file: string
// Only the folder is made. The registry reads a missing file as an empty list, so each test starts
// with nothing carried over.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'jarn-windows-'))
  file = join(folder, 'windows.json')
})
afterEach(() => rmSync(folder, { recursive: true }))

/**
 * All workers share one crew, so closing that crew reaches every one of them, while each holder
 * has its own task id. There is no `layout`, so no screen tile is claimed.
 */
const surfaceOf = (workerId: string) => ({
  link: { crewId: 'crew', workerId },
  holder: { taskId: workerId, label: workerId },
  artifactDir: folder,
})

/**
 * The registry and leases are returned too, so that a test can look at them or take a lease for
 * somebody else.
 */
function start(browser: ReturnType<typeof createFakeBrowser>, app: string, firefoxAx?: FirefoxAx) {
  const { runBrowserScript, runningApps } = browser
  const registry = createWindowRegistry(file)
  const leases = createSurfaceLeases()
  const { runInTab } = createTabRunner(runBrowserScript, () => {})
  const shared = {
    os: { run: vi.fn() },
    runBrowserScript,
    runInTab,
    runningApps,
    registry,
    leases,
    listWindows: vi.fn(),
  }
  const users = createUserBrowsers({
    ...shared,
    firefoxAx: firefoxAx ?? vi.fn(),
    access: createScriptAccess(),
    defaultBrowser: () => app,
    axControlAllowed: () => true,
    frontApp: async () => 'Notes',
    pageActsEnabled: () => true,
    validateNavigationUrl,
  })
  return { ...users, ...shared }
}

describe.each([SAFARI, CHROME])('in $app', (target) => {
  it('closes after a crash what the worker had open, and nothing of the user’s', async () => {
    const browser = createFakeBrowser(target)
    browser.addWindow('mail')
    // This run is never closed, which plays the crash: its windows are known afterwards only from
    // the file.
    const before = start(browser, target.app)
    expect(await before.openUserBrowserSession(surfaceOf('one'))).toMatchObject({ ok: true })
    const shared = await before.openUserBrowserSession(surfaceOf('two'))
    // A page of the user's in the second worker's window makes that window shared, while the first
    // worker's can still be closed whole.
    browser.addTab(shared.ok ? shared.session.window.windowId : 0, 'news')
    expect(browser.pages()).toEqual([['mail'], [''], ['', 'news']])

    await start(browser, target.app).closeAllCrewBrowserWindows()
    // Safari's tabs can't be told apart, so the whole window stays.
    expect(browser.pages()).toEqual([['mail'], target === SAFARI ? ['', 'news'] : ['news']])
    // The window that stays open is forgotten as well, since its outcome is final and no later
    // start should come back to it.
    expect(readFileSync(file, 'utf8')).toBe('[]')
  })

  it('never closes a window again that was left to the user', async () => {
    const browser = createFakeBrowser(target)
    const users = start(browser, target.app)
    const opened = await users.openUserBrowserSession(surfaceOf('one'))
    if (!opened.ok) throw new Error(opened.detail)
    // After `leave` the window must survive three attempts: the session's own close, the closing
    // of everything in this run, and the same in a new run that reads the file.
    opened.session.leave()
    await opened.session.close()
    await users.closeAllCrewBrowserWindows()
    await start(browser, target.app).closeAllCrewBrowserWindows()
    expect(browser.pages()).toEqual([['']])
    expect(users.leases.list()).toEqual([])
  })

  it('tries again at the next start to close a window that the browser did not close', async () => {
    const browser = createFakeBrowser(target)
    const users = start(browser, target.app)
    await users.openUserBrowserSession(surfaceOf('one'))
    // The first attempt fails, so the entry must stay in the file for the next start. The lease is
    // given up all the same, as the check below shows.
    browser.state.closes = false
    await users.closeCrewBrowserWindows('crew')
    expect(browser.pages()).toEqual([['']])
    expect(users.leases.list()).toEqual([])
    browser.state.closes = true
    await start(browser, target.app).closeAllCrewBrowserWindows()
    expect(browser.pages()).toEqual([])
    expect(readFileSync(file, 'utf8')).toBe('[]')
  })

  it('closes the window that opened after the browser had its time to answer', async () => {
    const browser = createFakeBrowser(target)
    // The user's own blank window must survive, so the late window cannot be found just by looking
    // for an empty page.
    browser.addWindow('about:blank')
    browser.state.answersInTime = false
    const opened = await start(browser, target.app).openUserBrowserSession(surfaceOf('one'))
    expect(opened).toMatchObject({ reason: 'window-failed' })
    expect(browser.pages()).toEqual([['about:blank']])
  })

  it('touches nothing once the browser has restarted', async () => {
    const browser = createFakeBrowser(target)
    const users = start(browser, target.app)
    const opened = await users.openUserBrowserSession(surfaceOf('one'))
    if (!opened.ok) throw new Error(opened.detail)
    // A new process id stands for the restart. Window ids from the old process prove nothing in
    // the new one, so no script may be sent from here on.
    browser.state.pid++
    const ran = browser.ran.length
    vi.setSystemTime(Date.now() + 5000)
    await expect(opened.session.tool({ action: 'list' })).rejects.toThrow(/restarted or quit/)
    // The first call has noticed the restart and ended the session, so the second gets the plain
    // answer for a closed one.
    await expect(opened.session.tool({ action: 'list' })).rejects.toThrow('This browser window is closed.')
    await users.closeAllCrewBrowserWindows()
    expect(browser.ran.length).toBe(ran)
    expect(users.leases.list()).toEqual([])
  })

  it('leaves nothing behind when page scripts are off or the window is in use', async () => {
    const browser = createFakeBrowser(target)
    const users = start(browser, target.app)
    browser.state.scripts = 'js-off'
    expect(await users.openUserBrowserSession(surfaceOf('one'))).toMatchObject({ reason: 'js-off' })
    browser.state.scripts = 'on'
    // Works out the id that the fake browser will give its next window, so that another holder has
    // the lease before the worker's window exists.
    const next = browser.addWindow('mail') + 2
    users.leases.acquire(`browser-window:${target.app}:${next}`, { taskId: 'other', label: 'QA' })
    expect(await users.openUserBrowserSession(surfaceOf('one'))).toMatchObject({
      reason: 'window-failed',
      detail: 'That browser window is in use by QA.',
    })
    expect(browser.pages()).toEqual([['mail']])
    // The one lease that remains is the one QA took above; the worker has left neither an entry
    // nor a lease.
    expect([users.registry.list(), users.leases.list().length]).toEqual([[], 1])
  })
})

it('adds a tab to the user’s front window, never to that of another worker, and takes only the tab away', async () => {
  const browser = createFakeBrowser(CHROME)
  const users = start(browser, CHROME.app)
  const beside = async (worker: string) => {
    const opened = await users.openUserBrowserSession(surfaceOf(worker), { inFrontWindow: true })
    if (!opened.ok) throw new Error(opened.detail)
    return opened.session
  }
  // This worker's window is in front when `one` asks for a place, so `one` must get a window of
  // its own and not a tab in there.
  await users.openUserBrowserSession(surfaceOf('other'))
  const own = await beside('one')
  expect(own.window.inUserWindow).toBeUndefined()
  browser.addWindow('mail')
  const tab = await beside('two')
  // In order, these are the windows of `other`, of `one` and the user's. The tab of `two` has gone
  // into the window that was opened beside the user for `one`.
  expect(browser.pages()).toEqual([[''], ['', 'about:blank'], ['mail']])
  await expect(tab.tool({ action: 'screenshot' })).rejects.toThrow(/not captured as a picture/)
  await tab.close()
  expect(browser.pages()).toEqual([[''], [''], ['mail']])
})

describe('in a Safari window with three pages of the worker', () => {
  async function setUp() {
    const browser = createFakeBrowser(SAFARI)
    const users = start(browser, 'Safari')
    const windowId = browser.addWindow('a')
    const window = { ...SAFARI, pid: 70, windowId }
    // Registered by hand, because no session was opened for this window. In Safari the 1 is the
    // tab's place.
    const registered = users.registry.add({
      ...window,
      crewId: 'crew',
      workerId: 'one',
      openedAt: 0,
      tabs: [1],
    })
    const driver = createAppleEventsDriver({
      ...users,
      window,
      firstTab: 1,
      workerId: 'one',
      registered,
      // No lease was taken for this window, so there is nothing to give back.
      release() {},
    })
    const tabs = [driver.firstTab, await driver.createTab(), await driver.createTab()]
    // Gives each tab an identity that matches the page at its place: a at 1, b at 2, c at 3. A tab
    // can later prove itself only while the two agree.
    for (const [at, page] of ['a', 'b', 'c'].entries()) {
      tabs[at]!.identity = { url: page, title: page, nonce: page }
      browser.tabsOf(windowId)[at]!.page = page
    }
    return { browser, driver, tabs, windowId, registered }
  }

  it('follows the places of its tabs when one closes', async () => {
    const { driver, tabs, registered } = await setUp()
    // Closing b at place 2 moves c from 3 to 2, so the driver and the registered entry must both
    // end with places 1 and 2.
    await driver.closeTab(tabs[1]!)
    expect([...(await driver.listTabs())].map(([tab, { url }]) => [tab.identity!.url, url])).toEqual([
      ['a', 'a'],
      ['c', 'c'],
    ])
    expect(registered.entry.tabs).toEqual([1, 2])
  })

  it('closes a tab that the browser makes while the session ends', async () => {
    const { browser, driver } = await setUp()
    // Deliberately not awaited, so that `close` begins while the tab is still being made.
    const made = driver.createTab()
    const ended = driver.close()
    // Awaited before `ended`, so that the rejection has a handler by the time it comes. The caller
    // gets no tab, yet the one the browser made must go too.
    await expect(made).rejects.toThrow('This browser window is closed.')
    await ended
    expect(browser.pages()).toEqual([])
  })

  it('uses and closes only the pages that prove themselves, once the user has added a tab', async () => {
    const { browser, driver, tabs, windowId } = await setUp()
    // The window now holds a, bank, b, c. Place 1 still shows a, but place 2 shows bank where b is
    // expected, and place 3 shows b where c is expected.
    browser.tabsOf(windowId).splice(1, 0, { id: 99, page: 'bank' })
    await driver.checkTab!(tabs[0]!)
    await expect(driver.checkTab!(tabs[1]!)).rejects.toThrow(/cannot be told apart/)
    await driver.close()
    // Only a could be proven and closed. The worker's own b and c stay open, because closing by
    // their old places would hit the wrong pages.
    expect(browser.pages()).toEqual([['bank', 'b', 'c']])
  })
})
