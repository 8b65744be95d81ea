import { existsSync } from 'node:fs'
import { win32 } from 'node:path'
import type { Variables } from '../login-path.ts'
import { readRegularFileSync } from '../read-regular-file.ts'

export interface SpawnTarget {
  file: string
  args: readonly string[]
}

/** Replaced in tests, which run on other systems. */
export interface LauncherDisk {
  exists(path: string): boolean
  /** Returns undefined for a file that can't be read. */
  readText(path: string): string | undefined
}

const TEXT_MAX = 64_000
/** The quoted path of the program, which the launcher names relative to its own folder and gives all arguments. */
const TARGET = /"%~?dp0%?[\\/]?([^"%*]+)"\s+%\*/gi
const IS_PROGRAM = /\.(?:exe|com)$/i
const IS_SCRIPT = /\.[cm]?js$/i

export const WIN_LAUNCHER = /\.(?:cmd|bat)$/i

export const launcherDisk: LauncherDisk = {
  exists: existsSync,
  readText: (path) => readRegularFileSync(path, TEXT_MAX + 1),
}

/** The absolute folders of the PATH. A relative one would run programs of the project. */
export function windowsPathDirs(env: Variables): string[] {
  const name = Object.keys(env).find((each) => each.toLowerCase() === 'path')
  return ((name && env[name]) || '')
    .split(';')
    .map((folder) => folder.trim().replace(/^"(.*)"$/, '$1'))
    .filter((folder) => /^(?:[a-z]:[\\/]|[\\/]{2}[^\\/])/i.test(folder))
}

function windowsLauncherTarget(launcher: string, text: string): string | undefined {
  const path = [...text.matchAll(TARGET)].at(-1)?.[1]
  return path && (IS_PROGRAM.test(path) || IS_SCRIPT.test(path))
    ? win32.join(win32.dirname(launcher), path)
    : undefined
}

/** What a ".cmd" or ".bat" file of a package manager starts, so that no command shell reads the arguments. */
export function launcherSpawn(
  launcher: string,
  args: readonly string[],
  env: Variables,
  { exists, readText }: LauncherDisk,
): SpawnTarget | undefined {
  const text = readText(launcher) ?? ''
  const target = text.length <= TEXT_MAX && windowsLauncherTarget(launcher, text)
  if (!target || !exists(target)) return undefined
  if (IS_PROGRAM.test(target)) return { file: target, args }
  const node = [win32.dirname(launcher), ...windowsPathDirs(env)]
    .map((folder) => win32.join(folder, 'node.exe'))
    .find(exists)
  return node ? { file: node, args: [target, ...args] } : undefined
}
