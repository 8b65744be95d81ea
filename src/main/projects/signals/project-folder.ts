import { existsSync } from 'node:fs'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { trimEndChars } from '../../../shared/util/trim-chars.ts'
import { wordSet } from '../../../shared/util/words.ts'

const LEVELS_MAX = 12
const ROOT_MARKERS = [
  ...['.git', 'package.json', 'deno.json', 'pyproject.toml', 'requirements.txt', 'setup.py', 'Cargo.toml'],
  ...['go.mod', 'Gemfile', 'composer.json', 'pom.xml', 'build.gradle', 'build.gradle.kts', 'Package.swift'],
  ...['pubspec.yaml', 'mix.exs', 'CMakeLists.txt'],
]

/** Folders in a home folder that hold files of every kind, or many projects. */
const MIXED_FOLDERS = wordSet(`
  desktop documents downloads library movies music pictures public applications videos onedrive appdata
  developer projects code repos github
`)

export type PathRules = Pick<OperatingSystem, 'name' | 'path' | 'homeFolder'>

/** Whether a folder can't be a single project: the top of a disk, a home folder or a mixed folder in one. */
export function isNonProjectFolder({ name, homeFolder }: PathRules, folder: string): boolean {
  const plain = (path: string) => trimEndChars(path.replaceAll('\\', '/'), '/').toLowerCase()
  const [path, home] = [plain(folder), plain(homeFolder)]
  const users = name === 'win32' ? /^[a-z]:(?:\/users(?:\/[^/]+)?)?$/ : /^(?:\/(?:users|home)(?:\/[^/]+)?)?$/
  const isHome = (candidate: string) =>
    candidate === home || (users.test(candidate) && candidate.split('/').length === 3)
  const end = path.lastIndexOf('/')
  return (
    path === home ||
    users.test(path) ||
    (isHome(path.slice(0, end)) && MIXED_FOLDERS.has(path.slice(end + 1)))
  )
}

/** The project that a file or folder belongs to; empty when it belongs to none. */
export function projectRootOf(
  os: PathRules,
  path: string,
  exists: (path: string) => boolean = existsSync,
): string {
  const named = path.trim()
  if (!os.path.isAbsolute(named)) return ''
  const start = os.path.normalize(named)
  let folder = trimEndChars(os.path.extname(start) ? os.path.dirname(start) : start, os.path.sep)
  for (let level = 0; level < LEVELS_MAX && folder && !isNonProjectFolder(os, folder); level++) {
    if (ROOT_MARKERS.some((marker) => exists(os.path.join(folder, marker)))) return folder
    const parent = os.path.dirname(folder)
    if (parent === folder) break
    folder = parent
  }
  return ''
}
