/*
 * Gives the application its access to the operating system: facts about it, and ways to start
 * tools and scripts and to open, show or trash files. The version, the home folder, the known
 * folders and the temporary roots are read once, when the object is created, while the languages
 * are asked for again at each call. Files and addresses are opened through Electron's `shell`.
 */
import { spawn } from 'node:child_process'
import { homedir, tmpdir } from 'node:os'
import path from 'node:path'
import { app, shell, utilityProcess } from 'electron'
import type { OperatingSystem, ScriptProcess, SystemName } from '../operating-system.ts'
import { createToolRunner } from '../tool-runner.ts'
import { builtFile } from './built-files.ts'
import { readKnownFolders } from './known-folders.ts'

/** On macOS the first two are links to the others. */
const POSIX_TEMPORARY_ROOTS = ['/tmp', '/var/tmp', '/private/tmp', '/private/var/tmp']

export function createOperatingSystem(): OperatingSystem {
  return {
    name: process.platform as SystemName,
    version: process.getSystemVersion(),
    path,
    homeFolder: homedir(),
    knownFolders: process.platform === 'win32' ? readKnownFolders((name) => app.getPath(name)) : {},
    languages: () => app.getPreferredSystemLanguages(),
    temporaryRoots: [tmpdir(), ...(process.platform === 'win32' ? [] : POSIX_TEMPORARY_ROOTS)],
    run: createToolRunner(),
    // The caller's options come last, so they can override `windowsHide`.
    spawn: (tool, args, options = {}) => spawn(tool, args, { windowsHide: true, ...options }),
    startScript(name, env) {
      const script = utilityProcess.fork(builtFile('main', `${name}.js`), [], {
        env,
        stdio: 'pipe',
        serviceName: 'Jarn Node script',
      })
      // Without a listener, this event would throw in the main process. The exit event follows it.
      script.on('error', (type, location) =>
        console.warn(`[jarn-platform] the script ${name} has crashed: ${type} in ${location}`),
      )
      return script as ScriptProcess
    },
    applicationFor: (scheme) => app.getApplicationNameForProtocol(`${scheme}://`),
    openAddress: (address) => shell.openExternal(address),
    // Windows refuses a path with forward slashes.
    trash: (file) => shell.trashItem(path.resolve(file)),
    async openPath(file) {
      // `shell.openPath` doesn't reject on failure but resolves to a message, which becomes an
      // exception here.
      const refusal = await shell.openPath(file)
      if (refusal) throw new Error(refusal)
    },
    // Being async, it resolves as soon as the system has been asked, not when the folder is
    // visible.
    async showInFolder(file) {
      shell.showItemInFolder(file)
    },
  }
}
