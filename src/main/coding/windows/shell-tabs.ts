import { join } from 'node:path'
import { pause } from '../../../shared/util/pause.ts'
import { codingAgentInText } from '../../desktop/terminals/coding-agent-text.ts'
import type { TermTabRow } from '../../desktop/terminals/tabs/tab-row.ts'
import type { StartableAgent } from '../agent-programs.ts'
import type { WinConsole } from './console.ts'
import type { ShellFiles } from './shell-files.ts'
import { fromFile, type TabLaunch, transcriptBody, winTabLaunch, winTabScript } from './tab-script.ts'

const START_WAIT_MS = 10_000
const TAKE_WAIT_MS = 1500
const POLL_MS = 100
const LOG_MAX_BYTES = 200_000

interface WinShellDeps {
  /** Jarn's own folder for the tabs' files. */
  dir: string
  files: ShellFiles
  isAlive(pid: number): boolean
  console: WinConsole
  pathDirs(): readonly string[]
  /** Whether a program is on PATH. */
  onPath(program: string): Promise<boolean>
  exec(launch: TabLaunch): Promise<boolean>
  sleep?(ms: number): Promise<unknown>
}

interface Tab {
  id: string
  pid: number
  title: string
  /** Where its shell stood when it was last read. */
  folder: string
  /** The coding agent that it was opened for, until that has ended. */
  agent?: StartableAgent | undefined
  /** What the screen showed when that agent had ended. */
  left?: string | null
}

/** What stands on the screen since the last command was typed. */
const sinceLastPrompt = (shown: string | null) => shown?.split(/^(?=PS .+> )/m).at(-1)

export type WinShellTabs = ReturnType<typeof createWinShellTabs>

/** The PowerShell tabs that Jarn opens on Windows, where it can't drive those of the user. */
export function createWinShellTabs(deps: WinShellDeps) {
  const { dir, files, isAlive, console: screen, sleep = pause } = deps
  const tabs = new Map<string, Tab>()
  let launcher: 'wt' | 'console' | undefined
  const fileOf = (id: string, ending: string) => join(dir, `${id}.${ending}`)
  const appName = () => (launcher === 'console' ? 'PowerShell' : 'Windows Terminal')

  function liveTab(id: string): Tab | undefined {
    const tab = tabs.get(id)
    if (tab && !isAlive(tab.pid)) tabs.delete(id)
    return tabs.get(id)
  }

  async function until(test: () => Promise<boolean>, waitMs: number): Promise<boolean> {
    for (let waited = 0; ; waited += POLL_MS) {
      if (await test()) return true
      if (waited >= waitMs) return false
      await sleep(POLL_MS)
    }
  }

  async function text(id: string): Promise<string | null> {
    const tab = liveTab(id)
    if (!tab) return null
    const shown = await screen.read(tab.pid)
    return shown ?? transcriptBody((await files.readTail(fileOf(id, 'log'), LOG_MAX_BYTES)) ?? '')
  }

  async function folderOf(id: string): Promise<string> {
    const tab = liveTab(id)
    // The file is empty while the shell writes it.
    if (tab) tab.folder = (await files.readText(fileOf(id, 'cwd'))) || tab.folder
    return tab?.folder ?? ''
  }

  /** Null while the command runs. */
  async function exitCode(id: string): Promise<number | null> {
    const code = await files.readText(fileOf(id, 'done'))
    return code === null ? null : Number(code)
  }

  /** The coding agent that runs in the tab. One that the user has started there is known by its screen. */
  async function agentOf(id: string): Promise<StartableAgent | null> {
    const tab = liveTab(id)
    if (!tab) return null
    if (tab.agent && (await exitCode(id)) === null) return tab.agent
    const shown = await text(id)
    if (tab.agent) Object.assign(tab, { agent: undefined, left: shown })
    return shown === tab.left ? null : codingAgentInText([sinceLastPrompt(shown)])
  }

  return {
    launcher: appName,
    isOwn: (id: string) => tabs.has(id),
    /** The folder in which the tab's shell stands; empty when the tab is closed. */
    folderOf,

    async open(
      folder: string,
      command: string,
      { title = 'Jarn', agent }: { title?: string; agent?: StartableAgent } = {},
    ): Promise<{ ok: true; tty: string; app: string } | { ok: false; error: string }> {
      launcher ??= (await deps.onPath('wt.exe')) ? 'wt' : 'console'
      await files.mkdir(dir)
      const id = `jarn-${crypto.randomUUID().slice(0, 8)}`
      const [scriptFile, pidFile] = [fileOf(id, 'script'), fileOf(id, 'pid')]
      const script = winTabScript({
        title,
        pathDirs: deps.pathDirs(),
        folder,
        command,
        pid: pidFile,
        log: fileOf(id, 'log'),
        cwd: fileOf(id, 'cwd'),
        done: fileOf(id, 'done'),
        next: fileOf(id, 'next'),
        run: fileOf(id, 'run'),
      })
      await files.writeNew(scriptFile, script)
      const isOpened = await deps.exec(winTabLaunch(launcher, folder, fromFile(scriptFile), { title }))
      const isStarted = isOpened && (await until(async () => files.exists(pidFile), START_WAIT_MS))
      const pid = isStarted ? Number(await files.readText(pidFile)) : 0
      if (!pid) {
        await files.take(scriptFile)
        return { ok: false, error: 'terminal' }
      }
      tabs.set(id, { id, pid, title, folder, agent })
      return { ok: true, tty: id, app: appName() }
    },

    /** Hands a line to a tab that waits for one. */
    async run(id: string, line: string): Promise<'ok' | 'busy' | 'missing'> {
      if (!liveTab(id)) return 'missing'
      const [next, done] = [fileOf(id, 'next'), fileOf(id, 'done')]
      // Without its exit code the tab counts as busy, for this line and for other asks.
      const lastCode = await files.readText(done)
      if (lastCode === null || !(await files.take(done))) return 'busy'
      await files.writeNew(next, line)
      const isTaken = await until(async () => !files.exists(next), TAKE_WAIT_MS)
      // The user works in the tab, so the line is taken back, unless the tab was quicker.
      if (!isTaken && (await files.take(next))) {
        await files.writeNew(done, lastCode)
        return 'busy'
      }
      return 'ok'
    },

    text,

    /**
     * What the terminal in front shows. Windows Terminal has no console itself, and its window has the title of the tab in
     * front. Of several tabs with that title, the newest counts.
     */
    async frontText(pid: number, windowTitle = ''): Promise<string | null> {
      const front = [...tabs.keys()].findLast((id) => liveTab(id)?.title === windowTitle)
      return (await screen.read(pid)) ?? (front ? text(front) : null)
    },

    async type(id: string, text: string, submit: boolean): Promise<boolean> {
      const tab = liveTab(id)
      return tab !== undefined && screen.write(tab.pid, text, submit)
    },

    async focus(id: string): Promise<{ ok: boolean; error?: string }> {
      const tab = liveTab(id)
      return tab ? screen.focus(tab.pid, tab.title) : { ok: false, error: 'no_tab' }
    },

    exitCode,
    agentOf,

    async termTabs(): Promise<TermTabRow[]> {
      const live = [...tabs.keys()].flatMap((id) => liveTab(id) ?? [])
      return Promise.all(
        live.map(async ({ id, pid, title }, window) => {
          const [cwd, agent] = await Promise.all([folderOf(id), agentOf(id)])
          return {
            app: appName(),
            pid,
            window,
            tab: -1,
            title,
            selected: false,
            cwd,
            agent: agent === 'agy' ? null : agent,
            tty: id,
          }
        }),
      )
    },
  }
}
