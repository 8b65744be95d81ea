/*
 * Puts a terminal to work in the setup demo: the Mac beat runs an echo command, the Windows beat
 * starts claude in PowerShell. On a Mac, run opens a tab in the terminal in front, or else a
 * window by script, or else a window by key press. The script route carries the command with it,
 * while the other two go on to type it and press Return. Keys act on whatever app is in front, so
 * the front app is checked again along the way. A step that fails is logged and, where nothing can
 * replace it, makes run return false.
 */
import { existsSync, mkdirSync } from 'node:fs'
import { messageOf } from '../../../shared/util/message-of.ts'
import { pause } from '../../../shared/util/pause.ts'
import { isTerminalApp } from '../../../shared/workspaces/terminals.ts'
import {
  CLOSE_WINDOW_SCRIPT,
  NEW_TAB_SCRIPT,
  type Script,
  TAB_SCRIPTS,
} from '../../desktop/terminals/tabs/scripts.ts'
import {
  type CloseLater,
  type DemoDesktop,
  frontApp,
  log,
  openMacApp,
  runTool,
  typeWhile,
  warn,
} from './demo-desktop.ts'

const TERMINAL_COMMAND = "echo 'Hello from Jarn'"
const TERMINAL_TAB_SETTLE_MS = 500
const TERMINAL_LAUNCH_SETTLE_MS = 900
const SCRIPT_SETTLE_MS = 600
/** A new shell first reads its settings, and runs the command only then. */
const COMMAND_OVER_MS = 4000
const WINDOWS_SETTLE_MS = 900
const LAUNCH_TIMEOUT_MS = 8000

export interface TerminalBeat {
  canRun(): Promise<boolean>
  /** Returns whether a terminal was used. */
  run(): Promise<boolean>
}

export function macTerminalBeat(desktop: DemoDesktop, closeLater: CloseLater): TerminalBeat {
  const terminalInFront = async () => isTerminalApp(await frontApp(desktop))
  const runScript = (problem: string, script: Script, argument: string) => {
    // Every script line gets an -e of its own, and the argument comes last, where osascript passes
    // it to the script: two lines a and b become ['-e', a, '-e', b, argument].
    const args = [...script.flatMap((line) => ['-e', line]), argument]
    return runTool(desktop, problem, '/usr/bin/osascript', args, LAUNCH_TIMEOUT_MS)
  }

  async function runInNewTerminalWindow(): Promise<boolean> {
    const output = await runScript('Terminal do-script FAILED', NEW_TAB_SCRIPT, TERMINAL_COMMAND)
    log(`terminal: new window by script → ${output === null ? 'FAILED' : 'ok'}`)
    // The script's output names the new window's tty, which the later scripts need to find it
    // again. It is trimmed because osascript ends its output with a line break.
    if (output !== null) closeUnlessUsed(output.trim())
    return output !== null
  }

  /** A window whose text has changed since the command has been used, and stays. */
  function closeUnlessUsed(tty: string): void {
    const text = () => runScript('terminal text unavailable', TAB_SCRIPTS.terminal.text, tty)
    // This reading starts now and not at closing time. The wait lets the command's own output into
    // the text, which would otherwise count as use by the user.
    const textAfterCommand = pause(COMMAND_OVER_MS).then(text)
    closeLater(async () => {
      const before = await textAfterCommand
      // A failed reading keeps the window: null as the first text stops here, and null as the
      // second can't equal a string.
      if (before !== null && (await text()) === before)
        await runScript('terminal window not closed', CLOSE_WINDOW_SCRIPT, tty)
    })
  }

  async function openNewWindow(): Promise<boolean> {
    if (!(await openMacApp(desktop, 'Terminal'))) return false
    await pause(TERMINAL_LAUNCH_SETTLE_MS)
    // ⌘N would reach any app that came forward during the launch, so the key is pressed only with
    // a terminal in front.
    if (!(await terminalInFront())) {
      log('terminal: another app came forward — NOT pressing keys')
      return false
    }
    const { ok, error } = await desktop.pressKeyCombo('cmd+n')
    log(`terminal: ⌘N for a new window → ${ok ? 'ok' : `FAILED (${error})`}`)
    if (ok) await pause(TERMINAL_TAB_SETTLE_MS)
    return ok
  }

  // Returns nothing because a failed ⌘T is no reason to stop: the command then goes into the
  // current tab.
  async function openNewTab(app: string): Promise<void> {
    const { ok, error } = await desktop.pressKeyCombo('cmd+t')
    const outcome = ok ? 'new tab ok' : `new tab FAILED (${error}), using the current tab`
    log(`terminal: ${JSON.stringify(app)} is frontmost → ${outcome}`)
    if (ok) await pause(TERMINAL_TAB_SETTLE_MS)
  }

  return {
    canRun: async () => true,
    async run() {
      const app = await frontApp(desktop)
      if (isTerminalApp(app)) await openNewTab(app)
      else if (await runInNewTerminalWindow()) {
        // The script has already run the command, so going on to the typing below would run it
        // twice.
        await pause(SCRIPT_SETTLE_MS)
        return true
      } else if (!(await openNewWindow())) return false

      const typed = await typeWhile(desktop, TERMINAL_COMMAND, terminalInFront)
      if (!typed.ok) {
        console.error(
          `[jarn-founder-demo] terminal: could not type into the terminal (${typed.error ?? 'Accessibility not granted?'}) — beat skipped`,
        )
        return false
      }
      // Return would press a button of whatever came forward meanwhile.
      if (!(await terminalInFront())) {
        log('terminal: another app came forward — Return not pressed')
        return false
      }
      const { ok, error } = await desktop.pressKeyComboOpen('Return')
      log(`terminal: Return → ${ok ? 'ok' : `FAILED: ${error}`}`)
      return ok
    },
  }
}

/** On Windows the coding agent starts in a folder of its own, in a terminal that stays open. */
export function windowsTerminalBeat(desktop: DemoDesktop, environment: NodeJS.ProcessEnv): TerminalBeat {
  const { os } = desktop
  const folder = os.path.join(os.homeFolder, 'Jarn Demo')
  // -NoExit keeps the shell open once claude ends. -Command stays last because PowerShell reads
  // all that follows it as the command.
  const shell = ['powershell.exe', '-NoLogo', '-NoExit', '-Command', 'claude']
  // Holds the promise and not its result, so calls that overlap share one search.
  let launcher: Promise<'wt' | 'cmd' | 'none'> | undefined

  const isOnPath = (file: string) =>
    os.run('where.exe', [file], { timeoutMs: 3000 }).then(
      ({ code }) => code === 0,
      () => false,
    )
  async function resolveWindowsTerminalLauncher() {
    const found = (await isOnPath('wt.exe'))
      ? 'wt'
      : environment.ComSpec && existsSync(environment.ComSpec)
        ? 'cmd'
        : 'none'
    log(`windows terminal launcher: ${found}`)
    return found
  }

  async function canRun(): Promise<boolean> {
    launcher ??= resolveWindowsTerminalLauncher()
    // The launcher is searched for once, but claude is looked up on each call.
    if ((await launcher) === 'none') return false
    if (await isOnPath('claude')) return true
    log('terminal: claude is not on PATH, so there is nothing to start in the folder')
    return false
  }

  return {
    canRun,
    async run() {
      // Besides the check, this call fills launcher, which the next line relies on.
      if (!(await canRun())) return false
      const found = await launcher!
      try {
        mkdirSync(folder, { recursive: true })
      } catch (error) {
        warn(`terminal: could not create ${folder} (${messageOf(error)}) — opening a terminal without it`)
      }
      // "start" takes its first quoted argument for the title of the window.
      const cwd = existsSync(folder) ? folder : undefined
      // Windows Terminal is told the folder with -d. The cmd route has no such argument and
      // depends on the working directory given to runTool. Without a folder, both start without
      // one.
      const [file, args] =
        found === 'wt'
          ? ['wt.exe', [...(cwd ? ['-d', cwd] : []), ...shell]]
          : ['cmd.exe', ['/c', 'start', '', ...shell]]
      const isOpen = (await runTool(desktop, `${file} FAILED`, file, args, LAUNCH_TIMEOUT_MS, cwd)) !== null
      log(`terminal: ${found} → ${folder} (claude on PATH, starting it) → ${isOpen ? 'ok' : 'FAILED'}`)
      if (isOpen) await pause(WINDOWS_SETTLE_MS)
      return isOpen
    },
  }
}
