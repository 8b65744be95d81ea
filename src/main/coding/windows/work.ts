/*
 * Ties the Windows parts together: finding an agent's program, opening it in a shell tab, typing
 * into it and installing it. All processes run through the given operating system, and the tabs
 * keep their files in one folder under the temporary directory. A start first looks for the same
 * agent in the same folder and opens a tab only if there is none. Typing and the keyboard check
 * then address that tab by its id.
 */
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { pause } from '../../../shared/util/pause.ts'
import { normalFolder } from '../../desktop/terminals/host-terminal.ts'
import type { StartableAgent } from '../agent-programs.ts'
import type { StartRequest, StartResult } from '../hand-off/start-in-project.ts'
import { isAsking, textStillInInput } from '../session-work/agent-screen.ts'
import { type AgentTab, RETURN_PAUSE_MS, type TypedResult } from '../session-work/typing.ts'
import { agentLaunchScript, takesBriefArg, winAgentDirs, winAgentPath } from './agent-paths.ts'
import { realWinConsole } from './console.ts'
import { createAgentInstaller, installLine } from './installer.ts'
import { pathWithDirs, winPathRefresh } from './powershell.ts'
import { runPs } from './run-powershell.ts'
import { isAlive, shellFiles } from './shell-files.ts'
import { createWinShellTabs } from './shell-tabs.ts'
import type { TabLaunch } from './tab-script.ts'

const SHELL_FOLDER = 'jarn-shell'
const WHERE_TIMEOUT_MS = 3000
const LAUNCH_TIMEOUT_MS = 8000
const INSTALL_TIMEOUT_MS = 10 * 60_000
/**
 * How long one caller waits, well below the ten minutes that the install itself may take. A caller
 * can therefore get an answer while the install is still running.
 */
const INSTALL_WAIT_MS = 45_000
const NPM_TIMEOUT_MS = 8000

interface WindowsWorkDeps {
  os: Pick<OperatingSystem, 'run' | 'spawn' | 'homeFolder'>
  helperPath(): string | null
  sleep?(ms: number): Promise<unknown>
}

export type WindowsWork = ReturnType<typeof createWindowsWork>

/** Starts, types into and installs coding agents on Windows, in tabs that Jarn opens itself. */
export function createWindowsWork({ os, helperPath, sleep = pause }: WindowsWorkDeps) {
  // Reads the environment at each call, because an install changes `PATH` while the application
  // runs.
  const agentDirs = () => winAgentDirs(process.env)
  const programOf = (agent: StartableAgent) => winAgentPath(agent, process.env)

  // Turns each failure into false, whether the program can't be run or ends with another code than
  // 0, so callers need no error handling.
  async function exec({ program, args, cwd }: TabLaunch): Promise<boolean> {
    try {
      const { code, stderr } = await os.run(program, args, { cwd, timeoutMs: LAUNCH_TIMEOUT_MS })
      if (code === 0) return true
      // Thrown inside the `try` so that a bad exit code is logged in the same way as a failed run.
      throw new Error(stderr)
    } catch (error) {
      const reason = (error as Error).message.slice(0, 200)
      console.log(`[jarn-loop] windows terminal tab via ${program} FAILED: ${reason}`)
      return false
    }
  }

  const tabs = createWinShellTabs({
    dir: join(tmpdir(), SHELL_FOLDER),
    files: shellFiles,
    isAlive,
    console: realWinConsole(os, helperPath),
    pathDirs: agentDirs,
    exec,
    // A lookup that fails or throws counts as not found, so it can't stop a tab from opening.
    onPath: (program) =>
      os.run('where.exe', [program], { timeoutMs: WHERE_TIMEOUT_MS }).then(
        ({ code }) => code === 0,
        () => false,
      ),
  })

  const installer = createAgentInstaller({
    probe: programOf,
    // Asks PowerShell itself, with the agent folders passed along. The output is gathered first
    // because the answer may arrive in pieces or among other text.
    async hasNpm() {
      let output = ''
      const script = "if (Get-Command npm -ErrorAction SilentlyContinue) { 'yes' }"
      await runPs(os, script, {
        dirs: agentDirs(),
        timeoutMs: NPM_TIMEOUT_MS,
        onOut(text) {
          output += text
        },
      })
      return output.includes('yes')
    },
    async run(line, onOut) {
      const dirs = agentDirs()
      // The path is refreshed before the install line, in the same script, so that line already
      // runs with it.
      const script = [...winPathRefresh(dirs), line].join('\n')
      const result = await runPs(os, script, { dirs, timeoutMs: INSTALL_TIMEOUT_MS, onOut })
      // Every program that starts from now on finds the agent.
      process.env.PATH = pathWithDirs(process.env.PATH ?? '', agentDirs())
      return result
    },
  })

  // Refuses when the agent already works in this folder: with one session it brings that tab to
  // the front, with several it lists them for the caller to choose. `newWindow` skips the search
  // altogether.
  async function startAgent({ agent, dir, promptFile, newWindow }: StartRequest): Promise<StartResult> {
    const running = (newWindow ? [] : await tabs.termTabs()).filter(
      (tab) => tab.agent === agent && normalFolder(tab.cwd) === normalFolder(dir),
    )
    const [first, ...others] = running.map(({ app, tty = '' }) => ({ app, tty }))
    if (first && others.length > 0)
      return { ok: false, error: 'several-sessions', sessions: [first, ...others] }
    if (first) {
      // Whether the tab could be raised is only reported. The start is refused either way.
      const { ok: raised } = await tabs.focus(first.tty)
      return { ok: false, error: 'session-running', session: first, raised }
    }
    const exe = programOf(agent)
    // Without its brief the agent would wait for work while the user hears that it works.
    if (!exe || (promptFile && !takesBriefArg(exe))) return { ok: false, error: 'terminal' }
    const opened = await tabs.open(dir, agentLaunchScript({ exe, promptFile }), { agent })
    return opened.ok ? { ...opened, inOpenTab: false } : { ok: false, error: 'terminal' }
  }

  return {
    tabs,
    startAgent,

    // Needs both checks: a tab stays open after its agent ends, and another agent may be running
    // in it by then.
    async hasKeyboard(id: string, agent: StartableAgent): Promise<boolean> {
      // The exit code is written when the agent ends.
      const isRunning = (await tabs.exitCode(id)) === null
      return isRunning && (await tabs.agentOf(id)) === agent
    },

    // Types the text without a Return, looks at the screen, and sends the Return only if the text
    // is still a message. For example, `1` on a menu is done once typed, while `5` that stays in
    // the input line gets a Return.
    async typeIntoAgent({ tty }: AgentTab, _agent: StartableAgent, text: string): Promise<TypedResult> {
      const line = oneLine(text)
      if (!line) return 'unsent'
      // Just a single digit counts, so `12` is handled as a message.
      const isNumber = /^\d$/.test(line)
      // A digit is meant to answer a question, so an open question must not hold it back.
      const before = isNumber ? null : await tabs.text(tty)
      if (before !== null && isAsking(before)) return 'asking'
      if (!(await tabs.type(tty, line, false))) return 'missing'
      // Gives the agent time to draw the typed text, since the next read decides about the Return.
      await sleep(RETURN_PAUSE_MS)
      const after = await tabs.text(tty)
      // The typed line is passed along because a message such as `1. Fix the header 2. Run the
      // tests` looks like a menu itself.
      const asks = after !== null && isAsking(after, line)
      // A number answers the agent's question by itself. A Return after it would accept the next one.
      if (isNumber && (asks || after === null || !textStillInInput(after, line))) return 'sent'
      // A question came up during typing, and a Return would answer it. The text has been typed
      // but not sent.
      if (asks) return 'asking'
      // Here `unsent` means that the text was typed and only the Return failed.
      return (await tabs.type(tty, '', true)) ? 'sent' : 'unsent'
    },

    agentSetup: {
      probe: async (agent: StartableAgent) => programOf(agent) !== undefined,
      installLine,
      running: installer.running,
      install: (agent: StartableAgent, signal: AbortSignal) =>
        installer.install(agent, INSTALL_WAIT_MS, signal),
    },
  }
}
