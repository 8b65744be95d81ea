import { createAutomationCommand } from '../../../../src/helper/macos/local-sources/control.ts'
import { createLocalSourceCommand } from '../../../../src/helper/macos/local-sources/local-sources.ts'
import type { SourcesMac } from '../../../../src/helper/macos/local-sources/sources-mac.ts'
import type { Command } from '../../../../src/helper/program/commands/command.ts'
import type { MacForHelper } from '../deps.ts'
import type { Sight } from '../sight.ts'
import { fileFind } from '../spotlight/filefind.ts'
import { runTool } from '../system-tools.ts'

/** The system's answers to whether an app may control another. */
const ANSWERS = { granted: 0, denied: -1743, restricted: -1743, 'not-determined': -1744 }
const NOT_RUNNING = -600
/** These have no app here, only their files. */
const ALWAYS_RUNNING = ['com.apple.MobileSMS', 'com.apple.mail']
/** The practice apps that play those of the system, which have other bundle ids. */
const NAMES = new Map([
  ['com.apple.Notes', 'Notes'],
  ['com.apple.Music', 'Music'],
])

/** The Mac's own sources. The user's data comes from the files in its home folder and from the practice apps. */
export function createLocalSourceCommands(mac: MacForHelper, sight: Sight): Record<string, Command> {
  async function isRunning(bundleId: string): Promise<boolean> {
    if (ALWAYS_RUNNING.includes(bundleId)) return true
    const apps = await sight.apps()
    return apps.some(({ name, bundle }) => bundle === bundleId || name === NAMES.get(bundleId))
  }
  const sources: SourcesMac = {
    home: mac.home,
    async runTool(tool, args) {
      const { code, stdout, stderr } = await runTool({ ...mac, sight }, { tool, args: [...args], input: '' })
      if (code !== 0) throw new Error(stderr)
      return stdout
    },
    async mayControl(bundleId, asks) {
      if (!(await isRunning(bundleId))) return NOT_RUNNING
      return ANSWERS[asks ? await mac.askPermission('automation') : mac.state().permissions.automation]
    },
  }
  return {
    filefind: fileFind,
    automation: createAutomationCommand(sources),
    localsource: createLocalSourceCommand(sources),
  }
}
