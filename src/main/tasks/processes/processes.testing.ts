import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { runTool } from '../../../platform/run-tool.ts'
import { createProcessLedger } from './ledger/process-ledger.ts'
import { createProcessSets } from './task-processes.ts'

const os = { name: 'darwin' as const, run: runTool, spawn }

export const ledgerIn = (folder: string) => createProcessLedger({ os, path: join(folder, 'ledger.json') })

/** The real processes of a task that works in the folder. Commands that contain "publish" are held. */
export function processesIn(folder: string, ledger = ledgerIn(folder), onChange = () => {}) {
  const createTaskProcesses = createProcessSets({
    os,
    ledger,
    toolchain: {
      primeLoginPath: async () => {},
      backgroundEnvironment: () => ({ PATH: process.env.PATH }),
      resolveExecutable: (name) => name,
    },
    policy: {
      classifyCommand: (command, args) => ({
        verdict: args.includes('publish') ? 'ask' : 'allow',
        reason: 'publishes',
        command,
      }),
    },
    sshDestination: (args) => args.at(-1),
  })
  return createTaskProcesses({
    folder,
    logsFolder: join(folder, 'logs'),
    policy: { workspace: folder },
    owner: { taskId: 'task-1' },
    onChange,
  })
}

/** Prints its pid, that of a child, and that of a child with a process group of its own. */
export const SERVER = `
  const { spawn } = require('node:child_process')
  const child = spawn('sleep', ['1000'])
  const detached = spawn('sleep', ['1000'], { detached: true, stdio: 'ignore' })
  console.log(JSON.stringify([process.pid, child.pid, detached.pid]))
  setInterval(() => {}, 1000)
`
