import { spawn } from 'node:child_process'
import { homedir } from 'node:os'
import path from 'node:path'
import { app, shell } from 'electron'
import type { OperatingSystem, SystemName } from '../operating-system.ts'
import { runTool } from '../run-tool.ts'

export function createOperatingSystem(): OperatingSystem {
  return {
    name: process.platform as SystemName,
    version: process.getSystemVersion(),
    path,
    homeFolder: homedir(),
    run: runTool,
    spawn: (tool, args, options = {}) => spawn(tool, args, { windowsHide: true, ...options }),
    hasApplicationFor: (scheme) => app.getApplicationNameForProtocol(`${scheme}://`) !== '',
    openAddress: (address) => shell.openExternal(address),
    async openPath(file) {
      const refusal = await shell.openPath(file)
      if (refusal) throw new Error(refusal)
    },
  }
}
