/*
 * Imitates, on the practice Mac, the scripts that drive Terminal's tabs: each script's source is
 * paired with a function that has a like effect. A tty ties the two halves together, since it
 * finds the shell in `mac.shells` and, as `data-tty`, the tab drawn in the screen's page. Text
 * goes straight to the shell, while raising a tab, reading windows and counting tabs go through
 * expressions evaluated in that page. Most entries look their shell up anew on each call, so a tab
 * that has closed since gives an answer or an error of its own.
 */
import { shows } from '../../../src/helper/program/commands/command.ts'
import {
  CLOSE_WINDOW_SCRIPT,
  FIELD_SEPARATOR,
  NEW_TAB_SCRIPT,
  SELECTED_TTY_SCRIPTS,
  TAB_SCRIPTS,
  TERMINAL_TABS_SCRIPT,
  WINDOW_IDS_SCRIPT,
} from '../../../src/main/desktop/terminals/tabs/scripts.ts'
import { runScript } from '../chromium/screen-page.ts'
import type { MacForTools } from '../helper/deps.ts'
import type { Shell } from './shell.ts'

type Script = (mac: MacForTools, args: string[]) => Promise<unknown>

const onScreen = ({ devtools, screen }: MacForTools, script: string) =>
  runScript(devtools, screen.session, script)
/**
 * Gives source text for the page, not an element. There it yields null until the tab is drawn,
 * which is why `runInNewWindow` tests it before `raise` clicks it.
 */
const tabOf = ({ tty }: Shell) => `document.querySelector('[data-tty="${tty}"]')`
const raise = (mac: MacForTools, shell: Shell) => onScreen(mac, `${tabOf(shell)}.click()`)

/** The first argument is the tab's tty, the second a line. */
const inTab =
  (does: (mac: MacForTools, shell: Shell, line: string) => Promise<string>): Script =>
  async (mac, [tty, line = '']) => {
    // An unknown tty is an ordinary answer, 'missing', and not an error.
    const shell = mac.shells.list().find((each) => each.tty === tty)
    return shell ? does(mac, shell, line) : 'missing'
  }

const runLine = (raises: boolean) =>
  inTab(async (mac, shell, line) => {
    // Checked before anything else, so a busy shell is neither raised nor typed into. The carriage
    // return below stands for the Enter key.
    if (shell.isBusy()) return 'busy'
    if (raises) await raise(mac, shell)
    shell.write(`${line}\r`)
    return 'ok'
  })

/** Opens a window of Terminal with a new shell, and types the line into it. */
export async function doScript(mac: MacForTools, line?: string): Promise<void> {
  await mac.screen.call('runCommand', { app: 'Terminal', path: ['Shell', 'New Window'], behind: true })
  await mac.openApp('Terminal')
  if (line) await mac.input.typeText('jarn', `${line}\n`)
}

const SHELL_START_MS = 5000

/** Runs a line in a window of its own, and returns the tab's tty. */
const runInNewWindow: Script = async (mac, [line = '']) => {
  // The new shell is known by its absence from this list. `includes` compares by identity, so
  // `list()` has to return the same object for a shell each time.
  const before = mac.shells.list()
  await doScript(mac)
  const newest = () => mac.shells.list().find((shell) => !before.includes(shell))
  // A shell can exist before its tab is drawn, and `raise` needs the tab, so both are awaited.
  const isShown = async () => {
    const shell = newest()
    return shell !== undefined && !!(await onScreen(mac, `!!${tabOf(shell)}`))
  }
  // The outcome isn't used, so the shell is looked up again below. The signal aborts after 10,000
  // ms, twice the start time.
  await shows(isShown, SHELL_START_MS, AbortSignal.timeout(2 * SHELL_START_MS))
  const shell = newest()
  if (!shell) throw new Error('Terminal got an error: AppleEvent timed out. (-1712)')
  shell.write(`${line}\r`)
  await raise(mac, shell)
  return shell.tty
}

/** One line for each tab, front window first. */
async function listTabs(mac: MacForTools): Promise<string> {
  const windows = (await mac.sight.windows()).filter(({ app }) => app.name === 'Terminal')
  const lines = windows.map(async ({ id, title }, window) => {
    const script = `[...document.querySelectorAll('[data-window="${id}"] [role=tab]')].map((tab) => [tab.dataset.tty, tab.ariaSelected])`
    const tabs = (await onScreen(mac, script)) as [tty: string, selected: string][]
    // Positions count from 1: the second of three tabs in the first window gives its title, 2, its
    // tty, 1, the selected state and 3.
    return tabs.map(([tty, selected], tab) =>
      [title, tab + 1, tty, window + 1, selected, tabs.length].join(FIELD_SEPARATOR),
    )
  })
  // The windows are queried at the same time, but `Promise.all` keeps their order.
  return (await Promise.all(lines)).flat().join('\n')
}

const { terminal } = TAB_SCRIPTS
const scripts: [readonly string[], Script][] = [
  [
    SELECTED_TTY_SCRIPTS.terminal,
    async (mac) => {
      const front = (await mac.sight.windows()).find(({ app }) => app.name === 'Terminal')
      // Without a Terminal window the id reads "undefined", and when nothing matches, the `?.`
      // below makes the answer undefined.
      const selected = `[data-window="${front?.id}"] [role=tab][aria-selected=true]`
      return onScreen(mac, `document.querySelector('${selected}')?.dataset.tty`)
    },
  ],
  [
    terminal.text,
    async ({ shells }, [tty]) => {
      const screen = shells
        .list()
        .find((each) => each.tty === tty)
        ?.screen()
      if (!screen) throw new Error('no such tab (-2700)')
      return screen.output + screen.prompt
    },
  ],
  [
    terminal.type,
    inTab(async (_, shell, line) => {
      // Has no busy check, unlike `runLine`, so the text can also reach a program that is running
      // in the shell.
      shell.write(`${line}\r`)
      return 'OK'
    }),
  ],
  [terminal.raise, inTab((mac, shell) => raise(mac, shell).then(() => 'OK'))],
  [TERMINAL_TABS_SCRIPT, listTabs],
  [NEW_TAB_SCRIPT, runInNewWindow],
  [
    CLOSE_WINDOW_SCRIPT,
    inTab(async (mac, shell) => {
      const window = `${tabOf(shell)}.closest('[data-window]')`
      const tabs = await onScreen(mac, `${window}.querySelectorAll('[role=tab]').length`)
      // The whole window closes, so the tab must be its only one and its shell idle. With two tabs
      // the answer is 'in use'.
      if (shell.isBusy() || tabs !== 1) return 'in use'
      await mac.screen.call('changeWindow', {
        window: Number(await onScreen(mac, `${window}.dataset.window`)),
        close: true,
      })
      return 'closed'
    }),
  ],
  [terminal.run, runLine(true)],
  [terminal.runInBackground, runLine(false)],
  [
    WINDOW_IDS_SCRIPT,
    async (mac, ttys) => {
      const lineOf = async (shell: Shell) =>
        `${shell.tty}${FIELD_SEPARATOR}${await onScreen(mac, `${tabOf(shell)}.closest('[data-window]').dataset.window`)}`
      // Lines follow the order of the shells, not of `ttys`. A tty without a shell gets no line.
      return (
        await Promise.all(
          mac.shells
            .list()
            .filter(({ tty }) => ttys.includes(tty))
            .map(lineOf),
        )
      ).join('\n')
    },
  ],
]

/** Jarn's scripts for Terminal's tabs, by their source. */
export const terminalScripts = scripts.map(([lines, script]) => [lines.join('\n'), script] as const)
