import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { isWithin } from '../../../shared/util/is-within.ts'
import { listWords } from '../../../shared/util/words.ts'

/** The folders that macOS guards with a privacy prompt. Reading one before the user's answer would block. */
export interface GuardedFolders {
  /** The guarded folder that is the path or holds it; empty when there is none. */
  folderOf(path: string): string
  isGranted(folder: string): Promise<boolean>
  /** All of them, for a project that was not found elsewhere. */
  list(): readonly string[]
  /** Asks the user for access to the folders. */
  requestLine(folders: readonly string[]): string
}

/** The folders of the home folder that macOS lets an application read only after the user has agreed. */
export const PROTECTED_CHILDREN = ['Desktop', 'Documents', 'Downloads']
const ICLOUD_FOLDER = 'Mobile Documents'
/** These folders in Library hold one for each cloud, and macOS asks about each. */
const CLOUD_FOLDERS = ['CloudStorage', ICLOUD_FOLDER]

type PathRules = Pick<OperatingSystem, 'path' | 'homeFolder'>

/** Both systems' disks ignore letter case by default. */
const holds = (folder: string, path: string) => isWithin(path.toLowerCase(), folder.toLowerCase())

function cloudFolderOf({ path: rules, homeFolder }: PathRules, path: string): string {
  const clouds = CLOUD_FOLDERS.map((name) => rules.join(homeFolder, 'Library', name))
  const parent = clouds.find((folder) => holds(folder, path))
  const [cloud] = path.slice(parent?.length).split(rules.sep).filter(Boolean)
  return parent && cloud ? rules.join(parent, cloud) : ''
}

/** Returns the guarded folder that holds the path, or an empty string. */
export function protectedFolderOf(os: PathRules, path: string, extra: readonly string[] = []): string {
  const guarded = PROTECTED_CHILDREN.map((name) => os.path.join(os.homeFolder, name))
  return [...extra, ...guarded].find((folder) => folder && holds(folder, path)) ?? cloudFolderOf(os, path)
}

/** The system's folder for the data of applications, which nobody keeps projects in. */
export function isLibraryPath(os: Pick<OperatingSystem, 'name'> & PathRules, path: string): boolean {
  const library = os.name === 'win32' ? 'AppData' : 'Library'
  return holds(os.path.join(os.homeFolder, library), path)
}

/** The name by which the user knows a guarded folder. */
export const guardedFolderName = ({ path }: Pick<OperatingSystem, 'path'>, folder: string): string =>
  path.basename(path.dirname(folder)) === ICLOUD_FOLDER ? 'iCloud Drive' : path.basename(folder)

/** Asks the user for access to the folders. */
export function folderAccessLine(os: Pick<OperatingSystem, 'path'>, folders: readonly string[]): string {
  const names = [...new Set(folders.map((folder) => guardedFolderName(os, folder)).filter(Boolean))]
  const asked =
    names.length > 0 ? `your ${listWords(names)} folder${names.length > 1 ? 's' : ''}` : 'that folder'
  return `I need access to ${asked}. Please allow it in the macOS prompt or in Privacy and Security, then ask me again.`
}
