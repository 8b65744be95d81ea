import { type Commands, numbersOf, Refusal } from '../../../../src/helper/program/commands/command.ts'
import type { BrowserPages } from '../browser-pages.ts'
import type { MacForHelper } from '../deps.ts'
import { callOn } from '../nodes.ts'
import { flat, isOnScreen, type ReadWindow, type Sight } from '../sight.ts'

const tabsOf = ({ elements }: ReadWindow) => elements.filter(({ role }) => role === 'tab')

/** A browser shows one page of its tabs at a time. */
export const addressOf = ({ elements }: ReadWindow) =>
  elements.find(({ role }) => role === 'webarea')?.url ?? ''

/** The helper's commands for web pages and tabs. */
export function createBrowserCommands(mac: MacForHelper, sight: Sight, pages?: BrowserPages): Commands {
  async function browserWindows() {
    const windows = (await sight.read()).filter(
      (window) => isOnScreen(window) && window.app.name === 'Browser' && tabsOf(window).length > 0,
    )
    pages?.request(windows)
    return windows
  }

  async function windowOf(pid: number, index: number) {
    const windows = (await browserWindows()).filter(({ app }) => app.pid === pid)
    const window = windows[index]
    if (!window) throw new Refusal('window-not-found')
    return window
  }

  return {
    async url() {
      const [windows, front] = await Promise.all([sight.read(), sight.front()])
      const window = windows.find((each) => isOnScreen(each) && each.app.pid === front.pid && !each.alert)
      if (window) pages?.request([window])
      const url = window && addressOf(window)
      if (!url) throw new Refusal('no-url')
      return { ok: true, url }
    },

    browserurls: async () =>
      (await browserWindows()).map((window) => ({ app: window.app.name, url: addressOf(window) })),

    async browsertabs() {
      const [windows, front] = await Promise.all([browserWindows(), sight.front()])
      return windows.map((window) => ({
        app: window.app.name,
        pid: window.app.pid,
        window: windows.filter(({ app }) => app.pid === window.app.pid).indexOf(window),
        ...flat(window.bounds),
        url: addressOf(window),
        frontmost: window === windows[0] && window.app.pid === front.pid,
        tabs: tabsOf(window).map(({ name, selected }, index) => ({ index, title: name, selected })),
      }))
    },

    async focustab({ args }) {
      const [pid, index, tab] = numbersOf(args.slice(0, 3)) as [number, number, number]
      const window = await windowOf(pid, index)
      const element = tabsOf(window)[tab]
      if (!element) return { ok: true, pressed: false, error: 'tab-not-found' }
      await mac.screen.call('changeWindow', { window: window.id, focus: true })
      await callOn(mac.devtools, element, 'function () { this.click() }')
      return { ok: true, pressed: true }
    },

    async apptabs({ args }) {
      const [pid] = numbersOf(args.slice(0, 1))
      const windows = (await sight.read()).filter((window) => window.app.pid === pid && !window.alert)
      return {
        ok: true,
        windows: windows.map((window) => ({
          id: window.id,
          title: window.title,
          tabs: tabsOf(window).map(({ name, selected }, index) => ({ index, title: name, selected })),
        })),
      }
    },
  }
}
