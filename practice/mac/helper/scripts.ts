/*
 * Answers AppleScript and JXA sources with TypeScript that acts on the practice Mac. findScript
 * takes a source and returns a function for it, which the caller then runs with the Mac and the
 * script's arguments. A few forms are recognized by pattern, and the others are looked up in
 * `known` by their exact text, which is why the sources are imported and not copied. Most
 * implementations are wrapped in `tells`, which puts the automation permission before the work.
 */
import { pathToFileURL } from 'node:url'
import { shows } from '../../../src/helper/program/commands/command.ts'
import {
  MAC_NEW_TERMINAL_SCRIPT,
  MAC_QUIT_SCRIPT,
} from '../../../src/main/agent/computer-use/page-ops/scripts.ts'
import { FRONT_PID_JXA } from '../../../src/main/agent/loop/os/mac.ts'
import { BRING_TO_FRONT_SCRIPT } from '../../../src/main/desktop/accessibility/selected-text.ts'
import { browserAddressScript } from '../../../src/main/desktop/apps/browser-url.ts'
import {
  MAC_ACTIVATE_RUNNING_SCRIPT,
  MAC_CLOSE_SCRIPT,
  MAC_SAVE_PROMPT_SCRIPT,
} from '../../../src/main/desktop/chores/close-scripts.ts'
import { OSA_SCRIPT } from '../../../src/main/desktop/focus/frontmost.ts'
import { OSA_RUNNING_DETAIL } from '../../../src/main/desktop/focus/running-apps.ts'
import { CG_WINDOWS_JXA } from '../../../src/main/desktop/guards/system-modal.ts'
import { ITERM_RUNNING_SCRIPT } from '../../../src/main/desktop/terminals/tabs/scripts.ts'
import { SUMMON_RECIPES } from '../../../src/main/desktop/windows/summon-window.ts'
import { TITLE_SCRIPT } from '../../../src/main/setup/demo-cues/site-beat.ts'
import { doScript, terminalScripts } from '../shells/terminal-scripts.ts'
import { findBrowserScript } from './browser-scripts.ts'
import { addressOf } from './commands/browsers.ts'
import { findSaveAnswer, pressSaveAnswer } from './commands/dialogs.ts'
import type { MacForTools } from './deps.ts'
import { musicScripts } from './music.ts'
import { type App, isOnScreen } from './sight.ts'

/** Returns the script's output, or throws the system's error. */
type Script = (mac: MacForTools, args: string[]) => Promise<unknown>

/** The person allows or forbids scripts to control other apps. */
const tells =
  (app: string, does: Script): Script =>
  async (mac, args) => {
    // The permission is asked for at each run and not when the script is looked up, so a change of
    // it takes effect at the next run. Without it, `does` is not started at all.
    if ((await mac.askPermission('automation')) === 'granted') return does(mac, args)
    throw new Error(`Not authorized to send Apple events to ${app}. (-1743)`)
  }

/** Both of Jarn's scripts for a new window of the app; one of them takes a folder. */
const summons = (app: string, does: Script): [string, Script][] => {
  // An app without a recipe would fail here while the module loads. If the recipe has no
  // `withDir`, both pairs have the same source, and the Map keeps one entry.
  const { bare, withDir = bare } = SUMMON_RECIPES.find(({ match }) => match.test(app))!
  return [bare, withDir].map((lines) => [lines.join('\n'), tells(app, does)])
}

/**
 * The pid comes as text, from the script's arguments or from its source, and is compared as a
 * number. The app is then opened by its name.
 */
async function bringToFront({ sight, openApp }: MacForTools, pid = ''): Promise<void> {
  const app = (await sight.apps()).find((each) => each.pid === Number(pid))
  if (!app) throw new Error(`Can’t get process 1 whose unix id = ${pid}. (-1719)`)
  await openApp(app.name)
}

/**
 * How long closeApp waits for the app or window to go before it answers 'needs-you'.
 */
const CLOSE_MS = 1500

/** System Events may call a process otherwise than its app, which the app's script doesn't know. */
const hasProcess =
  (called: string, pid: string) =>
  ({ app }: { app: App }) =>
    pid ? app.pid === Number(pid) : app.shownName === called

/**
 * Answers with a word for the outcome. The third argument is skipped. With a pid, the windows are
 * found by process, and otherwise by the shown name, while isRunning compares the app's own name
 * in both cases.
 */
async function closeApp(mac: MacForTools, [app = '', mode, , pid = '']: string[]): Promise<string> {
  const { sight, screen } = mac
  const isRunning = async () => (await sight.apps()).some(({ name }) => name === app)
  const windows = async () => (await sight.windows()).filter(hasProcess(app, pid))
  // The signal allows ten times the wait, 15 seconds.
  const soon = (test: () => Promise<boolean>) => shows(test, CLOSE_MS, AbortSignal.timeout(10 * CLOSE_MS))
  if (!(await isRunning())) return 'not-running'
  if (mode === 'quit') {
    // The request to quit doesn't prove that the app ended, for example when it asks about unsaved
    // work. So the list of apps is read again until the app is gone or the time is up.
    await sentences.quit!(mac, app)
    return (await soon(async () => !(await isRunning()))) ? 'quit' : 'needs-you'
  }
  // Windows come from front to back, so the first match is the app's frontmost.
  const [front] = await windows()
  if (!front) return 'no-window'
  await screen.call('changeWindow', { window: front.id, close: true })
  // Looks for the id of the closed window, because the app may have other windows that stay open.
  return (await soon(async () => !(await windows()).some(({ id }) => id === front.id)))
    ? 'closed'
    : 'needs-you'
}

async function answerSavePrompt(
  mac: MacForTools,
  [app = '', choice = '', pid = '']: string[],
): Promise<string> {
  const window = (await mac.sight.read()).find(hasProcess(app, pid))
  // 'look' only asks whether there is a prompt. It searches for the save answer as evidence, and
  // returns below before anything is pressed.
  const answer = findSaveAnswer(window, choice === 'look' ? 'save' : choice)
  if (!window || !answer) return 'no-prompt'
  if (choice === 'look') return 'prompt'
  return (await pressSaveAnswer(mac, window.id, answer)) ? 'pressed-closed' : 'pressed'
}

/** Jarn's own scripts, by their source. */
const known = new Map<string, Script>([
  [
    OSA_SCRIPT,
    tells('System Events', async ({ sight }) => {
      // The result has the form `name, bundle`, joined by a comma and a space.
      const { shownName, bundle } = await sight.front()
      return `${shownName}, ${bundle}`
    }),
  ],
  [
    TITLE_SCRIPT,
    tells('System Events', async ({ sight }) => {
      const { name } = await sight.front()
      // An app in front may have no window, and then the title is empty.
      return (await sight.windows()).find(({ app }) => app.name === name)?.title ?? ''
    }),
  ],
  [
    OSA_RUNNING_DETAIL,
    tells('System Events', async ({ sight }) =>
      (await sight.apps()).map(({ pid, shownName }) => `${pid}:${shownName}\n`).join(''),
    ),
  ],
  [BRING_TO_FRONT_SCRIPT, tells('System Events', (mac, [pid]) => bringToFront(mac, pid))],
  [MAC_CLOSE_SCRIPT, tells('System Events', closeApp)],
  [MAC_SAVE_PROMPT_SCRIPT, tells('System Events', answerSavePrompt)],
  [MAC_QUIT_SCRIPT, tells('the app', (mac, [app = '']) => sentences.quit!(mac, app))],
  [
    'if application "Firefox" is running then tell application "Firefox" to quit',
    tells('Firefox', ({ firefox }) => firefox.quit()),
  ],
  [MAC_ACTIVATE_RUNNING_SCRIPT, tells('the app', (mac, [app = '']) => mac.openApp(app))],
  [MAC_NEW_TERMINAL_SCRIPT, tells('Terminal', (mac, [command]) => doScript(mac, command))],
  ...musicScripts.map(([source, script]) => [source, tells('Music', script)] as const),
  ...terminalScripts.map(([source, script]) => [source, tells('Terminal', script)] as const),
  [ITERM_RUNNING_SCRIPT.join('\n'), async () => false],
  [FRONT_PID_JXA, async ({ sight }) => (await sight.front()).pid],
  [
    CG_WINDOWS_JXA,
    async ({ sight }) => {
      // Hidden and minimized windows are left out, and the rest keep their order from front to
      // back.
      const windows = (await sight.windows()).filter(isOnScreen)
      return JSON.stringify(
        windows.map(({ app, level }) => ({ app: app.shownName, pid: app.pid, layer: level })),
      )
    },
  ],
  [
    browserAddressScript('Browser', 'active'),
    tells('Browser', async ({ sight }) => {
      // Without a window of the browser the result is undefined and not an error.
      const window = (await sight.read()).find(({ app }) => app.name === 'Browser')
      return window && addressOf(window)
    }),
  ],
  ...summons('Terminal', (mac, [folder]) => doScript(mac, folder && `cd "${folder}"`)),
  ...summons('Finder', ({ openApp, openAddress }, [folder]) =>
    folder ? openAddress(pathToFileURL(folder).href) : openApp('Files'),
  ),
])

/**
 * Anchored at both ends, so that only this one sentence matches. The group captures the pid, which
 * differs from call to call and rules out a lookup by exact text.
 */
const FRONTMOST =
  /^tell application "System Events" to set frontmost of \(first process whose unix id is (\d+)\) to true$/

/**
 * Verbs that findScript accepts for any app. The closures in `known` refer to this constant before
 * its declaration, which works because they run only after the module has loaded.
 */
const sentences: Record<string, (mac: MacForTools, app: string) => Promise<unknown>> = {
  activate: (mac, app) => mac.openApp(app),
  async quit(mac, app) {
    // Quits through the app's own menu: the item with the shortcut cmd+q gives the path of the
    // command to run. An app without such an item, or whose command isn't carried out, gives the
    // error below.
    const items = await mac.screen.call('listMenus', { app })
    const quit = items.find(({ keys }) => keys === 'cmd+q')
    if (!quit || !(await mac.screen.call('runCommand', { app, path: quit.path, behind: true })))
      throw new Error(`Can’t get application "${app}". (-1728)`)
  },
}

/** Returns the Mac's implementation of a script, or undefined for an unknown one. */
export function findScript(source: string): Script | undefined {
  // Browser scripts are tried first, then the sentence with a pid, then the general sentence, and
  // last the exact text.
  const forBrowser = findBrowserScript(source)
  if (forBrowser) return tells('Browser', forBrowser)
  const [, pid] = FRONTMOST.exec(source) ?? []
  if (pid) return tells('System Events', (mac) => bringToFront(mac, pid))
  // `tell application "Finder" to activate` gives the app `Finder` and the verb `activate`. A
  // longer script doesn't match, which leaves both empty.
  const [, app = '', verb = ''] = /^tell application "([^"]+)" to (\w+)$/.exec(source.trim()) ?? []
  // hasOwn keeps a verb such as `toString` from finding a method that every object inherits.
  const does = Object.hasOwn(sentences, verb) ? sentences[verb] : undefined
  return does ? tells(app, (mac) => does(mac, app)) : known.get(source)
}
