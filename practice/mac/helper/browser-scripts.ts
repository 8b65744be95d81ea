// What the practice browser does for Jarn's AppleScripts. The errors are worded as the real ones are.
import { revealScript, toggleScript } from '../../../src/main/browsers/apple-events/scripts/menu.ts'
import { frontTabScript, pinnedTabScript } from '../../../src/main/browsers/apple-events/scripts/page.ts'
import * as windowScripts from '../../../src/main/browsers/apple-events/scripts/windows.ts'
import { navigateScript } from '../../../src/main/browsers/tabs/stay-in-tab.ts'
import { jxaPublicTabsScript, jxaTabsScript } from '../../../src/main/browsers/tabs/tab-lists.ts'
import { ALLOW_SCRIPTS_ITEM } from '../apps/browser/calls.ts'
import type { MacForTools } from './deps.ts'

/**
 * The ids are read out of the script's text by findBrowserScript, while the `args` of a Script are
 * handed over by the caller.
 */
type Ids = { windowId?: number; tabId?: number; skip?: number[] }
/**
 * The result may be a number, such as a count of windows or the id of a tab, as well as a text.
 */
type Script = (mac: MacForTools, args: string[], ids: Ids) => Promise<unknown>

const BROWSER = { app: 'Browser', family: 'chromium' } as const
/** The templates are built with these ids, which then stand for any. */
const ANY = { ...BROWSER, windowId: 987_654_321, tabId: 876_543_219 }

/**
 * It returns `never`, so it can stand to the right of `??` and leave the value before it without
 * undefined.
 */
const refuse = (text: string): never => {
  throw new Error(`Browser got an error: ${text}`)
}
const stateOf = ({ screen }: MacForTools) => screen.call('browserState')
/**
 * Asks for the running apps and not for windows, because a browser without a window is running
 * too; toggle treats the two cases differently.
 */
const isRunning = async ({ sight }: MacForTools) =>
  (await sight.apps()).some(({ name }) => name === BROWSER.app)

/** Without ids, the front window and its active tab. */
async function find(mac: MacForTools, { windowId, tabId, skip = [] }: Ids) {
  // Windows, tabs and the setting for scripts come from one reading, so they belong to the same
  // moment.
  const state = await stateOf(mac)
  const { allowsScripts } = state
  // Skipped windows go before one is chosen. With windows 5 and 7 and 5 skipped, a call without
  // ids gets 7; with both skipped, it fails with -1719.
  const windows = state.windows.filter(({ id }) => !skip.includes(id))
  const window =
    (windowId ? windows.find(({ id }) => id === windowId) : windows[0]) ??
    refuse(
      windowId ? `Can’t get window id ${windowId}. (-1728)` : 'Can’t get window 1. Invalid index. (-1719)',
    )
  // The tab is searched for only in the window that was found, so an id that belongs to another
  // window is refused.
  const tab =
    window.tabs.find(({ id }) => id === (tabId ?? window.activeTab)) ??
    refuse(`Can’t get tab 1 of window id ${window.id} whose id = ${tabId}. Invalid index. (-1719)`)
  return { window, tab, allowsScripts }
}

const runInTab: Script = async (mac, [script = ''], ids) => {
  // The tab is looked up before the setting is checked, so a closed tab is reported as such even
  // while scripts are turned off.
  const { window, tab, allowsScripts } = await find(mac, ids)
  if (!allowsScripts) {
    refuse(
      `Executing JavaScript through AppleScript is turned off. To turn it on, from the menu bar, go to View > Developer > ${ALLOW_SCRIPTS_ITEM}. (12)`,
    )
  }
  // The ids precede the value because a script for the front tab doesn't know them beforehand. Tab
  // 34 of window 12 gives "12\t34\tshop.localhost"; a null or undefined value becomes "missing
  // value", the text AppleScript has for it.
  return `${window.id}\t${tab.id}\t${(await mac.runInTab(tab.id, script)) ?? 'missing value'}`
}

/**
 * Without `enable` it only reports the state. The menu command is reached only when the browser
 * runs, has a window and doesn't allow scripts yet, so an enabled setting is left alone.
 */
const toggle =
  (enable: boolean): Script =>
  async (mac) => {
    if (!mac.sight.isTrusted()) throw new Error('osascript is not allowed assistive access. (-25211)')
    if (!(await isRunning(mac))) return 'not-running'
    const { allowsScripts, windows } = await stateOf(mac)
    if (allowsScripts) return 'on'
    if (windows.length === 0) return 'disabled'
    if (enable) await mac.screen.call('runCommand', { app: BROWSER.app, path: ['View', ALLOW_SCRIPTS_ITEM] })
    return enable ? 'on' : 'off'
  }

const addTab = ({ screen }: MacForTools, window: number, address = '') =>
  screen.call('openBrowserTab', { window, address })

/**
 * Moves the window only when arguments were given. The reply is read afresh from the sight in both
 * cases, so it tells where the window is now and not what was asked for.
 */
const bounds: Script = async (mac, args, ids) => {
  const { window } = await find(mac, ids)
  const [x = 0, y = 0, width = 0, height = 0] = args.map(Number)
  if (args.length > 0)
    await mac.screen.call('changeWindow', { window: window.id, bounds: { x, y, width, height } })
  const now = (await mac.sight.windows()).find(({ id }) => id === window.id)!.bounds
  return [now.x, now.y, now.width, now.height].map(Math.round).join(' ')
}

/**
 * The window is looked up first, so an unknown id ends in the error of find and not in the reply.
 */
const changeWindow =
  (change: { close: true } | { focus: true }, reply: string): Script =>
  async (mac, _, ids) => {
    await mac.screen.call('changeWindow', { window: (await find(mac, ids)).window.id, ...change })
    return reply
  }

/** Without `behind`, the window comes to the front if the browser is there already. */
const newWindow =
  (behind: boolean): Script =>
  async (mac, [address = '']) => {
    // Starting the browser gives it a front window, which is sent to the address; opening one more
    // would leave two. `behind` has no effect on this path.
    if (!(await isRunning(mac))) {
      await mac.openApp(BROWSER.app)
      const { window, tab } = await find(mac, {})
      await mac.screen.call('navigateTab', { tab: tab.id, address })
      return `${window.id}\t${tab.id}`
    }
    // While another app is in front, the window is opened behind, whatever the script asks for.
    const isFront = (await mac.sight.front()).name === BROWSER.app
    const { id, activeTab } = await mac.screen.call('openBrowserWindow', {
      address,
      behind: behind || !isFront,
    })
    return `${id}\t${activeTab}`
  }

/**
 * Pairs a script's text with what the practice browser does for it. The texts come from the
 * functions that the main program uses, so a new wording there needs no change here. An option
 * that alters the text needs an entry of its own, as `behind` has. The first entry that matches is
 * used.
 */
const SCRIPTS: [string, Script][] = [
  [frontTabScript(BROWSER), runInTab],
  [frontTabScript(BROWSER, [ANY.windowId]), runInTab],
  [pinnedTabScript(ANY), runInTab],
  [toggleScript(BROWSER, false), toggle(false)],
  [toggleScript(BROWSER, true), toggle(true)],
  [
    revealScript(BROWSER),
    async (mac) => ((await isRunning(mac)) ? mac.openApp(BROWSER.app).then(() => 'shown') : 'not-running'),
  ],
  [
    jxaTabsScript(BROWSER),
    async (mac) =>
      JSON.stringify(
        (await stateOf(mac)).windows.flatMap(({ tabs }) => tabs.map(({ title, url }) => ({ title, url }))),
      ),
  ],
  [
    jxaPublicTabsScript(BROWSER),
    async (mac) =>
      JSON.stringify(
        (await stateOf(mac)).windows
          .filter(({ isPrivate }) => !isPrivate)
          .flatMap(({ id: windowId, tabs }) =>
            tabs.map(({ id: tabId, title, url }) => ({ windowId, tabId, title, url })),
          ),
      ),
  ],
  [
    navigateScript(BROWSER.app)!.join('\n'),
    async (mac, [address = '', expected]) => {
      // The caller names the address it expects in the front tab. If the tab shows another by now,
      // nothing is navigated and the reply is "MOVED".
      const { tab } = await find(mac, {})
      if (tab.url !== expected) return 'MOVED'
      await mac.screen.call('navigateTab', { tab: tab.id, address })
      return 'OK'
    },
  ],
  [windowScripts.windowCountScript(BROWSER), async (mac) => (await stateOf(mac)).windows.length],
  [windowScripts.newWindowScript(BROWSER), newWindow(false)],
  [windowScripts.newWindowScript(BROWSER, { behind: true }), newWindow(true)],
  [
    windowScripts.newTabScript(BROWSER, ANY.windowId),
    async (mac, [address], ids) => addTab(mac, (await find(mac, ids)).window.id, address),
  ],
  [
    windowScripts.frontWindowTabScript(BROWSER, [ANY.windowId]),
    async (mac, [address], { skip = [] }) => {
      // Takes the first window in the browser's order that is neither private, minimized nor
      // skipped. Having none is an ordinary answer, "none", and not an error, which is why find
      // isn't used.
      const window = (await stateOf(mac)).windows.find(
        ({ id, isPrivate, isMinimized }) => !isPrivate && !isMinimized && !skip.includes(id),
      )
      return window ? `${window.id}\t${await addTab(mac, window.id, address)}` : 'none'
    },
  ],
  [
    windowScripts.navigateTabScript(ANY),
    async (mac, [address = ''], ids) => {
      await mac.screen.call('navigateTab', { tab: (await find(mac, ids)).tab.id, address })
      return 'ok'
    },
  ],
  [
    windowScripts.closeTabScript(ANY),
    async (mac, _, ids) => {
      await mac.screen.call('closeTab', { tab: (await find(mac, ids)).tab.id })
      return 'ok'
    },
  ],
  [
    windowScripts.listTabsScript(BROWSER, ANY.windowId),
    async (mac, _, ids) =>
      (await find(mac, ids)).window.tabs
        .map(({ id, url, title }) => [id, url, title].join('\x1f'))
        .join('\x1e'),
  ],
  [
    windowScripts.showTabScript(ANY),
    async (mac, _, ids) => {
      const { tab } = await find(mac, ids)
      await mac.screen.call('showTab', { tab: tab.id })
      return tab.id
    },
  ],
  [
    windowScripts.windowIdsScript(BROWSER),
    async (mac) => (await stateOf(mac)).windows.map(({ id }) => `${id}\t`).join(''),
  ],
  [windowScripts.windowBoundsScript(BROWSER, ANY.windowId), bounds],
  [windowScripts.windowBoundsScript(BROWSER, ANY.windowId, true), bounds],
  [windowScripts.closeWindowScript(BROWSER, ANY.windowId), changeWindow({ close: true }, 'closed')],
  [windowScripts.raiseWindowScript(BROWSER, ANY.windowId), changeWindow({ focus: true }, 'ok')],
]

/** Matches the template's text with any ids in it. */
function patternOf(template: string): RegExp {
  // Escaping comes first, because it would also hit the groups that are put in afterwards. The
  // list of skipped windows, {"987654321"} in the template, must be replaced before the loop,
  // which would take its number for the windowId. The group accepts anything up to the closing
  // brace, so a list of several ids or none matches as well.
  let pattern = template
    .replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
    .replace(`\\{"${ANY.windowId}"\\}`, '\\{(?<skip>[^}]*)\\}')
  // A group name may be defined only once, so the first place of an id becomes the group and each
  // later one refers back to it. A script that names two different windows where the template
  // repeats one therefore doesn't match.
  for (const name of ['windowId', 'tabId'] as const)
    pattern = pattern
      .replace(String(ANY[name]), `(?<${name}>\\d+)`)
      .replaceAll(String(ANY[name]), `\\k<${name}>`)
  // Anchored at both ends, so a template isn't found inside a longer script.
  return new RegExp(`^${pattern}$`)
}

const TEMPLATES = SCRIPTS.map(([template, script]) => ({ pattern: patternOf(template), script }))

/**
 * Returns undefined for a text that fits no template. Otherwise the ids are bound to the function
 * it returns, and the caller adds only the Mac and the arguments.
 */
export function findBrowserScript(source: string) {
  for (const { pattern, script } of TEMPLATES) {
    const match = pattern.exec(source)
    if (!match) continue
    // `skip` is split off because it holds a list, while each of the other groups is a single
    // number.
    const { skip = '', ...named } = match.groups ?? {}
    const ids = Object.fromEntries(Object.entries(named).map(([name, id]) => [name, Number(id)]))
    // The text `"12", "34"` gives [12, 34]; a template without such a list gives an empty one,
    // which skips no window.
    const skipped = (skip.match(/\d+/g) ?? []).map(Number)
    return (mac: MacForTools, args: string[]) => script(mac, args, { ...ids, skip: skipped })
  }
  return undefined
}
