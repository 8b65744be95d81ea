/*
 * Finds the user's developer tools and builds the PATH and environment for the commands that are
 * run. The factory keeps its state in a closure: what the login shell and xcode-select last
 * answered, and timed caches for the probe and for Apple's tools. Reading the system is
 * asynchronous, while look-ups are synchronous and use whatever was read last. So primeLoginPath
 * or probeToolchain has to finish first, or the login shell's folders are missing from the search.
 */
import { basename, join } from 'node:path'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { childEnvironment } from './child-environment.ts'
import { hasCommandLineTools, isShim } from './command-line-tools.ts'
import { findTool, foldersOf, type SearchPath } from './find-tool.ts'
import { installHint, MissingToolError } from './install-hint.ts'
import { loginShellPath, type ProbeRunner, type Variables } from './login-path.ts'
import { probeTools, type ToolchainProbe } from './probe.ts'
import { versionManagerDirectories } from './version-managers.ts'

const PROBE_TTL_MS = 10 * 60_000
const COMMAND_LINE_TOOLS_TTL_MS = 60_000
const XCODE_SELECT_TIMEOUT_MS = 2000
const OUTPUT_MAX_BYTES = 256 * 1024
const MAC_FOLDERS = [
  '/opt/homebrew/bin',
  '/opt/homebrew/sbin',
  '/usr/local/bin',
  '/usr/bin',
  '/bin',
  '/usr/sbin',
  '/sbin',
]
const AGENT_FOLDERS = ['.local/bin', '.claude/local', '.npm-global/bin']

interface ToolchainDeps {
  os: Pick<OperatingSystem, 'name' | 'homeFolder' | 'run'>
  env: Variables
  /**
   * Replaces the clock against which both caches measure their age.
   */
  now?(): number
}

export type Toolchain = ReturnType<typeof createToolchain>

/** Finds the user's developer tools as their terminal would. An application is started without the shell's PATH. */
export function createToolchain({ os, env, now = Date.now }: ToolchainDeps) {
  const [system, home] = [os.name, os.homeFolder]
  const isMac = system === 'darwin'
  let loginPath: string[] = []
  let developerFolder = ''
  let priming: Promise<unknown> | undefined
  let probed: { at: number; probe: ToolchainProbe } | undefined
  let commandLineTools: { at: number; installed: boolean } | undefined

  // Rejects on a non-zero exit code, so callers need not inspect it. Falls back to stderr because
  // some tools print their version there.
  const run: ProbeRunner = async (program, args, timeoutMs, environment) => {
    const options = { timeoutMs, environment, cleanEnvironment: true, maxBytes: OUTPUT_MAX_BYTES }
    const { code, stdout, stderr } = await os.run(program, args, options)
    if (code !== 0) throw new Error(`${program} ended with the code ${code}`)
    return stdout || stderr
  }

  /** Returns whether the login shell answered. */
  async function readSystem(): Promise<boolean> {
    // The two questions are independent and run side by side. Windows has no login shell to ask,
    // and a failing xcode-select counts as no answer instead of rejecting the whole read.
    const [path, selected] = await Promise.all([
      system === 'win32' ? undefined : loginShellPath(run, home, env),
      isMac ? run('/usr/bin/xcode-select', ['-p'], XCODE_SELECT_TIMEOUT_MS, {}).catch(() => '') : '',
    ])
    // A failed read keeps the previous value, so one slow or broken shell start does not take away
    // folders that were already known.
    loginPath = path ?? loginPath
    developerFolder = selected.trim() || developerFolder
    // The cached answer was based on the old developer folder and has to be worked out again.
    commandLineTools = undefined
    return path !== undefined
  }

  const toolchainPathEntries = () =>
    foldersOf(
      [...loginPath, ...(isMac ? MAC_FOLDERS : []), ...versionManagerDirectories(home, env.NVM_DIR)],
      system,
    )

  const inherited = () => foldersOf(env.PATH ?? '', system)

  /** The login shell's order comes first, so that a child gets the same Node.js as the user's terminal. */
  const childPath = (path = env.PATH ?? '') =>
    foldersOf([...loginPath, ...foldersOf(path, system), ...toolchainPathEntries()], system).join(
      system === 'win32' ? ';' : ':',
    )

  /** Also looks where the installers of coding agents put them. */
  const findCli = (name: string) =>
    findTool(
      name,
      [...inherited(), ...toolchainPathEntries(), ...AGENT_FOLDERS.map((folder) => join(home, folder))],
      system,
    )

  // Undefined means the question does not apply, off the Mac; false means the tools are missing.
  // The answer is kept for a minute, because this runs on synchronous look-ups.
  function commandLineToolsSync(): boolean | undefined {
    if (!isMac) return undefined
    if (!commandLineTools || now() - commandLineTools.at >= COMMAND_LINE_TOOLS_TTL_MS)
      commandLineTools = { at: now(), installed: hasCommandLineTools(developerFolder) }
    return commandLineTools.installed
  }

  return {
    toolchainPathEntries,
    childPath,
    commandLineToolsSync,
    backgroundEnvironment: () => childEnvironment(env, childPath()),

    /** Asks the login shell once. Await it before the synchronous look-ups. */
    primeLoginPath(): Promise<unknown> {
      // Stores the promise and not its result, so callers that arrive while the shell is still
      // starting share one read.
      priming ??= readSystem()
      return priming
    },

    /** Throws a MissingToolError. */
    resolveExecutable(command: string, path: SearchPath = childPath()): string {
      const found = findTool(command, path, system)
      // On a Mac without Apple's tools, /usr/bin/git exists but is just a shim, so finding the
      // file is not enough. The check is for exactly false, so an undefined answer lets the file
      // pass.
      if (found && !(isShim(found) && commandLineToolsSync() === false)) return found
      // The hint uses the last probe however old it is, or none when nothing has been probed yet.
      throw new MissingToolError(basename(command), installHint(command, probed?.probe))
    },

    findCli,
    hasCli: (name: string): boolean => !!findCli(name),

    /** `fresh` is for a caller whose user may just have installed something. */
    async probeToolchain({ fresh = false, diskPath = home } = {}): Promise<ToolchainProbe> {
      if (!fresh && probed && now() - probed.at < PROBE_TTL_MS) return probed.probe
      // Calls readSystem directly instead of primeLoginPath, whose promise is kept for good and
      // would hide tools installed since.
      const loginShell = await readSystem()
      // Must come after readSystem, which updates the login path used here. The inherited PATH
      // goes first, whereas childPath puts the login shell's folders first.
      const path = foldersOf([...inherited(), ...toolchainPathEntries()], system)
      const probe = await probeTools(
        { platform: system, path, loginShell, commandLineTools: commandLineToolsSync() },
        run,
        { HOME: home, PATH: childPath(), LANG: env.LANG || 'en_US.UTF-8', NO_COLOR: '1' },
        diskPath,
      )
      // Dated when the probe ends, so its own running time does not shorten the ten minutes.
      probed = { at: now(), probe }
      return probe
    },
  }
}
