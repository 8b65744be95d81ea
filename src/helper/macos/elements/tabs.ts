import type { Frame } from '../../../shared/desktop/frame.ts'
import type { Windows } from '../../program/back.ts'
import { type Commands, numbersOf, Refusal } from '../../program/commands/command.ts'
import type { RunningApps } from '../desktop/apps.ts'
import { rounded } from '../desktop/places.ts'
import type { Ref } from '../system/functions.ts'
import type { Objects } from '../system/objects.ts'
import type { Attributes } from './attributes.ts'
import { CHROMIUM_BROWSERS, type PageTrees } from './page-trees.ts'
import type { ElementReader } from './read-element.ts'
import { ifReadable } from './read-window.ts'

const OTHER_BROWSERS = /^(duckduckgo|firefox|orion|safari|tor browser|zen)\b/i

/** All windows of an app are read within this time. */
const READ_MS = 1500
/** These hold many elements, but no tabs. */
const LONG_LISTS = new Set(['AXTable', 'AXOutline', 'AXList', 'AXBrowser'])

interface TabStrip {
  /** The window's number. */
  id: number | undefined
  title: string
  frame: Frame | undefined
  tabs: { element: Ref; title: string; selected: boolean }[]
  /** The address of the page that it shows. */
  url: string
}

interface TabsDeps {
  objects: Objects
  attributes: Attributes
  readElement: ElementReader
  running: RunningApps
  windows: Windows
  pageTrees: PageTrees
}

/** The commands for the tabs of browsers and other apps. */
export function createTabCommands({
  objects,
  attributes,
  readElement,
  running,
  windows,
  pageTrees,
}: TabsDeps): Commands {
  function readStrip(window: Ref, deadline: number): TabStrip {
    const { label: title, frame, children } = readElement(window)
    const strip: TabStrip = { id: attributes.windowIdOf(window), title, frame, tabs: [], url: '' }

    function visit(refs: readonly Ref[], parent: string): void {
      for (const ref of refs) {
        if (performance.now() > deadline) return
        const element = ifReadable(() => readElement(ref))
        if (!element) continue
        const { role, subrole, label, facts, children } = element
        const isTab = subrole === 'AXTabButton' || (parent === 'AXTabGroup' && role === 'AXRadioButton')
        if (role === 'AXWebArea') strip.url ||= facts.url ?? ''
        else if (isTab) {
          const selected = facts.checked === true || facts.selected === true
          strip.tabs.push({ element: ref, title: label, selected })
        } else if (!LONG_LISTS.has(role)) visit(children, role)
      }
    }

    visit(children, '')
    return strip
  }

  /** The windows in the order in which the app lists them. */
  function readStrips(pid: number): TabStrip[] {
    const deadline = performance.now() + READ_MS
    pageTrees.request(pid)
    const listed = objects.listOf(attributes.read(attributes.app(pid), 'AXWindows'))
    return listed.map((window) => readStrip(window, deadline))
  }

  const tabRows = ({ tabs }: TabStrip) =>
    tabs.map(({ title, selected }, index) => ({ index, title, selected }))

  async function browserWindows() {
    const { apps } = await running.apps.running()
    return apps
      .filter(({ name }) => CHROMIUM_BROWSERS.test(name) || OTHER_BROWSERS.test(name))
      .flatMap(({ name: app, pid }) =>
        objects.release(() => {
          try {
            return readStrips(pid).flatMap((strip, window) =>
              strip.frame
                ? [{ app, pid, window, ...rounded(strip.frame), url: strip.url, tabs: tabRows(strip) }]
                : [],
            )
          } catch {
            // The other browsers are listed without one that doesn't answer.
            return []
          }
        }),
      )
  }

  return {
    browserurls: async () =>
      (await browserWindows()).filter(({ url }) => url).map(({ app, url }) => ({ app, url })),

    async browsertabs() {
      const front = running.frontPid()
      const strips = await browserWindows()
      return strips.map((strip) => ({ ...strip, frontmost: strip === strips[0] && strip.pid === front }))
    },

    async focustab({ args }) {
      const [pid, window, tab] = numbersOf(args.slice(0, 3)) as [number, number, number]
      const { pressed, id, at } = objects.release(() => {
        const strip = readStrips(pid)[window]
        if (!strip?.frame) throw new Refusal('window-not-found')
        const element = strip.tabs[tab]?.element
        if (element) attributes.perform(element, 'AXPress')
        return { pressed: element !== undefined, id: strip.id, at: strip.frame }
      })
      // Two maximized windows have the same place.
      await windows.raise({ pid, id, at })
      return { ok: true, pressed, ...(pressed ? {} : { error: 'tab-not-found' }) }
    },

    async apptabs({ args }) {
      const [pid] = numbersOf(args.slice(0, 1))
      const strips = objects.release(() =>
        readStrips(pid!).map((strip) => ({ title: strip.title, tabs: tabRows(strip) })),
      )
      return { ok: true, windows: strips }
    },
  }
}
