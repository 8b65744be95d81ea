/*
 * Wires the browser features together and hands their entry points to the rest of the main
 * process. Scripts for browsers go through one runner, and what it learns about refusals lands in
 * a shared access record that the page reader, probes, tab text and workers also receive. A
 * refusal seen while reading a page is remembered until the ask ends, when it may become a prompt;
 * turning page scripts on clears it from the record. Start and clean-up work is only registered
 * with the lifecycle here.
 */
import type { Platform } from '../../platform/platform.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { Apps } from '../desktop/apps/install.ts'
import type { Helper } from '../desktop/helper/install.ts'
import type { Windows } from '../desktop/windows/install.ts'
import { emitDomainEvent } from '../ipc/domain-events.ts'
import type { SurfaceLeases } from '../leases/surface-leases.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import type { PermissionServices } from '../permissions/permissions.ts'
import type { Storage } from '../storage/install.ts'
import { axControlAllowed } from '../storage/privacy-gate.ts'
import type { Surfaces } from '../surfaces/install.ts'
import { createJsAllowOffer } from './apple-events/allow/offer/offer.ts'
import { createPageJsSwitch } from './apple-events/allow/switch.ts'
import { createScriptRunner } from './apple-events/osascript.ts'
import { createScriptAccess } from './apple-events/script-access.ts'
import { createTabRunner } from './apple-events/tab-runner.ts'
import { browserJsTarget } from './apple-events/targets.ts'
import { createBrowserBridge } from './bridge/bridge.ts'
import type { BridgeGate } from './bridge/contract.ts'
import { createDefaultApps } from './default-apps.ts'
import { createTaskWindows } from './hand-off/task-windows.ts'
import { createLaunchedBrowsers } from './launch/launched-browsers.ts'
import { createBrowserAct } from './page/act/browser-act.ts'
import { createTabPins } from './page/act/tab-pins.ts'
import { createPageProbes } from './page/probes.ts'
import { createPageReader } from './page/read/page-reader.ts'
import { createBrowserPagePref } from './page/setting.ts'
import { registerBrowserPageIpc } from './page/setting-ipc.ts'
import { chromiumSavedJsAllow } from './profiles/chromium.ts'
import { browserEngine } from './search/browser-engine.ts'
import { searchUrlFor } from './search/engines.ts'
import { createTabLists } from './tabs/tab-lists.ts'
import { createTabText } from './tabs/tab-text.ts'
import { createFirefoxAx } from './workers/firefox/helper.ts'
import { createWindowRegistry } from './workers/registry/window-registry.ts'
import { createUserBrowsers } from './workers/user-browsers.ts'

interface BrowsersDeps {
  platform: Platform
  lifecycle: Lifecycle
  storage: Storage
  surfaces: Pick<Surfaces, 'getCharacterWindow'>
  helper: Pick<Helper, 'runHelperOnce'>
  windows: Windows
  apps: Apps
  leases: SurfaceLeases
  permissions: PermissionServices
  setup: { state(): { active: boolean } }
  bridgeGate: BridgeGate
}

export type Browsers = ReturnType<typeof installBrowsers>

/** Reads and acts in the pages of the user's browsers, and knows their tabs and search engines. */
export function installBrowsers({
  platform,
  lifecycle,
  storage,
  surfaces,
  helper,
  windows,
  apps,
  leases,
  permissions,
  setup,
  bridgeGate,
}: BrowsersDeps) {
  const { os } = platform
  const setting = createBrowserPagePref(storage.settings)
  const { enabled } = setting
  // The same privacy check also goes to the tab lists, the bridge and the workers, so that an
  // application shut out in one place is shut out in the others.
  const runBrowserScript = createScriptRunner(os, axControlAllowed)
  const access = createScriptAccess()
  // The last callback uses workers, which is declared further down. That works because it is
  // called only when a tab script needs the window ids; calling it while this function still sets
  // things up would throw.
  const runner = createTabRunner(
    runBrowserScript,
    (app, error) => {
      access.note(app, error)
      // A browser that reports js-off did answer, so automation itself must be granted. Other
      // errors prove neither, and leave the noted state as it is.
      if (error === 'automation-denied') permissions.noteAutomation('denied')
      else if (!error || error === 'js-off') permissions.noteAutomation('granted')
    },
    (app) => workers.crewWindowIds(app),
  )
  // The page reader and browserAct must share this one instance, since an act relies on the tab
  // that was pinned when the page was read.
  const pins = createTabPins()
  // Holds one name only: if two browsers refuse during an ask, the later one replaces the earlier.
  let refusedApp: string | undefined
  const { withBrowserDom } = createPageReader({
    system: os.name,
    runInFrontTab: runner.runInFrontTab,
    access,
    pins,
    enabled,
    onRefused(app) {
      refusedApp = app
    },
  })
  const { readiness, pageLinks } = createPageProbes({ system: os.name, runner, access, enabled })
  const tabText = createTabText({ system: os.name, runner, runBrowserScript, access, enabled })
  const { browserTabUrls, tabUrlsByTitle } = createTabLists({
    os,
    runBrowserScript,
    isAllowed: axControlAllowed,
    isAutomationDecided: apps.isAutomationDecided,
  })
  const { defaultBrowser, defaultApps } = createDefaultApps(os)
  const bridge = createBrowserBridge({ gate: bridgeGate, isAllowed: axControlAllowed })
  const frontApp = async () => (await apps.getFrontmostAppInfo({ quiet: true })).name
  // Created after the runner, whose callback refers back to it, and given that runner's runInTab
  // in return.
  const workers = createUserBrowsers({
    os,
    runBrowserScript,
    leases,
    access,
    defaultBrowser,
    axControlAllowed,
    runInTab: runner.runInTab,
    runningApps: apps.runningAppsDetailed,
    frontApp,
    listWindows: windows.listWindows,
    registry: createWindowRegistry(lifecycle.keep('workerWindows')),
    firefoxAx: createFirefoxAx(helper.runHelperOnce),
    pageActsEnabled: enabled,
    validateNavigationUrl: bridgeGate.validateNavigationUrl,
  })
  const pageJs = createPageJsSwitch({ runBrowserScript, isAutomationDecided: apps.isAutomationDecided })
  const offer = createJsAllowOffer({
    runBrowserScript,
    pageJs,
    // Only sends the question to the character window. The answer returns over IPC through
    // offer.settle, which is registered at start below.
    ask: (question) =>
      emitDomainEvent(
        surfaces.getCharacterWindow(),
        IPC_DOMAIN.permissions,
        'jarn:browserPage:question',
        question,
      ),
    savedOn: (app) => chromiumSavedJsAllow(app, os.homeFolder),
  })

  /** Offers the user to turn page scripts on in a browser that background work needs. Resolves with whether they are. */
  async function offerPageScripts(app: string): Promise<boolean> {
    const target = browserJsTarget(app, os.name)
    // A browser without a script target on this system gives false at once, and the user is not
    // asked.
    const isOn = target !== undefined && (await offer.offerBrowserJsAllow(target))
    // Drops the noted refusal, as readers that share the record would otherwise go on treating the
    // browser as off.
    if (isOn) access.clearAppleEventsOff(target.app)
    return isOn
  }
  // Asks for a fresh list, because a launch or a quit is decided on the answer and a stale one
  // could miss a browser that the user has just opened.
  const isRunning = async (app: string) =>
    (await apps.runningAppsDetailed({ fresh: true })).some(({ name }) => name === app)
  const launched = createLaunchedBrowsers({
    os,
    runBrowserScript,
    defaultBrowser,
    isRunning,
    recordPath: lifecycle.keep('launchedFirefox'),
    isInstalled: async (app) => (await apps.installedAppsCached()).includes(app),
    // The application in front counts as seen even without a listed window; the windows are listed
    // only when that quick test fails.
    async isSeen(app) {
      if ((await frontApp()) === app) return true
      return (await windows.listWindows()).windows.some((each) => each.app === app && each.onScreen)
    },
  })
  // Gets the same switch for page acts and the same address check as the workers above, so single
  // tasks and crews work under equal limits.
  const taskWindows = createTaskWindows({
    os,
    workers,
    launched,
    frontApp,
    defaultBrowser,
    offerPageScripts,
    pageActsEnabled: enabled,
    validateNavigationUrl: bridgeGate.validateNavigationUrl,
  })

  // Not awaited, so a slow recovery does not hold up the start.
  lifecycle.onStart('launched browsers', () => void launched.recover())
  // Belongs to the finish step because closing windows and quitting browsers still needs the
  // application's helpers.
  lifecycle.onCleanUp('finish', 'task windows', taskWindows.beforeQuit)
  lifecycle.onCleanUp('will-quit', 'browsers', () => void bridge.disconnect())
  lifecycle.onStart('browsers', () =>
    registerBrowserPageIpc({
      platform,
      setting,
      pageJs,
      settleOffer: offer.settle,
      installedApps: apps.installedAppsCached,
      // Read anew at each call, since the setup can begin or end after this registration.
      setupActive: () => setup.state().active,
      onTurnedOn(app) {
        // Both are needed: the first lets pages be read again, the second settles the prompt that
        // asked for it.
        access.clearAppleEventsOff(app)
        permissions.resolvePageJsPrompt(app)
      },
    }),
  )

  return {
    bridge,
    /** The windows of background workers in the user's own browser. */
    workers,
    /** The same for single background tasks, also when the browser is closed. */
    taskWindows,
    withBrowserDom,
    browserAct: createBrowserAct({ runInTab: runner.runInTab, pins, enabled }),
    pageProbes: readiness,
    pageLinks,
    tabText,
    browserTabUrls,
    tabUrlsByTitle,
    defaultBrowser,
    defaultApps,

    /** Without a browser's name, the engine is that of the browser in which a link would open. */
    async searchUrl(
      query: string,
      options: { browser: string; shopping: boolean },
    ): Promise<string | undefined> {
      // An empty string moves on to the next source just as a failure does: with no browser named
      // and the lookup rejected, the default browser decides.
      const browser = options.browser || (await apps.resolveOpenBrowser().catch(() => '')) || defaultBrowser()
      const engine = await browserEngine(browser, os.homeFolder)
      // The browser found above replaces the possibly empty one in the options. The result is
      // undefined when no search address can be built.
      return searchUrlFor(query, engine, { ...options, browser })?.url
    },

    /** Call when an ask has ended: during one, the card would cover the page and the Stop button. */
    suggestPageScripts(): void {
      const app = refusedApp
      // Cleared before anything is shown, so one refusal leads to one prompt at most.
      refusedApp = undefined
      // Asked again now, because the refusal may have been cleared since it was noted; then there
      // is no reason left and no prompt appears.
      const reason = app && access.offReason(app)
      if (!app || !reason) return
      // The two reasons need different consent: automation is a permission of macOS, while page
      // scripts are a setting of the browser.
      if (reason === 'automation-denied') permissions.surfaceAutomationSoftPrompt('browser-dom', app)
      else permissions.surfacePageJsPrompt(app, { enabled })
    },
  }
}
