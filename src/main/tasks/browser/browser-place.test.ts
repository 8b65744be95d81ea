/*
 * Checks in which browser a call of the tool ends up, when a task moves to another one, and what
 * becomes of its window at the end. `place` builds a real browser place on fake windows and
 * browsers. Each fake page answers with its browser's name as JSON, so the result itself shows who
 * did the work, while `choices` records the modes that were settled on the way. The last test
 * calls `workerWindows` directly.
 */
import { expect, it, vi } from 'vitest'
import type { HandoffBrowserChoice } from '../../../shared/tasks/browser-choice.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import type { TaskWindows } from '../../browsers/hand-off/task-windows.ts'
import { BrowserRefusal, type SessionOpening } from '../../browsers/workers/contract.ts'
import { createBrowserPlace } from './browser-place.ts'
import type { TaskBrowser } from './task-browser.ts'
import { workerWindows } from './worker-windows.ts'

/**
 * Has no `busy`, which counts as busy: only an explicit `false`, as in `BESIDE`, skips the look at
 * the front app and allows waiting for an answer.
 */
const WINDOW: HandoffBrowserChoice = { mode: 'user', app: 'Safari', placement: 'beside' }
const BESIDE: HandoffBrowserChoice = { ...WINDOW, busy: false }
/**
 * The one failure after which `openWindow` offers page scripts and may try again.
 */
const JS_OFF: SessionOpening = { ok: false, reason: 'js-off', detail: 'Page scripts are off.' }

interface Played {
  choice?: HandoffBrowserChoice
  isWebTask?: boolean
  needsAccount?: boolean
  front?: string
  /** How the openings of a window in the user's browser end. */
  openings?: SessionOpening[]
  /** Jarn has started the user's browser for the task. */
  isLaunched?: boolean
  /** The user's answer to the offer of page scripts. */
  turnsScriptsOn?: Promise<boolean>
  /**
   * Left out, it reaches `createBrowserPlace` as undefined, so the default there, true, applies.
   */
  offersSignIn?: boolean
}

const windowThat = (tool: (input: JsonObject) => Promise<string>): SessionOpening =>
  ({ ok: true, session: { tool, currentUrl: () => undefined, close: async () => {} } }) as never
/**
 * Its tool returns no `url`, so the latest address has to come from `currentUrl`. `window` is
 * needed because leaving a page asks who opened that app.
 */
const windowOn = (address: string, close: () => Promise<void>, leave: () => void): SessionOpening =>
  ({
    ok: true,
    session: { window: WINDOW, tool: async () => '{}', currentUrl: () => address, close, leave },
  }) as never

/** A task whose browsers answer with their names and the address that they opened. */
function place({
  choice = WINDOW,
  isWebTask = true,
  needsAccount,
  front = 'Notes',
  openings = [],
  isLaunched = false,
  turnsScriptsOn,
  offersSignIn,
}: Played) {
  const choices: string[] = []
  const page = (browser: string) => async (input: JsonObject) =>
    JSON.stringify({ browser, url: input.url, pageId: 'page' })
  const offerPageScripts = vi.fn(() => turnsScriptsOn ?? Promise.resolve(false))
  const windows = {
    handoffBrowserFor: async () => choice,
    frontApp: async () => front,
    // Each opening is used once. When the list is empty a working window follows, so a retry after
    // `JS_OFF` succeeds.
    open: async () => openings.shift() ?? windowThat(page('user')),
    offerPageScripts,
    isOpenedByUser: async () => !isLaunched,
    release: async () => {},
  } as unknown as TaskWindows
  // `has` denies every page id, so no call is sent to the own browser on that ground.
  const browser = (name: string) =>
    ({ tool: page(name), currentUrl: () => '', has: () => false }) as unknown as TaskBrowser
  const made = createBrowserPlace({
    windows,
    surface: { link: { crewId: 'c', workerId: 'w' }, holder: { taskId: 'one' }, artifactDir: '' },
    wishes: { isWebTask, needsAccount, onChoice: ({ mode }) => void choices.push(mode) },
    own: browser('own'),
    shared: browser('jarn'),
    offersSignIn,
  })
  // Notes are merged into the JSON object as `browserNote`, so the answer can still be parsed.
  async function open(url = 'https://shop.example/') {
    const call = { check: async () => {}, signal: new AbortController().signal }
    return JSON.parse((await made.run({ action: 'open', url }, call)) as string)
  }
  return { open, choices, offerPageScripts, end: made.endHandoff }
}

/**
 * The window opens without trouble and fails at its first tool call, which is where
 * `inUserBrowser` looks at the code.
 */
const refusing = (code: string) =>
  windowThat(async () => {
    throw new BrowserRefusal('No address is taken.', code)
  })

// In both moves "user" is settled first and "jarn" after it: once because the front app is Safari,
// once because the open window refuses the address.
it.each<[string, Played, string, string[]]>([
  ['works in a window of the user’s browser', {}, 'user', ['user']],
  ['stays out of the browser that the user is in', { front: 'Safari' }, 'jarn', ['user', 'jarn']],
  [
    'leaves a window that takes no address',
    { openings: [refusing('firefox-front')] },
    'jarn',
    ['user', 'jarn'],
  ],
])('%s', async (_name, played, browser, chosen) => {
  const { open, choices } = place(played)
  expect(await open()).toMatchObject({ browser, url: 'https://shop.example/' })
  expect(choices).toEqual(chosen)
})

// The first page is no sign-in, so nothing is decided and `choices` stays empty. The second makes
// the place choose a browser and open the address again there.
it('moves from its own browser to a signed-in one when a page asks for a sign-in', async () => {
  const { open, choices } = place({ isWebTask: false })
  expect(await open()).toMatchObject({ browser: 'own' })
  expect(choices).toEqual([])
  expect(await open('https://accounts.google.com/signin')).toMatchObject({
    browser: 'user',
    browserNote: expect.stringContaining('asked for a sign-in'),
  })
})

// `needsAccount` makes the first call choose a browser, except for an address on this computer or
// a file. Those two leave the choice open, so the third call can still make it.
it('looks at what it has built in its own browser, also when the goal is about a site', async () => {
  const { open } = place({ isWebTask: false, needsAccount: true })
  for (const url of ['http://localhost:3000/', 'file:///task/index.html'])
    expect(await open(url)).toMatchObject({ browser: 'own' })
  expect(await open('https://linear.app/')).toMatchObject({ browser: 'user' })
})

// One case moves to Jarn's browser during the call, the other starts there. The note that `run`
// adds last replaces an earlier one, so both texts come from `taskBrowserLine`.
it('tells only a worker for whom the user can sign in that it may ask for that', async () => {
  const jarn = { mode: 'jarn', app: 'Safari', sameBrowser: true } as const
  for (const offersSignIn of [true, false])
    for (const played of [{ front: 'Safari' }, { choice: jarn }]) {
      const { browserNote } = await place({ ...played, offersSignIn }).open()
      expect(browserNote.includes('Jarn then shows them the page')).toBe(offersSignIn)
    }
})

it('offers to turn page scripts on, and waits for the answer only when the user does nothing else', async () => {
  // Never settles, so code that waited for this answer would hang the test.
  const never = new Promise<boolean>(() => {})
  const busy = place({ openings: [JS_OFF], turnsScriptsOn: never })
  expect(await busy.open()).toMatchObject({ browser: 'jarn' })
  // The choice is now "jarn" with the reason "js-off", which leads to `offerScripts` again; it
  // must not ask twice.
  await busy.open()
  expect(busy.offerPageScripts).toHaveBeenCalledOnce()

  // Here no window is tried: the choice itself carries the reason, and the offer is made from
  // that.
  const off = { mode: 'jarn', app: 'Safari', fallbackReason: 'js-off' } as const
  const chosen = place({ choice: off, turnsScriptsOn: never })
  expect(await chosen.open()).toMatchObject({ browser: 'jarn' })
  expect(chosen.offerPageScripts).toHaveBeenCalledWith('Safari')

  // With `busy` false the answer is awaited. It is true, so the window is opened a second time,
  // and by then `JS_OFF` is used up.
  const idle = place({ choice: BESIDE, openings: [JS_OFF], turnsScriptsOn: Promise.resolve(true) })
  expect(await idle.open()).toMatchObject({ browser: 'user' })
})

// Leaving needs a finished task, an address and a browser that the user opened. Each later row
// breaks one of these. Exactly one end is expected, because a window that was left is forgotten
// before `closeWindow` runs.
it.each<[string, boolean, Played & { address?: string }, string]>([
  ['leaves the page of a finished task to the user', true, {}, 'leave'],
  ['closes the page of a task that was stopped', false, {}, 'close'],
  ['closes the page in a browser that was started for the task', true, { isLaunched: true }, 'close'],
  ['closes a window in which nothing was opened', true, { address: '' }, 'close'],
])('%s', async (_name, isFinished, { address = 'https://shop.example/', ...played }, expected) => {
  const ends: string[] = []
  const window = windowOn(
    address,
    async () => void ends.push('close'),
    () => void ends.push('leave'),
  )
  const { open, end } = place({ ...played, openings: [window] })
  // Without a call first there would be no window to leave or close.
  await open()
  await end(isFinished)
  expect(ends).toEqual([expected])
})

it('gives a crew’s worker a window of its own also in the browser that the user is in', async () => {
  const windows = {
    handoffBrowserFor: async () => BESIDE,
    frontApp: async () => 'Safari',
  } as unknown as TaskWindows
  const { handoffBrowserFor, frontApp } = workerWindows(windows, true)
  // The empty front app is the same value that `inUserBrowser` falls back on when the name can't
  // be read.
  expect([await handoffBrowserFor(), await frontApp()]).toEqual([{ mode: 'user', app: 'Safari' }, ''])
  expect(await workerWindows(windows, false).handoffBrowserFor()).toEqual({ mode: 'jarn' })
})
