/*
 * Builds the text that tells a worker about the computer and the project it works in. The returned
 * function probes the toolchain, collects the further notes, and adds package details when the
 * root has a package.json. Optional lookups that fail are left out, but a failed toolchain probe
 * rejects the whole note.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { OperatingSystem } from '../../platform/operating-system.ts'
import type { BackgroundTask } from '../../shared/tasks/task.ts'
import { expoPreflight } from '../desktop/toolchain/tasks/expo-preflight.ts'
import { detectPackageManager } from '../desktop/toolchain/tasks/package-manager.ts'
import { repositoryRoot } from '../desktop/toolchain/tasks/repository-root.ts'
import { toolchainNote } from '../desktop/toolchain/tasks/toolchain-note.ts'
import type { Toolchain } from '../desktop/toolchain/toolchain.ts'

interface EnvironmentDeps {
  os: Pick<OperatingSystem, 'run' | 'homeFolder'>
  toolchain: Pick<Toolchain, 'probeToolchain'>
  /** Further notes for a goal and the procedures that were chosen for it. Each begins with a space or a line break. */
  notes?: readonly ((goal: string, skills?: BackgroundTask['skills']) => Promise<string>)[]
}

/** Returns the function that tells a worker about this computer and its project. */
export function createEnvironmentNote({ os, toolchain, notes = [] }: EnvironmentDeps) {
  // Given to the Expo check as its way to run programs. A non-zero exit code becomes an error, so
  // the caller never takes the output of a failed command for an answer.
  async function run(
    program: string,
    args: string[],
    timeoutMs: number,
    environment: Record<string, string | undefined>,
  ) {
    const { code, stdout } = await os.run(program, args, { timeoutMs, environment, cleanEnvironment: true })
    if (code !== 0) throw new Error(`${program} ended with the code ${code}`)
    return stdout
  }

  return async ({ goal, skills, workspaceContract }: BackgroundTask, root: string): Promise<string> => {
    const probe = await toolchain.probeToolchain({ diskPath: root })
    // The notes run at the same time but keep their order. One that rejects becomes an empty text
    // and does not cost the worker the others.
    const further = await Promise.all(notes.map((note) => note(goal, skills).catch(() => '')))
    if (!existsSync(join(root, 'package.json'))) return toolchainNote(probe) + further.join('')
    return (
      toolchainNote(probe, {
        packageManager: detectPackageManager(root, repositoryRoot(root)),
        dependenciesInstalled: existsSync(join(root, 'node_modules')),
        dependenciesLinked: workspaceContract?.dependencies === 'linked',
        expo: await expoPreflight(root, goal, probe, run, os.homeFolder).catch(() => []),
      }) + further.join('')
    )
  }
}
