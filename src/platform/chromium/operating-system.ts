import { spawn } from 'node:child_process'
import { homedir } from 'node:os'
import { posix, win32 } from 'node:path'
import type { OperatingSystem, SystemName } from '../operating-system.ts'
import { createToolRunner } from '../tool-runner.ts'
import type { Mac } from './mac.ts'
import { moveToTrash } from './trash.ts'

export function createOperatingSystem(mac: Mac, name: SystemName, temporary: string): OperatingSystem {
  /** The Mac's system tools run as real processes, through the command that it supplied. */
  function commandFor(tool: string, args: readonly string[]): [string, readonly string[]] {
    if (!mac.tools.includes(tool)) return [tool, args]
    const [command, ...before] = mac.toolCommand
    return [command!, [...before, tool, ...args]]
  }
  const runTool = createToolRunner()
  const run: OperatingSystem['run'] = (tool, args, options = {}) => {
    // A system tool finds the Mac by this variable, also in a clean environment.
    const { JARN_PRACTICE_SOCKET } = process.env
    const environment = { ...(mac.tools.includes(tool) && { JARN_PRACTICE_SOCKET }), ...options.environment }
    return runTool(...commandFor(tool, args), { ...options, environment })
  }
  return {
    name,
    get version() {
      return mac.state.systemVersion
    },
    path: name === 'win32' ? win32 : posix,
    homeFolder: homedir(),
    temporaryRoots: [temporary],
    run,
    spawn: (tool, args, options = {}) => spawn(...commandFor(tool, args), { ...options, shell: false }),
    applicationFor: (scheme) => ({ http: 'Browser', https: 'Browser', jarn: 'Jarn' })[scheme] ?? '',
    openAddress: (address) => mac.call('openAddress', { address }),
    trash: async (path) => moveToTrash(path, homedir()),
    async openPath(path) {
      const { code, stderr } = await run('/usr/bin/open', [path])
      if (code !== 0) throw new Error(stderr.trim())
    },
  }
}
