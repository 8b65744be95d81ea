/*
 * Names the folders where projects are likely to lie, and tells whether a Windows path is inside
 * one of them. `commonProjectRoots` gives candidates in order of preference and checks on the disk
 * only those outside the home list, while `isUnderWindowsDevRoot` judges the text of a path alone.
 * Both share the drive helpers and the pattern for system folders.
 */
import { existsSync } from 'node:fs'
import type { OperatingSystem } from '../../../platform/operating-system.ts'

const HOME_FOLDERS = [
  ...['Developer', 'Projects', 'projects', 'code', 'Code', 'src'],
  ...['dev', 'repos', 'GitHub', 'git', 'work', 'Desktop'],
]

const WINDOWS_DRIVE_DEV_ROOTS = [
  'dev',
  'src',
  'code',
  'projects',
  'repos',
  'git',
  'work',
  'source',
  'workspace',
]
const WIN_SYSTEM_ROOT_RE =
  /^[a-z]:\\(?:windows|program files(?: \(x86\))?|programdata|\$recycle\.bin|recovery|system volume information)(?:\\|$)/i

const driveOf = (path: string): string => /^[a-z]:\\/i.exec(path)?.[0] ?? ''
/**
 * The backslash right after a drive letter stays, because `C:` alone means the current folder of
 * that drive: `C:\dev\` becomes `C:\dev`, but `C:\` is kept.
 */
const withoutEnd = (path: string): string => path.replace(/(?<!^[a-z]:)\\+$/i, '')

/** Whether a folder lies in one of those at the top of a drive in which developers keep their projects. */
export function isUnderWindowsDevRoot(
  { path, homeFolder }: Pick<OperatingSystem, 'path' | 'homeFolder'>,
  candidate: unknown,
): boolean {
  if (typeof candidate !== 'string' || !driveOf(candidate)) return false
  const folder = withoutEnd(path.normalize(candidate))
  if (WIN_SYSTEM_ROOT_RE.test(folder)) return false
  return [driveOf(folder), driveOf(homeFolder)].some((drive) =>
    WINDOWS_DRIVE_DEV_ROOTS.some((name) => {
      const root = `${drive}${name}\\`.toLowerCase()
      return drive !== '' && folder.toLowerCase().startsWith(root) && folder.length > root.length
    }),
  )
}

interface CommonRootsOptions {
  exists?: (path: string) => boolean
  /** The folder that this process runs in. */
  cwd?: string
}

/** The folders in which developers usually keep their projects, the likeliest first. */
export function commonProjectRoots(
  { name, path, homeFolder }: Pick<OperatingSystem, 'name' | 'path' | 'homeFolder'>,
  { exists = existsSync, cwd = process.cwd() }: CommonRootsOptions = {},
): string[] {
  const inHome = [...HOME_FOLDERS.map((folder) => path.join(homeFolder, folder)), homeFolder]
  if (name !== 'win32') return inHome
  const current = driveOf(cwd) ? withoutEnd(path.normalize(cwd)) : ''
  // The top of a drive or a system folder says nothing about projects, so a process started in
  // `C:\Windows\System32` adds no root of its own.
  const usable =
    current !== '' && current !== driveOf(current) && !WIN_SYSTEM_ROOT_RE.test(current) && exists(current)
  const onDrive = WINDOWS_DRIVE_DEV_ROOTS.map((folder) => driveOf(homeFolder) + folder).filter(exists)
  const seen = new Set<string>()
  // Case is ignored, so `Projects` and `projects` give one entry and the first spelling wins.
  // `Set.add` returns the set, which is truthy and keeps the folder.
  return [...(usable ? [current] : []), ...onDrive, ...inHome].filter((folder) => {
    const key = folder.toLowerCase()
    return !seen.has(key) && seen.add(key)
  })
}
