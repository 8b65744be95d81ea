/*
 * Keeps the practice browser's open windows and offers them in two ways: as menu commands, which
 * act on the front window, and as calls for scripts, which name a window or a tab by its id. The
 * window list and the tab counter are shared by all windows, so a tab's id alone is enough to find
 * its window. Calls that open a window or show a dialog use the Mac remembered by the last
 * `newWindow`, so a window must have been opened before them.
 */
import type { Answers } from '../../../../src/platform/chromium/peer.ts'
import { addressOf } from '../address.ts'
import { appIcon, element } from '../element.ts'
import type { MacForApps, PracticeApp } from '../practice-app.ts'
import { ALLOW_SCRIPTS_ITEM, type BrowserCalls, type BrowserWindowFacts } from './calls.ts'
import { type BrowserWindow, openBrowserWindow } from './window.ts'

/**
 * Closed windows stay in this list until the next call of `windows()` drops them.
 */
let opened: BrowserWindow[] = []
/**
 * Raised before it is used, so the first tab gets 101.
 */
let lastTabId = 100
/** On at first, unlike in a real browser, so that an ask can use the pages at once. */
let allowsScripts = true
/** Known once the browser has been opened. */
let theMac: MacForApps

const idOf = ({ window }: BrowserWindow) => Number(window.element.dataset.window)

/** The front window first. */
function windows(): BrowserWindow[] {
  // The stacking order is read from the page itself: the highest z-index is the front window.
  const depthOf = ({ window }: BrowserWindow) => Number(window.element.style.zIndex)
  // A window counts as closed once its element has left the document.
  opened = opened.filter(({ window }) => window.element.isConnected)
  return opened.toSorted((one, other) => depthOf(other) - depthOf(one))
}

function newWindow(mac: MacForApps, address = '', { isPrivate = false, behind = false } = {}): BrowserWindow {
  theMac = mac
  // The counter is handed over as a function, so that tabs opened later in any window still get
  // ids of their own.
  const window = openBrowserWindow(mac, { isPrivate, behind, newTabId: () => ++lastTabId })
  opened.push(window)
  window.openTab(addressOf(address))
  return window
}

/** Brings the front window forward, or opens one. */
function frontWindow(mac: MacForApps): BrowserWindow {
  // The default is evaluated only when the list is empty, so an open window never leads to a
  // second one.
  const [front = newWindow(mac)] = windows()
  front.window.show()
  return front
}

function findTab(id: number) {
  for (const window of windows()) {
    const tab = window.tabs.find((each) => each.id === id)
    if (tab) return { window, tab }
  }
  throw new Error(`there is no tab ${id}`)
}

export const browser: PracticeApp = {
  name: 'Browser',
  bundleId: 'practice.browser',
  icon: appIcon(
    '#4a63c4',
    '<g fill="none" stroke="#fff" stroke-width="3"><circle cx="32" cy="32" r="17"/><path d="M15 32h34M32 15c-12 10-12 24 0 34M32 15c12 10 12 24 0 34"/></g>',
  ),
  menus: (mac) => ({
    File: [
      {
        label: 'New Tab',
        keys: 'cmd+t',
        // A new window already comes with a tab. Going through `frontWindow` without an open
        // window would give two.
        run: () => (windows()[0] ? frontWindow(mac).newTab() : newWindow(mac)),
      },
      { label: 'New Window', keys: 'cmd+n', run: () => newWindow(mac).address.focus() },
      {
        label: 'New Private Window',
        keys: 'cmd+shift+n',
        run: () => newWindow(mac, '', { isPrivate: true }).address.focus(),
      },
      {
        label: 'Close Tab',
        keys: 'cmd+w',
        run() {
          const [front] = windows()
          front?.closeTab(front.current())
        },
      },
      { label: 'Open Address', keys: 'cmd+l', run: () => frontWindow(mac).address.focus() },
    ],
    View: [
      {
        label: ALLOW_SCRIPTS_ITEM,
        checked: () => allowsScripts,
        run() {
          allowsScripts = !allowsScripts
        },
      },
    ],
    History: [
      { label: 'Back', keys: 'cmd+[', run: () => windows()[0]?.step(-1) },
      { label: 'Forward', keys: 'cmd+]', run: () => windows()[0]?.step(1) },
    ],
  }),
  open(mac, address = '') {
    // A link from another app never opens in a private window.
    const front = windows().find(({ isPrivate }) => !isPrivate)
    front?.window.show()
    // With only private windows open, a new one is made. With an ordinary one and no address,
    // bringing it forward was enough.
    if (!front) newWindow(mac, address)
    else if (address) front.openTab(addressOf(address))
  },
}

const factsOf = (window: BrowserWindow): BrowserWindowFacts => ({
  id: idOf(window),
  isPrivate: window.isPrivate,
  isMinimized: window.window.element.hidden !== false,
  activeTab: window.current().id,
  tabs: window.tabs.map(({ id, title, history, at }) => ({ id, title, url: history[at] ?? '' })),
})

export const browserCalls: Answers<BrowserCalls> = {
  browserState: () => ({ allowsScripts, windows: windows().map(factsOf) }),
  openBrowserWindow: ({ address, behind }) => factsOf(newWindow(theMac, address, { behind })),
  openBrowserTab: ({ window, address, background }) =>
    windows()
      .find((each) => idOf(each) === window)!
      .openTab(addressOf(address), { background }).id,
  navigateTab({ tab: id, address }) {
    const { window, tab } = findTab(id)
    window.go(tab, addressOf(address))
  },
  closeTab({ tab: id }) {
    const { window, tab } = findTab(id)
    window.closeTab(tab)
  },
  showTab({ tab: id }) {
    const { window, tab } = findTab(id)
    window.showTab(tab)
  },
  tabGeometry({ tab: id }) {
    const { window, tab } = findTab(id)
    // The top comes from the window and the other edges from the frame, so the height includes the
    // tabs and the address bar. A window top of 100 and a frame bottom of 680 give an outer height
    // of 580.
    const { top } = window.window.element.getBoundingClientRect()
    const { left, width, bottom } = tab.frame.getBoundingClientRect()
    return { screenX: left, screenY: top, outerWidth: width, outerHeight: bottom - top }
  },
  async showPageDialog({ tab: id, kind, host, message, text }) {
    const { window, tab } = findTab(id)
    window.window.show()
    window.showTab(tab)
    const field =
      kind === 'prompt' ? element('input', { type: 'text', ariaLabel: message, value: text }) : undefined
    const buttons = kind === 'alert' ? ['OK'] : ['OK', 'Cancel']
    const pressed = await theMac.alert({ message: `${host} says`, detail: message, buttons, field })
    // Button 0 is OK. Without a field the result is an empty string, so that OK in a confirm still
    // differs from the null of Cancel.
    return pressed === 0 ? (field?.value ?? '') : null
  },
}
