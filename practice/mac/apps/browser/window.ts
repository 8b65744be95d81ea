/*
 * Builds one browser window with a frame for each tab, and returns the controls that act on it. An
 * address goes through `go` into the tab's history and through `load` into its frame; the page
 * then reports by message, and `hear` passes that to `arrive`, which corrects the history. `sent`
 * and `overtaken` connect the two halves, because they tell an expected page from a link followed
 * inside the page. `show` redraws the controls from `tabs` and `current`. The window starts
 * without a tab, so one must be opened in the foreground before the other controls are used.
 */
import { addressOf, shownAddress, siteAddress } from '../address.ts'
import { element, iconButton } from '../element.ts'
import { nameOf } from '../file-tree.ts'
import { files } from '../home-files.ts'
import { isGerman } from '../language.ts'
import type { MacForApps } from '../practice-app.ts'
import type { PageMessage } from './calls.ts'

interface Tab {
  /** Unique among all windows. */
  id: number
  frame: HTMLIFrameElement
  title: string
  /** The tab's history; `at` is the current index. */
  history: string[]
  /**
   * Starts at -1, so that the first address lands at index 0.
   */
  at: number
  /** Where the browser itself has sent the tab, until a page arrives. */
  sent: string | undefined
  /** Where it had sent the tab just before, if that page had not arrived yet. */
  overtaken: string | undefined
  /** It was opened in the background and has not loaded its page yet. */
  asleep: boolean
}

const startPage = siteAddress('start')
/** How Chrome marks a private window. The title that people see, and the system lists, is that of the page alone. */
const marks = isGerman
  ? { title: 'anonym', button: 'Inkognito' }
  : { title: 'Incognito', button: 'Incognito' }

export type BrowserWindow = ReturnType<typeof openBrowserWindow>

interface BrowserWindowWish {
  isPrivate: boolean
  behind: boolean
  /**
   * Must give a new number at each call, across all windows.
   */
  newTabId(): number
}

export function openBrowserWindow(mac: MacForApps, { isPrivate, behind, newTabId }: BrowserWindowWish) {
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
    // The unanswered address has to be moved before the new one takes its place, since `arrive`
    // compares the two.
    tab.overtaken = tab.sent
    tab.sent = to
    // A frame has a `contentWindow` only while it is in the document, so a sleeping tab's frame is
    // attached before that is read.
    if (tab.asleep) pages.append(tab.frame)
    tab.asleep = false
    // Replacing keeps the tabs out of the host page's history.
    const within = tab.frame.contentWindow
    if (within) within.location.replace(to)
    else tab.frame.src = to
  }

  function go(tab: Tab, to: string) {
    // Other schemes, such as mailto:, go to the Mac and leave the tab's history as it was.
    if (!/^(https?|about):/.test(to)) {
      mac.openAddress(to)
      return
    }
    // Drops the entries ahead of the current one. In [a, b, c] with `at` 1, going to d gives [a,
    // b, d] with `at` 2.
    tab.history.splice(++tab.at, Infinity, to)
    load(tab, to)
    entitle(tab, to)
  }

  function entitle(tab: Tab, at: string, title = '') {
    // The host name stands in until the page reports a title.
    tab.title = tab.frame.title = title || new URL(at).hostname
    show()
  }

  /** Records a page's address after any navigation or redirect. */
  function arrive(tab: Tab, at: string, title: string) {
    const { sent, overtaken } = tab
    // Cleared before the `load` below, which then finds no earlier address. So a dropped
    // navigation is repeated once, not in a loop.
    tab.sent = tab.overtaken = undefined
    if (sent && at === overtaken && at !== sent) {
      // Chromium drops a frame's navigation that begins while the one before it is being committed.
      load(tab, sent)
      return
    }
    // A page that the browser did not ask for, at a new address, is a followed link and gets its
    // own entry. A redirect or a reload overwrites the current entry: sent to /old and arriving at
    // /new leaves only /new.
    const isNew = !sent && tab.history[tab.at] !== at
    if (isNew) tab.history.splice(++tab.at, Infinity, at)
    else tab.history[tab.at] = at
    entitle(tab, at, title)
  }

  function step(by: number) {
    const to = current.history[current.at + by]
    // Beyond either end of the history there is no entry, and the tab stays where it is.
    if (!to) return
    // The index moves before the page loads, so that `arrive` writes to the entry stepped to and
    // the entries ahead survive.
    current.at += by
    load(current, to)
    show()
  }

  function openTab(to: string, { background = false } = {}): Tab {
    const frame = element('iframe', { title: 'New tab' })
    // The sandbox keeps a tab's page from navigating the whole screen.
    frame.setAttribute('sandbox', 'allow-scripts allow-same-origin allow-forms allow-modals')
    const tab: Tab = {
      id: newTabId(),
      frame,
      title: 'New tab',
      history: [],
      at: -1,
      sent: undefined,
      overtaken: undefined,
      asleep: background,
    }
    frame.dataset.tab = String(tab.id)
    tabs.push(tab)
    // The frame stays out of the document, so nothing loads yet. `entitle` redraws the window
    // around `current`, so another tab must already be in front.
    if (background) {
      tab.history[++tab.at] = to
      entitle(tab, to)
      return tab
    }
    pages.append(frame)
    current = tab
    typing = false
    go(tab, to)
    return tab
  }

  function newTab() {
    openTab(startPage)
    address.focus()
  }

  function showTab(tab: Tab) {
    current = tab
    // Unfinished text belongs to the tab being left. With this reset, the field can take the new
    // tab's address.
    typing = false
    if (tab.asleep) load(tab, tab.history[tab.at]!)
    show()
    tab.frame.focus()
  }

  function closeTab(tab: Tab) {
    const at = tabs.indexOf(tab)
    tabs.splice(at, 1)
    tab.frame.remove()
    if (tabs.length === 0) {
      window.close()
      return
    }
    // After the removal, `at` points to the right neighbour. Closing b in [a, b, c] shows c;
    // closing c finds nothing at 2 and shows b.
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
    // Frames are hidden rather than removed, because taking an iframe out of the document discards
    // its page.
    for (const { frame } of tabs) frame.hidden = frame !== current.frame
    const at = current.history[current.at] ?? ''
    const shown = at === startPage ? '' : shownAddress(at)
    // Written only when it differs, so that a redraw does not disturb the caret. In a focused
    // field the new text is selected, and typing replaces it.
    if (!typing && address.value !== shown) {
      address.value = shown
      if (document.activeElement === address) address.select()
    }
    back.disabled = current.at <= 0
    forward.disabled = current.at >= current.history.length - 1
    window.setTitle(current.title, isPrivate ? `${current.title} - Browser (${marks.title})` : current.title)
  }

  async function download(from: string) {
    // Turns "a%20b.txt" in the address into "a b.txt".
    const name = decodeURIComponent(nameOf(new URL(from).pathname))
    const path = files.freeName(`${files.home}/Downloads/${name}`)
    // A failed request becomes undefined and so ends in the same message as an answer with an
    // error status.
    const answer = await fetch(from).catch(() => undefined)
    if (answer?.ok) files.disk.write(path, await answer.text())
    status.hidden = false
    status.textContent = answer?.ok ? `${nameOf(path)} is in Downloads.` : `${name} could not be downloaded.`
    setTimeout(() => {
      status.hidden = true
    }, 6000)
  }

  function hear(event: MessageEvent<PageMessage | null>) {
    // The sender is recognized by its frame. Messages from elsewhere, including the tabs of other
    // browser windows, find no tab here and are ignored.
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
    ...(isPrivate ? [element('button', { type: 'button', className: 'private' }, marks.button)] : []),
  )
  bar.addEventListener('submit', (event) => {
    event.preventDefault()
    // Leaving the field resets `typing` at once, so that `go` can replace the typed text with the
    // full address.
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
  const window = mac.openWindow({ title: 'Browser', width: 860, height: 580, content, behind })
  // From here on `window` is the practice window, hence `globalThis`. The listener removes itself
  // at the first message after the content has left the document.
  const listen = (event: MessageEvent<PageMessage | null>) =>
    content.isConnected ? hear(event) : globalThis.removeEventListener('message', listen)
  globalThis.addEventListener('message', listen)
  return {
    window,
    isPrivate,
    address,
    tabs,
    // A function, because a plain property would keep the tab that was current when the window was
    // made.
    current: () => current,
    openTab,
    newTab,
    showTab,
    closeTab,
    go,
    step,
  }
}
