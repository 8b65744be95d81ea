/*
 * Brings a browser to the front, opens the coding site in it and types a prompt once the window
 * title shows that the site is there. On a Mac each step checks the front app or title again and
 * gives up quietly when it doesn't fit, since keys go to whatever has the focus. A sign-in page
 * gets the prompt on the clipboard and a card instead. Tabs of the site are listed before and
 * after, which decides whether a closer is registered. On Windows the prompt goes straight to the
 * clipboard.
 */
import type { IslandState } from '../../../shared/island/state.ts'
import { pause } from '../../../shared/util/pause.ts'
import { canonicalBrowserApp } from '../../desktop/focus/browsers.ts'
import {
  type CloseLater,
  type DemoDesktop,
  frontApp,
  log,
  openMacApp,
  runTool,
  typeWhile,
  warn,
} from './demo-desktop.ts'
import { type PrivateOpener, privateOpenerFor } from './private-window.ts'
import type { SiteTabs } from './site-tabs.ts'

export const REPLIT_PROMPT =
  'Build a habit tracker with a daily checklist, a streak for each habit and a chart of the last four weeks.'
/**
 * A page in an ordinary tab gets 4000 ms to load, one in a private window 4000 + 1500 = 5500 ms.
 */
const BROWSER_SETTLE_MS = 4000
const PRIVATE_WINDOW_EXTRA_SETTLE_MS = 1500
const BROWSER_FRONT_TIMEOUT_MS = 6000
const BROWSER_FRONT_POLL_MS = 250
const TITLE_TIMEOUT_MS = 4000

/**
 * The word boundaries keep a title such as `Blog index` from counting as a login page.
 */
const SIGN_IN_TITLE = /\b(?:log in|login|sign up|signup|sign in|signin)\b/i
export const TITLE_SCRIPT =
  'tell application "System Events" to get name of front window of first application process whose frontmost is true'

export interface SiteBeatDeps {
  desktop: DemoDesktop
  /** The page on which the coding site starts a new project. */
  address: string
  /** Shows an answer card on the island. */
  showAnswer(answer: Pick<IslandState, 'answer' | 'answerTitle'>): void
  /**
   * Called after the title checks and right before typing.
   */
  followFrontWindow(): Promise<void>
  siteTabs: SiteTabs
  closeLater: CloseLater
}

/** Opens the coding site and types a prompt there, or leaves it on the clipboard. */
export function createSiteBeat(deps: SiteBeatDeps) {
  const { desktop, address, showAnswer, followFrontWindow } = deps
  const { os, clipboard } = desktop

  // Looks before it checks the deadline, so there is at least one read. Returns the app's name as
  // reported, or an empty string after about 6 s.
  async function waitForBrowserFront(): Promise<string> {
    const until = Date.now() + BROWSER_FRONT_TIMEOUT_MS
    for (;;) {
      const app = await frontApp(desktop)
      if (canonicalBrowserApp(app)) return app
      if (Date.now() >= until) return ''
      await pause(BROWSER_FRONT_POLL_MS)
    }
  }

  // A failed read gives an empty title, which `isOnSite` rejects, so nothing is typed when the
  // title is unknown.
  const frontWindowTitle = async () =>
    (
      await runTool(
        desktop,
        'front window title unavailable',
        '/usr/bin/osascript',
        ['-e', TITLE_SCRIPT],
        TITLE_TIMEOUT_MS,
      )
    )?.trim() ?? ''
  // Also true for `Log in - Replit`, which is why the sign-in test has to follow this one.
  const isOnSite = (title: string) => /replit/i.test(title)

  async function runReplitCue(): Promise<void> {
    const front = await frontApp(desktop)
    const named = canonicalBrowserApp(front) ? front : ''
    // With no browser in front, the app that handles https is the one whose tabs are compared.
    const browser = named || os.applicationFor('https')
    // Has to be read before anything opens. Only an empty list allows closing later; null means
    // the browser didn't tell, and then nothing is closed.
    const tabsBefore = await deps.siteTabs.list(browser)
    const page = await openAndType(named, privateOpenerFor(desktop, browser))
    // With tabs of the user's on the site, nothing tells which ones are Jarn's.
    if (page === 'for the user' || tabsBefore?.length !== 0) return
    // There were no tabs of the site before, so the ones found now are put down to this beat. If
    // this listing fails, the closer has nothing to close.
    const opened = await deps.siteTabs.list(browser)
    deps.closeLater(() => deps.siteTabs.close(browser, opened ?? []))
  }

  /** Returns "for the user" when they are asked to go on in the page. */
  async function openAndType(
    named: string,
    opener: PrivateOpener | null,
  ): Promise<'for the user' | undefined> {
    const target = opener?.app ?? named
    const settleMs = BROWSER_SETTLE_MS + (opener ? PRIVATE_WINDOW_EXTRA_SETTLE_MS : 0)
    const openSite = async () =>
      opener
        ? opener.open(address)
        : (await runTool(desktop, `open ${JSON.stringify(address)} FAILED`, '/usr/bin/open', [
            ...(target ? ['-a', target] : []),
            address,
          ])) !== null

    // A known browser is only activated here, and the page opens once it has the front. Without
    // one, opening the address is itself what brings the default browser forward.
    if (!target ? !(await openSite()) : !(await openMacApp(desktop, target))) return
    const browser = await waitForBrowserFront()
    if (!browser) {
      console.error(
        `[jarn-founder-demo] replit: no browser came frontmost within ${BROWSER_FRONT_TIMEOUT_MS}ms — NOT typing (the prompt would land in whatever is focused)`,
      )
      return
    }
    if (target) {
      const isOpen = await openSite()
      const where = opener ? 'a PRIVATE window' : 'an ordinary tab'
      log(
        `replit: ${JSON.stringify(browser)} has the front, opened ${address} in ${where} → ${isOpen ? 'ok' : 'FAILED'}`,
      )
      if (!isOpen) return
    } else {
      log(
        `replit: ${JSON.stringify(browser)} has the front (default browser, already navigating, ordinary tab — no private opener for it)`,
      )
    }
    await pause(settleMs)
    // The user may have switched apps during the wait, so the earlier answer no longer counts.
    const now = await frontApp(desktop)
    if (!canonicalBrowserApp(now)) {
      log(`replit: ${JSON.stringify(now || 'unknown')} took the front while the page loaded — NOT typing`)
      return
    }

    let title = await frontWindowTitle()
    if (!isOnSite(title)) {
      warn(
        `replit: front window is ${JSON.stringify(title || 'untitled')} — the URL loaded into a background tab; re-opening once to bring it forward`,
      )
      // Tried once only, and its result is not checked: the second title read decides.
      await openSite()
      await pause(settleMs)
      title = await frontWindowTitle()
    }
    if (!isOnSite(title)) {
      log(
        `replit: front window is still ${JSON.stringify(title || 'untitled')} — the Replit tab is not the active one, NOT typing`,
      )
      return
    }
    if (SIGN_IN_TITLE.test(title)) {
      await clipboard.writeText(REPLIT_PROMPT)
      log(
        `replit: front tab is a login page (${JSON.stringify(title)}) — prompt saved to the clipboard, notch bubble shown`,
      )
      showAnswer({
        answerTitle: 'Sign in to Replit first',
        answer: 'We saved the prompt to your clipboard to use later.',
      })
      // This result keeps the caller from registering a closer, so the page stays open for the
      // user to sign in.
      return 'for the user'
    }
    await followFrontWindow()
    // The title is read once more right before the first key. If the page has changed by then, the
    // reply is not ok and nothing is typed.
    const { ok, error } = await typeWhile(desktop, REPLIT_PROMPT, async () =>
      isOnSite(await frontWindowTitle()),
    )
    log(
      `replit: typed the ${REPLIT_PROMPT.length}-char prompt → ${ok ? 'ok' : `FAILED (${error ?? 'Accessibility not granted?'})`}`,
    )
  }

  /** Nothing is typed on Windows. */
  async function runReplitCueWindows(): Promise<void> {
    // Done before the browser opens, so the prompt is there to paste whether or not opening works;
    // both cards rely on that.
    await clipboard.writeText(REPLIT_PROMPT)
    const isOpen = await os.openAddress(address).then(
      () => true,
      () => false,
    )
    log(
      `replit: ${isOpen ? `opened ${address}` : 'could not open a browser'}, ${REPLIT_PROMPT.length}-char prompt on the clipboard`,
    )
    showAnswer(
      isOpen
        ? {
            answerTitle: 'Your prompt is ready',
            answer: 'Replit is open and the prompt is on your clipboard. Paste it in to start the build.',
          }
        : {
            answerTitle: 'Your prompt is ready — open Replit',
            answer: `We saved the prompt to your clipboard. Open ${address.replace(/^https:\/\//, '')} and paste it in.`,
          },
    )
  }

  // Chosen once, when the beat is created.
  return os.name === 'win32' ? runReplitCueWindows : runReplitCue
}
