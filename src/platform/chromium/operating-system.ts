import { spawn } from 'node:child_process'
import { homedir } from 'node:os'
import { dirname, join, posix, win32 } from 'node:path'
import { settledWithin } from '../../shared/util/settled-within.ts'
import type { OperatingSystem, SystemName, ToolResult } from '../operating-system.ts'
import { createToolRunner } from '../tool-runner.ts'
import { forkScript } from './fork-script.ts'
import type { Mac } from './mac.ts'
import { createSpawnApart } from './spawn-apart.ts'
import { startToolProcess } from './tool-process.ts'
import { moveToTrash } from './trash.ts'

/** What the simulated tools and helper may take longer than the real ones, for which their callers set the limits. */
const SIMULATION_MS = 10_000

/** Tools that most asks run several times. The Mac answers them without a process for each, which saves processor time. */
const FREQUENT_TOOLS = ['/usr/bin/lsappinfo', '/bin/ps', '/usr/bin/pgrep']

export function createOperatingSystem(mac: Mac, name: SystemName, temporary: string): OperatingSystem {
  /** The Mac's system tools run as real processes, through the command that it supplied. */
  function commandFor(tool: string, args: readonly string[]): [string, readonly string[]] {
    // The Mac keeps only the reads of guarded folders back, and only while Jarn lacks the access.
    const isFree = tool === '/bin/ls' && mac.state.permissions.documents === 'granted'
    if (isFree || !mac.tools.includes(tool)) return [tool, args]
    const [command, ...before] = mac.toolCommand
    return [command!, [...before, tool, ...args]]
  }
  async function askMac(tool: string, args: readonly string[], limitMs: number): Promise<ToolResult> {
    const asked = mac
      .call('runTool', { tool, args: [...args], input: '' })
      .catch((error: Error) => ({ code: 1, stdout: '', stderr: `${tool}: ${error.message}\n` }))
    const result = await settledWithin(asked, limitMs, undefined)
    if (result) return result
    throw Object.assign(new Error(`${tool} ran out of time`), { code: 'ETIMEDOUT', stdout: '', stderr: '' })
  }
  const runTool = createToolRunner(startToolProcess)
  const spawnApart = createSpawnApart()
  const run: OperatingSystem['run'] = (tool, args, options = {}) => {
    const { JARN_PRACTICE_SOCKET, JARN_AX_PATH } = process.env
    if (!mac.tools.includes(tool) && tool !== JARN_AX_PATH) return runTool(tool, args, options)
    // A script waits for the app that it addresses, which may really hang.
    const extraMs = tool === '/usr/bin/osascript' ? 0 : SIMULATION_MS
    const { timeoutMs } = options
    if (FREQUENT_TOOLS.includes(tool) && timeoutMs && !options.signal)
      return askMac(tool, args, timeoutMs + extraMs)
    return runTool(...commandFor(tool, args), {
      ...options,
      // Both find the Mac by this variable, also in a clean environment.
      environment: { JARN_PRACTICE_SOCKET, ...options.environment },
      timeoutMs: timeoutMs && timeoutMs + extraMs,
    })
  }
  async function open(...args: string[]): Promise<void> {
    const { code, stderr } = await run('/usr/bin/open', args)
    if (code !== 0) throw new Error(stderr.trim())
  }
  const browser = process.env.JARN_PRACTICE_BROWSER ?? 'Browser'
  return {
    name,
    get version() {
      return mac.state.systemVersion
    },
    path: name === 'win32' ? win32 : posix,
    homeFolder: homedir(),
    knownFolders: {},
    languages: () => mac.state.languages,
    temporaryRoots: [temporary],
    run,
    spawn(tool, args = [], options = {}) {
      const { detached, stdio } = options
      const start = detached && Array.isArray(stdio) && stdio.includes('pipe') ? spawnApart : spawn
      return start(...commandFor(tool, args), { ...options, shell: false })
    },
    startScript(script, environment) {
      const folder = dirname(process.argv[1]!)
      return forkScript(join(folder, `${script}.js`), join(folder, 'utility-port.js'), environment)
    },
    applicationFor: (scheme) => ({ http: browser, https: browser, jarn: 'Jarn' })[scheme] ?? '',
    openAddress: (address) => mac.call('openAddress', { address }),
    trash: async (path) => moveToTrash(path, homedir()),
    openPath: (path) => open(path),
    showInFolder: (path) => open('-R', path),
  }
}
