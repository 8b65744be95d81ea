/*
 * Builds the set of tools that one worker gets, in two stages. The outer call takes what the
 * application shares and prepares the install guard and the check for installed programs once. The
 * returned function runs for a worker's setting and creates path handling, search and failure
 * notes, which that worker's tools then share. Reading, searching and listing sessions are also
 * wrapped together with a remote counterpart from the setting, if it has machines.
 */
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { findTool } from '../../../desktop/toolchain/find-tool.ts'
import type { Variables } from '../../../desktop/toolchain/login-path.ts'
import type { Toolchain } from '../../../desktop/toolchain/toolchain.ts'
import { findRipgrep } from '../../../projects/files/search/ripgrep.ts'
import type { BlockedFolders } from '../../../safety/blocked-folders/blocked-folders.ts'
import type { CommandPolicy } from '../../../safety/commands/policy.ts'
import type { CreateWorkerTools } from '../../contract/worker-setting.ts'
import { createFailureNotes } from './failure-notes.ts'
import { createInstallGuard } from './install-guard.ts'
import { createRemoteCalls } from './on-other-machine.ts'
import { createProjectPaths } from './project-paths.ts'
import { createListFiles, createReadFile } from './read-tools.ts'
import { createRunCommand } from './run-command.ts'
import { createSearchProject, createSearchTool } from './search-project.ts'
import { createWriteFile } from './write-file.ts'

interface WorkerToolsDeps {
  os: Pick<OperatingSystem, 'name' | 'homeFolder'>
  env: Variables
  toolchain: Pick<Toolchain, 'probeToolchain' | 'childPath'>
  policy: Pick<CommandPolicy, 'classifyCommand'>
  blockedFolders: Pick<BlockedFolders, 'assertNotBlocked' | 'within'>
  /** Lists the coding agents' sessions on this computer; `about` may be empty. */
  listAgentSessions(about: string): Promise<string>
  /** The folders of the programs that are shipped with the application. */
  bundledTools?: readonly string[]
}

/** Returns the function that makes the tools with which one worker uses files, searches and runs commands. */
export function createWorkerTools(deps: WorkerToolsDeps): CreateWorkerTools {
  const { os, env, toolchain, policy, blockedFolders, bundledTools } = deps
  const guardInstall = createInstallGuard({ env, home: os.homeFolder })
  // The child path is asked for at each check and not kept, so a path that changes while a worker
  // runs is taken into account.
  const isInstalled = (program: string) => Boolean(findTool(program, toolchain.childPath(), os.name))

  return (setting) => {
    const { root, sourcePath, crew, run, machines } = setting
    // Taken off its object, so it is later called without blockedFolders as `this` and must not
    // depend on it.
    const { assertNotBlocked } = blockedFolders
    const paths = createProjectPaths({ root, sourcePath, assertNotBlocked, crew })
    // A function, so ripgrep is looked up when a search asks for it and not when the tools are
    // made.
    const ripgrep = () => findRipgrep(os.name, toolchain.childPath(), bundledTools)
    const search = createSearchProject({
      setting,
      paths,
      searchBinary: ripgrep,
      // Without a sourcePath there is no folder to look in, so the list is empty.
      blockedFolders: () => (sourcePath ? blockedFolders.within(sourcePath) : []),
    })
    // The remote calls and run_command get the same instance, one for each worker.
    const failureNotes = createFailureNotes({ root, system: os.name, toolchain })
    const alsoRemote = createRemoteCalls({ run, failureNotes })
    return {
      read_file: alsoRemote(createReadFile(paths), machines?.remoteRead),
      list_files: createListFiles(paths),
      search: alsoRemote(createSearchTool(search), machines?.remoteSearch),
      write_file: createWriteFile(paths),
      agent_sessions: alsoRemote(
        { isReadOnly: () => true, run: ({ about }) => deps.listAgentSessions(textOr(about, '').trim()) },
        machines?.codexSessions,
      ),
      run_command: createRunCommand({ setting, search, failureNotes, policy, guardInstall, isInstalled }),
    }
  }
}
