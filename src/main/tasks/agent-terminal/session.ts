/*
 * Runs one coding agent in a pseudo-terminal in the project folder and keeps a drawn copy of its
 * screen. `start` works once: it checks the request and folder, builds the environment, finds the
 * program, makes the screen and only then starts the process. Output comes back through `draw`,
 * which feeds the screen before it tells the caller, so `list` shows drawn text while `readOutput`
 * gives the raw stream. `close` is final, also for a start that is still under way.
 */
import { realpath, stat } from 'node:fs/promises'
import { isAbsolute } from 'node:path'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { providerName } from '../../../shared/tasks/provider-name.ts'
import type { TaskProvider, TaskResource } from '../../../shared/tasks/task.ts'
import { findTool } from '../../desktop/toolchain/find-tool.ts'
import { installHint } from '../../desktop/toolchain/install-hint.ts'
import type { Variables } from '../../desktop/toolchain/login-path.ts'
import type { Toolchain } from '../../desktop/toolchain/toolchain.ts'
import type { BackgroundProcesses, createProcessSets } from '../processes/task-processes.ts'
import { configuredCliEnvironment } from './environment.ts'
import { type AgentScreen, createAgentScreen } from './screen.ts'

const PROMPT_CHARS = 16_000
const NO_PROJECT = 'Choose a project folder for this CLI task.'

export interface SessionDeps {
  os: Pick<OperatingSystem, 'name' | 'homeFolder'>
  env: Variables
  toolchain: Pick<Toolchain, 'primeLoginPath' | 'toolchainPathEntries'>
  createProcesses: ReturnType<typeof createProcessSets>
}

interface SessionSetting {
  taskId: string
  provider: TaskProvider
  projectPath: string
  /** Keeps the whole output. */
  logsFolder: string
  onChange(): void
}

export type ConfiguredCliSession = ReturnType<typeof createAgentSession>

/** A coding agent in a terminal in the user's own project. It asks the user for its permissions there. */
export function createAgentSession(deps: SessionDeps, setting: SessionSetting) {
  const { os, env, toolchain, createProcesses } = deps
  const { taskId, provider, projectPath, logsFolder, onChange } = setting
  const label = providerName(setting)
  let isStarted = false
  let isClosed = false
  let processes: BackgroundProcesses | undefined
  let screen: AgentScreen | undefined
  // Offset up to which the screen has been fed; the next read goes on from there.
  let drawn = 0

  // Guards `input` and `resize`, which need a live process. `readOutput` goes round it, so output
  // stays readable after `close`.
  function running(): BackgroundProcesses {
    if (!processes || isClosed) throw new Error('This CLI terminal is not running.')
    return processes
  }

  const list = (): TaskResource[] =>
    processes?.list().map((row) => ({
      ...row,
      title: `${label} · project terminal`,
      output: screen?.text() ?? row.output,
    })) ?? []

  /** Brings the screen up to date before anybody reads it. */
  async function draw(): Promise<void> {
    const row = processes?.list()[0]
    if (row && screen) {
      const { output, offset } = processes!.readOutput(row.id, drawn)
      // Moved on before the wait, so an overlapping `draw` doesn't write the same output twice.
      drawn = offset
      await screen.write(output)
    }
    onChange()
  }

  // Searches the same PATH that the agent will get. Node is looked up only to word the install
  // hint.
  function resolveConfiguredCli(environment: Variables): string {
    const program = findTool(provider, environment.PATH ?? '', os.name)
    if (program) return program
    const node = findTool('node', environment.PATH ?? '', os.name)
    const hint = installHint(provider, { tools: node ? { node: { path: node } } : {} })
    throw new Error(`${label} is not installed where Jarn can find it. ${hint} Then start this task again.`)
  }

  return {
    list,

    /** Every rejection is one sentence for the user. */
    async start(prompt: string): Promise<void> {
      if (isClosed) throw new Error('This CLI task has stopped. Start a new task to continue.')
      if (isStarted) throw new Error('This CLI task has already started.')
      if (prompt.length > PROMPT_CHARS || prompt.includes('\0'))
        throw new Error('The CLI request must be text under 16,000 characters.')
      // Set before the first wait, so a second call made meanwhile is refused. It stays set when a
      // later step fails.
      isStarted = true
      // `realpath` would resolve a relative path against Jarn's own working folder.
      if (!isAbsolute(projectPath)) throw new Error(NO_PROJECT)
      const folder = await realpath(projectPath)
      if (!(await stat(folder)).isDirectory()) throw new Error(NO_PROJECT)
      await toolchain.primeLoginPath()
      const environment = configuredCliEnvironment(env, {
        system: os.name,
        home: os.homeFolder,
        toolFolders: toolchain.toolchainPathEntries(),
      })
      const program = resolveConfiguredCli(environment)
      screen = await createAgentScreen((text) => {
        if (list()[0]?.status === 'running') processes!.input(list()[0]!.id, text)
      })
      // A `close` during the waits above found no process to end, so it is noticed here. Nothing
      // waits between this check and the assignment of `processes`.
      if (isClosed) throw new Error('This CLI task stopped before it could start.')
      processes = createProcesses({ folder, logsFolder, owner: { taskId }, onChange: () => void draw() })
      // After `--` a prompt such as "-v is broken" is read as text, not as an option. A blank
      // prompt passes no arguments.
      const args = prompt.trim() ? ['--', prompt] : []
      await processes.start(program, args, { pty: true, retain: true, env: environment })
    },

    /** What the terminal printed since the call that returned `offset`, with its escape sequences. */
    readOutput(id: string, offset?: number) {
      if (!processes) throw new Error('This CLI terminal has not started.')
      return processes.readOutput(id, offset)
    },
    input: (id: string, text: string) => running().input(id, text),
    resize(id: string, cols: number, rows: number): void {
      // Throws first when nothing runs, so the screen keeps its size.
      running().resize(id, cols, rows)
      screen?.resize(cols, rows)
    },

    /** Ends the agent. Its output can still be read. */
    close(): void {
      isClosed = true
      void processes?.close()
    },
  }
}
