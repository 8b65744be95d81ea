import { execFile } from 'node:child_process'
import { powerShellPath } from '../src/platform/power-shell.ts'

/**
 * Opens the page for a new password in the user's browser. The address goes through stdin, because other users of the
 * computer can list the arguments of a process.
 */
export function openPage(address: string): void {
  const [program, args, script] =
    process.platform === 'win32'
      ? [powerShellPath(), ['-NoProfile', '-Command', '-'], `Start-Process '${address}'\n`]
      : ['/usr/bin/osascript', ['-'], `open location "${address}"\n`]
  const { stdin } = execFile(program, args, (error) => {
    if (error) console.log('The page for a new password could not be opened in your browser.')
  })
  stdin!.on('error', () => {})
  stdin!.end(script)
}
