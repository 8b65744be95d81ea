/*
 * Tests when the live situation reads the screen, the selection, the terminal tabs and the
 * sessions, and when it uses what it already has. A fake computer notes its reads in order, and a
 * test changes its state between asks. Most tests hold the clock still, so that a reading stays
 * fresh until the test moves the time or reports a change of focus.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { configurePrivacyGate, setPrivacyGate } from '../../../storage/privacy-gate.ts'
import { Handles } from '../../names/handles.ts'
import { createLiveSituation } from './live-situation.ts'

// A new folder for each test keeps the gate's stored settings apart.
beforeEach(() => configurePrivacyGate({ folder: tempFolder(), notice() {} }))
// A faked clock left in place would reach the next test, and some tests wait for a real
// `setImmediate`.
afterEach(() => vi.useRealTimers())

const nothing = async () => null

/** A computer whose front app shows the text "buy milk", of which "milk" is selected. */
function macWithSelection(os = 'darwin') {
  // The fakes below look at this object when they are called, so a change to it shows up in the
  // next read and not before.
  const mac = {
    app: 'Notes',
    selected: 'milk',
    reads: [] as string[],
    agents: [] as object[],
    tabs: [] as object[],
    tabsAsk: false,
    tabsMs: 0,
    musicIsHeld: false,
    thread: [] as object[],
    chosenBy: [] as string[],
  }
  const apps = {
    async getFrontmostAppInfo() {
      // Waiting a turn before the note makes the order of `reads` telling: a selection read that
      // starts alongside this one is noted first.
      await new Promise(setImmediate)
      mac.reads.push(mac.app)
      return { name: mac.app, bundle: '' }
    },
    isJarnApp: () => false,
    isTerminalTarget: (name: string) => name === 'Windows PowerShell',
    // The front app has pid 8, the same as the terminal tabs in the tests and the console whose
    // text is expected.
    desktopInventory: async () => ({ apps: [{ name: mac.app, pid: 8 }], windows: [], browsers: [] }),
    winDesktopSnapshot: nothing,
    frontmostBrowserUrl: async () => '',
    installedAppsCached: async () => [],
  }
  const accessibility = {
    async getSelectedText() {
      mac.reads.push('selection')
      return mac.selected
    },
  }
  const sources = {
    async termTabs() {
      // Noted before the wait, so a test can tell that a listing has begun even if it hasn't
      // ended.
      if (mac.tabsAsk) mac.reads.push('question about Terminal')
      if (mac.tabsMs) await new Promise((resolve) => setTimeout(resolve, mac.tabsMs))
      return mac.tabs
    },
    canListTermTabsUnasked: async () => !mac.tabsAsk,
    shellTabs: nothing,
    calendarEvents: nothing,
    agentSessions: async () => mac.agents,
    inMeeting: nothing,
    memory: nothing,
    async services(about: string) {
      // Keeps the words by which services are chosen, which the last test compares.
      mac.chosenBy.push(about)
      return null
    },
    git: nothing,
    recentLinks: nothing,
    knowledge: nothing,
    location: () => null,
    aiEnv: () => null,
    blocks: () => ({}),
    saved: () => [],
    userSkills: async () => [],
    onUserSkillsChange() {},
    musicOnlyLooksPaused: () => mac.musicIsHeld,
    winOcrWindowText: nothing,
    // The pid in the text shows which process was asked for.
    consoleText: async (pid: number) => `console of ${pid}`,
  }
  const live = createLiveSituation({
    platform: { os: { name: os }, permissions: { trustedForAccessibility: () => true } },
    apps,
    accessibility,
    sources,
    // Names whichever app is in front at the time of the call, so the text belongs to the app of
    // the current ask.
    prefetchedText: async () => ({ text: 'buy milk', app: mac.app, via: 'store' }),
    log: { thread: async () => mac.thread },
    handles: new Handles(),
    skills: () => [],
  } as unknown as Parameters<typeof createLiveSituation>[0])
  const ask = { ask_id: 'a', said: 'explain this', via: 'typed' } as const
  async function askIn(app: string) {
    // A new array for each ask, so that the reads of earlier asks don't show up in its result.
    Object.assign(mac, { app, reads: [] })
    const { screen_text, terminal_tail, sessions } = await live.buildSituation(ask as never, [])
    // Empty parts are left out, so that `toEqual` also proves that an ask got no text, tail or
    // sessions.
    return {
      reads: mac.reads,
      ...(sessions.length > 0 && { sessions }),
      ...(screen_text && { text: screen_text }),
      ...(terminal_tail && { tail: terminal_tail }),
    }
  }
  return { mac, askIn, live }
}

it("sends nothing of the screen along while the user has paused Jarn's sight", async () => {
  const { askIn } = macWithSelection()
  setPrivacyGate({ screenCapture: false })
  // The app's name is still read, but neither the selection nor the text of the window.
  expect(await askIn('Notes')).toEqual({ reads: ['Notes'] })
})

it('reads the selection beside the front app, unless the app is known to be private, and never uses a private one', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: 1e12 })
  const { askIn } = macWithSelection()
  const text = '(the user has selected: "milk")\nbuy milk'
  // Nothing is known about the front app yet, so its name is read before the selection.
  expect(await askIn('Notes')).toEqual({ reads: ['Notes', 'selection'], text })
  // Each step of a minute makes the last reading too old to be used again.
  vi.setSystemTime(1e12 + 60_000)
  // The last known app was Notes, which isn't private, so the selection is read without waiting
  // for the new name.
  expect(await askIn('Mail')).toEqual({ reads: ['selection', 'Mail'], text })
  vi.setSystemTime(1e12 + 120_000)
  // The selection was read because Mail was the last known app. Once the name turns out to be
  // private, neither the selection nor the text is passed on.
  expect(await askIn('1Password')).toEqual({ reads: ['selection', '1Password'] })
  vi.setSystemTime(1e12 + 180_000)
  // Now the last known app is itself private, so the selection isn't read at all.
  expect(await askIn('1Password')).toEqual({ reads: ['1Password'] })
})

it('says before the text of the window that music is playing, which the window may show as paused', async () => {
  const { mac, askIn } = macWithSelection()
  mac.musicIsHeld = true
  // The order matters: the note on music, then the selection, then the window's text.
  expect((await askIn('Notes')).text).toMatch(
    /^\(music is playing: .+\)\n\(the user has selected: "milk"\)\nbuy milk$/,
  )
})

it('reads the front app again only when the user has come to the island from another window', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: 1e12 })
  const { askIn, live } = macWithSelection()
  await askIn('Notes')
  // The clock hasn't moved and no focus was reported, so the reading from Notes serves, although
  // the front app is now Mail.
  expect((await askIn('Mail')).reads).toEqual([])
  live.onAskFocus(true)
  expect((await askIn('Mail')).reads).toEqual(['Mail', 'selection'])
})

it('lists the terminal tabs again when the user has come to the island from another one', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: 1e12 })
  const { mac, askIn, live } = macWithSelection()
  const tab = { app: 'Terminal', pid: 8, window: 0, selected: true }
  mac.tabs = [{ ...tab, tab: 0, cwd: '/code/shop' }]
  await askIn('Terminal')
  mac.tabs = [{ ...tab, tab: 1, cwd: '/code/blog' }]
  // The new tab isn't seen yet, because the earlier listing is still in use.
  expect((await askIn('Terminal')).sessions).toMatchObject([{ cwd: '/code/shop' }])
  live.onAskFocus(true)
  // The new listing also marks the session as the one in front.
  expect((await askIn('Terminal')).sessions).toMatchObject([{ cwd: '/code/blog', front: true }])
})

it('tells an ask of the earlier terminal tabs while their listing is slow, and of the new ones once it has ended', async () => {
  // Fakes the timers as well as the date, since the slow listing waits on `setTimeout`.
  vi.useFakeTimers()
  const { mac, askIn, live } = macWithSelection()
  const folderAfter = async (ms: number) => {
    // The ask has to start before the clock moves and be awaited after it. Awaited at once, it
    // could wait for a timer that nothing moves on.
    const ask = askIn('Terminal')
    await vi.advanceTimersByTimeAsync(ms)
    return (await ask).sessions?.[0]?.cwd
  }
  mac.tabs = [{ app: 'Terminal', pid: 8, window: 0, tab: 0, cwd: '/code/shop' }]
  expect(await folderAfter(0)).toBe('/code/shop')
  live.onAskFocus(true)
  // From here a listing takes 600 ms and returns another folder.
  Object.assign(mac, { tabsMs: 600, tabs: [{ ...mac.tabs[0], tab: 1, cwd: '/code/blog' }] })
  live.prewarm()
  // The listing began with `prewarm` and has 100 ms to go, so the ask gets the earlier tabs.
  expect(await folderAfter(500)).toBe('/code/shop')
  // Completes the 600 ms, after which the next ask needs no wait to see the new folder.
  await vi.advanceTimersByTimeAsync(100)
  expect(await folderAfter(0)).toBe('/code/blog')
})

it('lists terminal tabs about which the system would ask only once the ask is sent', async () => {
  const { mac, askIn, live } = macWithSelection()
  Object.assign(mac, { app: 'Notes', tabsAsk: true, tabs: [{ app: 'Terminal', pid: 8, window: 0, tab: 0 }] })
  live.prewarm()
  // Gives the reads that `prewarm` starts a turn to be noted, without which the next check would
  // prove little.
  await new Promise(setImmediate)
  expect(mac.reads).not.toContain('question about Terminal')
  const { reads, sessions } = await askIn('Notes')
  // The question comes although Notes is in front: sending the ask is what allows it, not the
  // front app.
  expect(reads).toContain('question about Terminal')
  expect(sessions).toHaveLength(1)
})

it("reads the selection again once the keyboard is back in the user's app", async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: 1e12 })
  const { mac, askIn, live } = macWithSelection()
  mac.selected = ''
  // An empty selection adds no line before the text.
  expect((await askIn('Notes')).text).toBe('buy milk')
  mac.selected = 'milk'
  // The clock stands still, so it is this call that makes the next ask read the selection again.
  live.onAskFocus(false)
  expect((await askIn('Notes')).text).toContain('the user has selected: "milk"')
})

it('tells an ask of the agent that the ask before has just started', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: 1e12 })
  const { mac, askIn, live } = macWithSelection()
  // This ask leaves a fresh reading without sessions, which the next ask would otherwise use.
  expect(await askIn('Notes')).not.toHaveProperty('sessions')
  mac.agents = [{ sessionId: 'a1', agent: 'claude-code', state: 'working' }]
  live.readSessionsAgain()
  // Lets the new reading end before the next ask.
  await new Promise(setImmediate)
  // The planner gets a short handle, "s1", and not the session's own id, "a1".
  expect(await askIn('Notes')).toMatchObject({ sessions: [{ id: 's1' }] })
})

it('shows the planner the end of the console in front on Windows', async () => {
  const { askIn } = macWithSelection('win32')
  // The pid comes from the inventory, where the front app is listed under its name.
  expect(await askIn('Windows PowerShell')).toMatchObject({ tail: 'console of 8' })
})

it('chooses tools by the words of the asks that a reply completes', async () => {
  const { mac, live } = macWithSelection()
  const asked = { status: 'needs_user', steps: [], outputs: [], at: '' }
  // "second" follows "first", so a reply to "second" has to be traced back through two entries.
  mac.thread = [
    { ...asked, ask_id: 'first', said: "remind me when I'm back" },
    { ...asked, ask_id: 'second', said: 'tomorrow', follows: 'first' },
  ]
  const reply = { ask_id: 'third', said: 'at three', via: 'typed' } as const
  await live.buildSituation({ ...reply, follows: 'second' }, [])
  await live.buildSituation(reply, [])
  // The first reply brings the words of the whole chain, oldest first and one ask to a line. The
  // second has no `follows`, so it stands alone, although the thread still holds the earlier asks.
  expect(mac.chosenBy).toEqual(["remind me when I'm back\ntomorrow\nat three", 'at three'])
})
