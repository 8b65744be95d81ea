/*
 * Gathers hints about why a command failed, for the caller to put below the program's own message.
 * The returned function takes the output, the command and its arguments, and collects three
 * candidates: an explanation of a known failure, a hint for ssh, and the lifecycle scripts that an
 * install would run. A part with nothing to say is an empty string and is filtered out, so an
 * empty list means there is nothing to add.
 */
import { statfs } from 'node:fs/promises'
import type { SystemName } from '../../../../platform/operating-system.ts'
import { explainCommandFailure, isKnownFailure } from '../../../desktop/toolchain/output/explain-failure.ts'
import { lifecycleScripts } from '../../../desktop/toolchain/output/install-notices.ts'
import { isInstallCommand } from '../../../desktop/toolchain/tasks/package-manager.ts'
import type { Toolchain } from '../../../desktop/toolchain/toolchain.ts'
import { sshFailureHint } from '../../../safety/commands/remote/connection.ts'

interface FailureNotesDeps {
  /** The folder in which the worker works. */
  root: string
  system: SystemName
  toolchain: Pick<Toolchain, 'probeToolchain'>
}

export const freeBytesAt = async (folder: string): Promise<number | undefined> => {
  const disk = await statfs(folder).catch(() => undefined)
  // Multiplies the blocks open to ordinary users by the block size: 1000 blocks of 4096 bytes give
  // 4,096,000. A failed statfs gives undefined, not 0, so an unknown size can't pass for a full
  // disk.
  return disk && disk.bavail * disk.bsize
}

export type FailureNotes = ReturnType<typeof createFailureNotes>

/** Returns the function that says what a worker should know about a failed command beside the program's own output. */
export function createFailureNotes({ root, system, toolchain }: FailureNotesDeps) {
  async function explanation(output: string, command: string): Promise<string> {
    // Comes first so that an unknown failure costs neither a toolchain probe nor a disk query.
    if (!isKnownFailure(output)) return ''
    const { managed, tools } = await toolchain.probeToolchain()
    const versions = Object.fromEntries(Object.entries(tools).map(([name, { version }]) => [name, version]))
    return explainCommandFailure(output, {
      command,
      root,
      managed,
      versions,
      freeBytes: await freeBytesAt(root),
    })
  }

  function sshHint(output: string, args: readonly string[]): string {
    // Takes the first word that is neither an option nor the value after "-o". In "-o
    // BatchMode=yes box uptime", the first starts with a dash and the second follows "-o", so the
    // result is "box".
    const destination = args.find((arg, index) => !arg.startsWith('-') && args[index - 1] !== '-o')
    return sshFailureHint(output, destination ?? 'the machine', system)
  }

  return async (output: string, command: string, args: readonly string[]): Promise<string[]> => {
    const scripts = isInstallCommand(command, args) ? lifecycleScripts(root) : []
    return [
      await explanation(output, command),
      command === 'ssh' ? sshHint(output, args) : '',
      scripts.length > 0 ? `The install also runs these scripts of the project:\n${scripts.join('\n')}` : '',
    ].filter(Boolean)
  }
}
