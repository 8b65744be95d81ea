import type { BrowserStrip, BrowserTab } from '../../../../shared/ipc/desktop.ts'
import { placeKey } from '../../names/url-key.ts'
import { sameStrip } from '../os/close-tabs.ts'

export interface SignInTabDeps {
  strips(): Promise<BrowserStrip[]>
  /** The address of the page that the user has in front. */
  frontUrl(): Promise<string | undefined>
}

/** Finds a tab again although its title changes when it loads a page: it is the one that no other tab accounts for. */
function findAgain(
  tab: BrowserTab,
  before: readonly BrowserTab[],
  now: readonly BrowserTab[],
): BrowserTab | undefined {
  const nearest = (tabs: readonly BrowserTab[], index: number) =>
    tabs.toSorted((a, b) => Math.abs(a.index - index) - Math.abs(b.index - index))[0]
  const unclaimed = new Set(now)
  const titled = (title: string) => [...unclaimed].filter((each) => each.title === title)
  for (const other of before) {
    const match = other !== tab && nearest(titled(other.title), other.index)
    if (match) unclaimed.delete(match)
  }
  return nearest(titled(tab.title), tab.index) ?? nearest([...unclaimed], tab.index)
}

/**
 * Returns a reader of the address in the tab that shows the sign-in page, which gives nothing while another tab is
 * selected or once the user has closed that one. It reads the front page only when the tab's window has closed, or when
 * the browser does not list all its tabs.
 */
export async function followSignInTab(
  signInUrl: string,
  { strips, frontUrl }: SignInTabDeps,
): Promise<SignInTabDeps['frontUrl']> {
  const showingSignIn = (all: BrowserStrip[]) => all.find(({ url }) => placeKey(url) === placeKey(signInUrl))
  const selectedIn = (strip?: BrowserStrip) => strip?.tabs.find(({ selected }) => selected)
  const listed = await strips().catch(() => [])
  if (listed.length === 0) return frontUrl
  // A browser may give a page's address only some seconds after it was first asked. It is not in front while the user
  // still has the keyboard in Jarn's answer.
  const unread = listed.filter(({ url }) => !url)
  let window =
    showingSignIn(listed) ?? (unread.length === 1 ? unread[0] : unread.find((each) => each.frontmost))
  let tab = selectedIn(window)
  let isClosed = false

  return async () => {
    if (isClosed) return undefined
    if (window && !tab) return frontUrl()
    const all = await strips()
    if (!window || !tab) {
      // The user had already moved to another tab, so the sign-in tab is known only once it shows again.
      window = showingSignIn(all)
      tab = selectedIn(window)
      return undefined
    }
    // An empty list may be a failed read.
    if (all.length === 0) return undefined
    const now = sameStrip(window, all)
    if (!now) return frontUrl()
    tab = findAgain(tab, window.tabs, now.tabs)
    // A busy browser lists only some of its tabs, so the list must have all the others and the selected one.
    isClosed = !tab && now.tabs.length === window.tabs.length - 1 && selectedIn(now) !== undefined
    window = now
    if (isClosed) return undefined
    if (!tab) return frontUrl()
    return (tab.selected && now.url) || undefined
  }
}
