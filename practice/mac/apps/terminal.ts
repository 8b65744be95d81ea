/*
 * Provides the Terminal app, whose windows each hold a strip of shell tabs. Menu commands reach a
 * window as DOM events on its content element, and `data-front` marks the window that had the
 * focus last. Inside a window, `tabs` and `selected` are the shared state behind adding, selecting
 * and closing tabs, and closing the last tab closes the window.
 */
import { appIcon, element } from './element.ts'
import type { MacForApps, PracticeApp } from './practice-app.ts'
import { SHELL_SIZE } from './shell-link.ts'
import { createTerminalTab, type TerminalTab } from './terminal-tab.ts'

const NEW_TAB_EVENT = 'new-tab'
const CLOSE_TAB_EVENT = 'close-tab'

function openTerminal(mac: MacForApps) {
  const tabs: TerminalTab[] = []
  let selected: TerminalTab | undefined
  const strip = element('div', { role: 'tablist', ariaLabel: 'Tabs' })
  const content = element('div', { className: 'practice-app terminal' }, strip)
  const window = mac.openWindow({
    title: 'Terminal',
    width: 600,
    height: 380,
    content,
    mayClose() {
      // `splice(0)` empties the list before any tab ends, so when the sockets report their
      // closing, `close` no longer finds the tabs and does nothing.
      for (const tab of tabs.splice(0)) tab.end()
      return true
    },
  })

  // A tab's own title lacks the size.
  const showTitle = (tab: TerminalTab) =>
    window.setTitle(`${tab.title()} — ${SHELL_SIZE.cols}×${SHELL_SIZE.rows}`)

  function select(tab: TerminalTab) {
    selected = tab
    // A single tab needs no strip.
    strip.hidden = tabs.length < 2
    for (const each of tabs) each.setSelected(each === tab)
    showTitle(tab)
  }

  // May run twice for one tab: once from the menu, and again when the tab's socket closes. The
  // second call stops because the tab has left the list, which is why it is removed before it is
  // ended.
  function close(tab: TerminalTab | undefined) {
    if (!tab || !tabs.includes(tab)) return
    tabs.splice(tabs.indexOf(tab), 1)
    tab.end()
    // Closing a background tab keeps the selection. Closing the selected one moves to the last:
    // with A, B and C open and A selected, C comes next.
    if (tabs.length === 0) window.close()
    else select(selected && selected !== tab ? selected : tabs.at(-1)!)
  }

  function addTab() {
    const tab: TerminalTab = createTerminalTab({
      // A background tab changes only its own button; the window's title belongs to the selected
      // tab.
      onTitle: () => tab === selected && showTitle(tab),
      onChosen() {
        window.show()
        select(tab)
      },
      onEnded: () => close(tab),
    })
    // The tab must be listed before `select`, which goes through the list to show one panel and
    // hide the others.
    tabs.push(tab)
    strip.append(tab.button)
    content.append(tab.panel)
    select(tab)
  }

  content.addEventListener(NEW_TAB_EVENT, addTab)
  content.addEventListener(CLOSE_TAB_EVENT, () => close(selected))
  // `focusin` bubbles, unlike `focus`, so one listener covers the fields of all the tabs. It marks
  // this window and unmarks the others.
  content.addEventListener('focusin', () => {
    for (const each of document.querySelectorAll('.terminal'))
      each.toggleAttribute('data-front', each === content)
  })
  addTab()
}

/** Returns false when Terminal has no window. */
function tellFrontWindow(event: string): boolean {
  // Before any window has been marked, or after the marked one is gone, the first one in the
  // document is used.
  const front = document.querySelector('.terminal[data-front]') ?? document.querySelector('.terminal')
  // The event can't be cancelled, so `dispatchEvent` returns true whenever there was a window.
  return front?.dispatchEvent(new Event(event)) ?? false
}

export const terminal: PracticeApp = {
  name: 'Terminal',
  bundleId: 'practice.terminal',
  icon: appIcon(
    '#2c313a',
    '<path d="m18 24 9 8-9 8M32 42h14" fill="none" stroke="#e8ecf2" stroke-width="4" stroke-linecap="round" stroke-linejoin="round"/>',
  ),
  menus: (mac) => ({
    Shell: [
      { label: 'New Window', keys: 'cmd+n', run: () => openTerminal(mac) },
      {
        label: 'New Tab',
        keys: 'cmd+t',
        // Without a window there is nothing to add a tab to, so a new window opens, which brings
        // its own first tab.
        run: () => void (tellFrontWindow(NEW_TAB_EVENT) || openTerminal(mac)),
      },
      { label: 'Close Tab', keys: 'cmd+w', run: () => void tellFrontWindow(CLOSE_TAB_EVENT) },
    ],
  }),
  open: openTerminal,
}
