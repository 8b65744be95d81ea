import type { StandInApp, StandInElement } from './desk.testing.ts'

const frame = { x: 0, y: 0, w: 800, h: 600 }
const NEW_TAB = 'about:newtab'

interface FirefoxOptions {
  pid: number
  /** The address of its first window. */
  url: string
  pageAt(url: string): StandInElement[]
  /** Addresses to which it completes what is typed into the address field. */
  visited?: string[]
  /** It shows no suggestions, so that no address can be chosen. */
  refusesAddresses?: boolean
  /** Called when a window opens. */
  opened?(): void
}

/** A Firefox that shows its pages, and loads the selected suggestion below its address field when that is pressed. */
export function createStandInFirefox(options: FirefoxOptions): StandInApp {
  const { pid, pageAt, visited = [], refusesAddresses, opened } = options
  let lastId = 70

  function createWindow(url: string): StandInApp['windows'][number] {
    const id = ++lastId
    const page: StandInElement = { role: 'AXWebArea', frame }
    const tab: StandInElement = { role: 'AXRadioButton', subrole: 'AXTabButton', value: 1, frame }
    const suggestions: StandInElement = { role: 'AXList', frame, children: [] }
    const field: StandInElement = {
      role: 'AXComboBox',
      value: url,
      frame,
      more: { AXDOMIdentifier: 'urlbar-input' },
      taken: suggest,
    }
    const preloaded: StandInElement = { role: 'AXWebArea', title: 'New Tab', url: NEW_TAB, frame }

    function load(address: string): void {
      const [title = {} as StandInElement, ...children] = pageAt(address)
      Object.assign(page, {
        url: address,
        title: title.title ?? '',
        children,
        more: { AXLoadingProgress: 1 },
      })
      tab.title = title.title ?? 'New Tab'
      suggestions.children = []
    }

    function suggest(): void {
      const typed = String(field.value)
      // A space at the end prevents it.
      const address = visited.find((each) => each.startsWith(typed)) ?? typed.trim()
      const row = { role: 'AXStaticText', value: `${address} — Visit`, selected: true, frame }
      suggestions.children = refusesAddresses ? [] : [{ ...row, taken: () => load(address) }]
    }

    load(url)
    return {
      id,
      role: 'AXWindow',
      frame: { ...frame },
      children: [{ role: 'AXTabGroup', frame, children: [tab] }, field, suggestions, page, preloaded],
      closeButton: {
        role: 'AXButton',
        frame,
        taken: () =>
          void app.windows.splice(
            app.windows.findIndex((each) => each.id === id),
            1,
          ),
      },
    }
  }

  const newWindow: StandInElement = {
    role: 'AXMenuItem',
    title: 'Neues Fenster',
    frame,
    more: { AXMenuItemCmdChar: 'N', AXMenuItemCmdModifiers: 0 },
    taken() {
      app.windows.unshift(createWindow(NEW_TAB))
      opened?.()
    },
  }
  const file = { role: 'AXMenuBarItem', title: 'Ablage', frame }
  const menu = { role: 'AXMenu', frame, children: [newWindow] }
  const app: StandInApp = {
    pid,
    name: 'Firefox',
    bundle: 'org.mozilla.firefox',
    pagesSwitch: 'AXEnhancedUserInterface',
    menuBar: { role: 'AXMenuBar', frame, children: [file, { ...file, children: [menu] }] },
    windows: [createWindow(options.url)],
  }
  return app
}
