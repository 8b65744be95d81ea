/*
 * Turns a command name into a file and arguments that can be started without a shell. Outside
 * Windows the command passes through untouched. On Windows, npm and npx have a search of their
 * own, while other commands are looked up on the PATH and launcher scripts are replaced by the
 * program behind them. Both routes return undefined when they find nothing to start, which becomes
 * an error with a reason.
 */
import { win32 } from 'node:path'
import type { SystemName } from '../../../../platform/operating-system.ts'
import type { Variables } from '../login-path.ts'
import {
  type LauncherDisk,
  launcherDisk,
  launcherSpawn,
  type SpawnTarget,
  WIN_LAUNCHER,
  windowsPathDirs,
} from './windows-launcher.ts'

/**
 * The order decides within one folder: a program goes before a launcher script.
 */
const EXTENSIONS = ['.exe', '.com', '.cmd', '.bat']
const isPath = (command: string) => /[\\/]/.test(command)

/** npm's launchers look for their script at run time, so it can't be read from them. */
function npmSpawn(
  name: string,
  args: readonly string[],
  env: Variables,
  { exists }: LauncherDisk,
): SpawnTarget | undefined {
  const folders = windowsPathDirs(env)
  const holding = (file: string) => folders.filter((folder) => exists(win32.join(folder, file)))
  const script = `node_modules\\npm\\bin\\${name}-cli.js`
  // An .exe in any folder goes before the launcher route, even if an earlier folder holds a .cmd.
  const [program] = holding(`${name}.exe`)
  if (program) return { file: win32.join(program, `${name}.exe`), args }

  const withScript = holding(script)
  const withNode = holding('node.exe')
  const withLauncher = holding(`${name}.cmd`)
  // A folder with launcher, node.exe and script is preferred, so that npm runs with the Node.js it
  // came with.
  const complete = withLauncher.find((folder) => withNode.includes(folder) && withScript.includes(folder))
  const node = complete ?? withNode[0]
  // Without a complete folder, the first node.exe is used with the script beside it, or else with
  // the first script found. Node.js in C:\a can thus run a script from C:\b.
  const home = node && withScript.includes(node) ? node : withScript[0]
  return node && home
    ? { file: win32.join(node, 'node.exe'), args: [win32.join(home, script), ...args] }
    : undefined
}

/**
 * Undefined means that a launcher was found or named but can't be replaced. A name that isn't
 * found comes back unchanged and is no error here.
 */
function resolveWindowsCommand(
  command: string,
  args: readonly string[],
  env: Variables,
  disk: LauncherDisk,
): SpawnTarget | undefined {
  const unchanged = { file: command, args }
  const launcher = WIN_LAUNCHER.exec(command)?.[0]
  if (isPath(command)) return launcher ? launcherSpawn(command, args, env, disk) : unchanged
  // A name that already ends in another extension, such as "tool.exe", is not searched for.
  if (!launcher && /\.[a-z\d]{1,4}$/i.test(command)) return unchanged
  const base = launcher ? command.slice(0, -launcher.length) : command
  // The candidates run folder by folder, so x.cmd in the first folder beats x.exe in the second.
  // For "vite.cmd" the base is "vite" and only ".cmd" is tried.
  const found = windowsPathDirs(env)
    .flatMap((folder) =>
      (launcher ? [launcher] : EXTENSIONS).map((extension) => win32.join(folder, base + extension)),
    )
    .find(disk.exists)
  if (!found) return unchanged
  return WIN_LAUNCHER.test(found) ? launcherSpawn(found, args, env, disk) : { file: found, args }
}

function commandUnresolvedMessage(command: string, env: Variables, { exists }: LauncherDisk): string {
  if (isPath(command) && WIN_LAUNCHER.test(command))
    return `${command} is a launcher script, and the program it starts (or a Node runtime for it) was not found. Jarn does not run launcher scripts through a command shell.`
  // Looks for a .cmd file once more to tell an installed but unusable command from a missing one.
  const launcher = windowsPathDirs(env)
    .map((folder) => win32.join(folder, `${command}.cmd`))
    .find(exists)
  return launcher
    ? `${command} is installed (${launcher}), but through a launcher script that cannot run without a command shell, and no Node runtime was found next to it.`
    : `${command} is not installed on this computer (it was not found on PATH).`
}

/** What to start for a command, without a shell. Throws the reason why it can't be started. */
export function resolveCommandSpawn(
  command: string,
  args: readonly string[],
  system: SystemName,
  env: Variables,
  disk = launcherDisk,
): SpawnTarget {
  if (system !== 'win32') return { file: command, args }
  // The match is exact: "npm.cmd" and "pnpm" take the general route. A missing npm throws, unlike
  // other missing names.
  const target = (/^np[mx]$/.test(command) ? npmSpawn : resolveWindowsCommand)(command, args, env, disk)
  if (!target) throw new Error(commandUnresolvedMessage(command, env, disk))
  return target
}
