/*
 * Draws a small browser with tabs, an address field and downloads, each tab being an iframe.
 * Navigation that starts here goes through `go` or `step` to `load`; the pages report by message
 * where they have arrived, and `arrive` brings the tab's history in line. `show` then redraws the
 * strip, field and buttons from `tabs` and `current`. It needs a current tab and the window, so a
 * tab is opened only once `openBrowser` has returned.
 */
import { addressOf, shownAddress, siteAddress } from './address.ts'
import { appIcon, element, iconButton, oneWindow } from './element.ts'
import { nameOf } from './file-tree.ts'
import { files } from './home-files.ts'
import type { MacForApps, PracticeApp } from './practice-app.ts'

interface Tab {
  frame: HTMLIFrameElement
  title: string
  /** The tab's history; `at` is the current index. */
  history: string[]
  /**
   * Starts at -1, before the first entry, so that the first `go` writes index 0.
   */
  at: number
  /** The browser itself started the navigation. */
  sent: boolean
}

/** A message to the browser about the page in a tab. */
export interface PageMessage {
  kind: 'shown' | 'download' | 'open' | 'new-tab'
  address: string
  title: string
}

const startPage = siteAddress('start')

function openBrowser(mac: MacForApps) {
  const tabs: Tab[] = []
  let current: Tab
  /** Text being typed in the address field is kept while the page navigates. */
  let typing = false

  const strip = element('div', { role: 'tablist', ariaLabel: 'Tabs', className: 'tabs' })
  const address = element('input', {
    type: 'text',
    ariaLabel: 'Address',
    placeholder: 'Search or enter an address',
    autocomplete: 'off',
    spellcheck: false,
  })
  const pages = element('div', { className: 'pages' })
  const status = element('p', { role: 'status', className: 'status', hidden: true })
  const back = iconButton('back', 'Back', () => step(-1))
  const forward = iconButton('forward', 'Forward', () => step(1))

  function load(tab: Tab, to: string) {
    // Tells `arrive` that the next page shown in this tab already has its entry in the history.
    tab.sent = true
    // Replacing keeps the tabs out of the host page's history.
    const within = tab.frame.contentWindow
    if (within) within.location.replace(to)
    else tab.frame.src = to
  }

  function go(tab: Tab, to: string) {
    if (!/^(https?|about):/.test(to)) {
      mac.openAddress(to)
      return
    }
    // Drops what lay ahead, as a new page ends the way forward: with a, b, c and `at` 0, going to
    // d leaves a, d and `at` 1.
    tab.history.splice(++tab.at, Infinity, to)
    load(tab, to)
    entitle(tab, to)
  }

  function entitle(tab: Tab, at: string, title = '') {
    tab.title = tab.frame.title = title || new URL(at).hostname
    show()
  }

  /** Records a page's address after any navigation or redirect. */
  function arrive(tab: Tab, at: string, title: string) {
    // A link followed inside the page was not sent from here, so it adds an entry: a becomes a, b.
    // A redirect after `load` replaces the entry that was sent, or Back would lead into the same
    // redirect again. A reload changes nothing.
    const isNew = !tab.sent && tab.history[tab.at] !== at
    if (isNew) tab.history.splice(++tab.at, Infinity, at)
    else tab.history[tab.at] = at
    tab.sent = false
    entitle(tab, at, title)
  }

  function step(by: number) {
    // Undefined before the first and after the last entry, and the step is then ignored. Unlike
    // `go`, a step keeps the entries on both sides.
    const to = current.history[current.at + by]
    if (!to) return
    current.at += by
    load(current, to)
    show()
  }

  function openTab(to: string) {
    const frame = element('iframe', { title: 'New tab' })
    // The sandbox keeps a tab's page from navigating the whole screen.
    frame.setAttribute('sandbox', 'allow-scripts allow-same-origin allow-forms allow-modals')
    const tab: Tab = { frame, title: 'New tab', history: [], at: -1, sent: false }
    tabs.push(tab)
    // The frame must be in the pages before `go`, and the tab must be current, since `go` ends by
    // redrawing from `current`.
    pages.append(frame)
    current = tab
    typing = false
    go(tab, to)
  }

  function newTab() {
    openTab(startPage)
    address.focus()
  }

  function showTab(tab: Tab) {
    current = tab
    typing = false
    show()
    tab.frame.focus()
  }

  function closeTab(tab: Tab) {
    const at = tabs.indexOf(tab)
    tabs.splice(at, 1)
    tab.frame.remove()
    // The last tab takes the window with it. Returning here matters, since no tab is left for
    // `show` to draw.
    if (tabs.length === 0) {
      window.close()
      return
    }
    // After the removal, the right neighbour sits at the same index. For the last tab there is
    // none, so the left one is taken.
    if (tab === current) showTab(tabs[at] ?? tabs[at - 1]!)
    else show()
  }

  function show() {
    strip.replaceChildren(
      ...tabs.map((tab) =>
        element(
          'div',
          { className: tab === current ? 'tab current' : 'tab', role: 'presentation' },
          element(
            'button',
            {
              type: 'button',
              role: 'tab',
              ariaSelected: String(tab === current),
              onclick: () => showTab(tab),
            },
            tab.title,
          ),
          iconButton('close', `Close ${tab.title}`, () => closeTab(tab)),
        ),
      ),
      iconButton('plus', 'New tab', newTab),
    )
    for (const { frame } of tabs) frame.hidden = frame !== current.frame
    const at = current.history[current.at] ?? ''
    // The start page leaves the field empty, so that its placeholder shows.
    const shown = at === startPage ? '' : shownAddress(at)
    // Writing the value would drop the selection, so it is written only when it differs, and
    // selected again if the field has the focus. Typing over it then replaces the whole address.
    if (!typing && address.value !== shown) {
      address.value = shown
      if (document.activeElement === address) address.select()
    }
    back.disabled = current.at <= 0
    forward.disabled = current.at >= current.history.length - 1
    window.setTitle(current.title)
  }

  async function download(from: string) {
    // The address has its name encoded, so "my%20notes.txt" is saved as "my notes.txt". The status
    // names the path's last part, which `freeName` may have changed.
    const name = decodeURIComponent(nameOf(new URL(from).pathname))
    const path = files.freeName(`${files.home}/Downloads/${name}`)
    // A failed connection and an error status end alike: nothing is written, and the status says
    // so.
    const answer = await fetch(from).catch(() => undefined)
    if (answer?.ok) files.disk.write(path, await answer.text())
    status.hidden = false
    status.textContent = answer?.ok ? `${nameOf(path)} is in Downloads.` : `${name} could not be downloaded.`
    setTimeout(() => {
      status.hidden = true
    }, 6000)
  }

  function hear(event: MessageEvent<PageMessage | null>) {
    // The frame that sent the message decides which tab it is about, also when that tab is in the
    // background. Messages from elsewhere find no tab and are dropped.
    const tab = tabs.find(({ frame }) => frame.contentWindow === event.source)
    if (!tab || !event.data) return
    const { kind, address, title } = event.data
    if (kind === 'shown') arrive(tab, address, title)
    else if (kind === 'download') void download(address)
    else if (kind === 'new-tab') openTab(address)
    else if (kind === 'open') mac.openAddress(address)
  }

  const bar = element(
    'form',
    { className: 'address-bar' },
    back,
    forward,
    iconButton('reload', 'Reload', () => load(current, current.history[current.at]!)),
    address,
  )
  bar.addEventListener('submit', (event) => {
    event.preventDefault()
    // The blur ends `typing` before `go` redraws. Otherwise the field would keep the typed text
    // instead of the resolved address.
    address.blur()
    go(current, addressOf(address.value))
  })
  address.addEventListener('focus', () => address.select())
  address.addEventListener('input', () => {
    typing = true
  })
  address.addEventListener('blur', () => {
    typing = false
  })

  const content = element('div', { className: 'practice-app browser' }, strip, bar, pages, status)
  // Hides the global `window` in this whole function, which is why the message listener goes on
  // `globalThis`.
  const window = mac.openWindow({ title: 'Browser', width: 860, height: 580, content })
  // The listener removes itself at the first message after the browser's content has left the
  // document, so closing the window needs no clean-up of its own.
  const listen = (event: MessageEvent<PageMessage | null>) =>
    content.isConnected ? hear(event) : globalThis.removeEventListener('message', listen)
  globalThis.addEventListener('message', listen)
  return { window, openTab, newTab, closeTab: () => closeTab(current), address, tabs }
}

const theBrowser = oneWindow(openBrowser)

export const browser: PracticeApp = {
  name: 'Browser',
  bundleId: 'practice.browser',
  icon: appIcon(
    '#4a63c4',
    '<g fill="none" stroke="#fff" stroke-width="3"><circle cx="32" cy="32" r="17"/><path d="M15 32h34M32 15c-12 10-12 24 0 34M32 15c12 10 12 24 0 34"/></g>',
  ),
  menus: (mac) => ({
    File: [
      { label: 'New Tab', keys: 'cmd+t', run: () => theBrowser(mac).newTab() },
      { label: 'Close Tab', keys: 'cmd+w', run: () => theBrowser(mac).closeTab() },
      { label: 'Open Address', keys: 'cmd+l', run: () => theBrowser(mac).address.focus() },
    ],
  }),
  open(mac, address) {
    const open = theBrowser(mac)
    // Opening the browser again without an address keeps its tabs as they are. Without any tab,
    // the empty text resolves to the start page.
    if (address || open.tabs.length === 0) open.openTab(addressOf(address ?? ''))
  },
}
