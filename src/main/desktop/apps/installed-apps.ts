import type { Dirent } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { plistFlag, readInfoPlistXml } from '../../../platform/info-plist.ts'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { isCoherenceMacEntry, NOT_AN_APP_RE } from './windows-app-names.ts'

const INSTALLED_APPS_MAX = 500
/** macOS keeps its own components here, and a few user-facing applications. */
const SYSTEM_SERVICE_APP_ROOTS: readonly string[] = [
  '/System/Library/CoreServices',
  '/System/Library/CoreServices/Applications',
]
/** Most system property lists are binary, and converting each takes a process. */
const PLISTS_AT_ONCE = 8

const APP = '.app'
const SHORTCUT = /\.(?:lnk|url|appref-ms)$/i

/** Where the Start menu keeps its shortcuts within a folder of application data. */
export const startMenuIn = (path: OperatingSystem['path'], folder: string): string =>
  path.join(folder, 'Microsoft', 'Windows', 'Start Menu', 'Programs')

/** The Start menu's folders for all users and for this user. */
function startMenuFolders(
  { path, homeFolder }: Pick<OperatingSystem, 'path' | 'homeFolder'>,
  env: NodeJS.ProcessEnv = process.env,
): string[] {
  const shared = env.ProgramData || env.PROGRAMDATA || 'C:\\ProgramData'
  const own = env.APPDATA || path.join(env.USERPROFILE || homeFolder, 'AppData', 'Roaming')
  return [shared, own].map((folder) => startMenuIn(path, folder))
}

/** The folders in which applications are installed. */
export function installedAppRoots(
  os: Pick<OperatingSystem, 'name' | 'path' | 'homeFolder'>,
  env?: NodeJS.ProcessEnv,
): string[] {
  if (os.name === 'win32') return startMenuFolders(os, env)
  const own = os.path.join(os.homeFolder, 'Applications')
  return ['/Applications', own, '/System/Applications', ...SYSTEM_SERVICE_APP_ROOTS]
}

/** Background components are flagged in their property list, and a bundle without one can't run. */
const plistIsUserFacingApp = (xml: string) =>
  xml !== '' && !plistFlag(xml, 'LSUIElement') && !plistFlag(xml, 'LSBackgroundOnly')

interface InstalledAppsDeps {
  os: Pick<OperatingSystem, 'name' | 'run'>
  /** Folders whose applications count only when they are user-facing; on macOS. */
  serviceRoots?: readonly string[]
}

/** The names of the applications in the folders, sorted. */
export async function installedApps(
  roots: readonly string[],
  { os, serviceRoots = SYSTEM_SERVICE_APP_ROOTS }: InstalledAppsDeps,
): Promise<string[]> {
  const onWindows = os.name === 'win32'
  const names = new Set<string>()
  const entriesOf = (folder: string): Promise<Dirent[]> =>
    readdir(folder, { withFileTypes: true }).catch(() => [])
  const isApp = ({ name }: Dirent) => !onWindows && name.endsWith(APP)
  const add = ({ name }: Dirent) => names.add(name.slice(0, -APP.length))

  async function scanServices(folder: string) {
    const apps = (await entriesOf(folder)).filter(isApp)
    for (let at = 0; at < apps.length; at += PLISTS_AT_ONCE) {
      const looks = apps.slice(at, at + PLISTS_AT_ONCE).map(async (app) => {
        if (plistIsUserFacingApp((await readInfoPlistXml(join(folder, app.name), os)) ?? '')) add(app)
      })
      await Promise.all(looks)
    }
  }

  async function scan(folder: string, depth: number): Promise<void> {
    const looks = (await entriesOf(folder)).map(async (entry) => {
      if (isApp(entry)) add(entry)
      else if (entry.isDirectory()) {
        if (depth > 0 && !entry.name.startsWith('.')) await scan(join(folder, entry.name), depth - 1)
      } else if (onWindows && SHORTCUT.test(entry.name)) {
        const name = entry.name.replace(SHORTCUT, '').trim()
        if (name && !NOT_AN_APP_RE.test(name) && !isCoherenceMacEntry(name)) names.add(name)
      }
    })
    await Promise.all(looks)
  }

  const scans = roots.map((root) =>
    !onWindows && serviceRoots.includes(root) ? scanServices(root) : scan(root, onWindows ? 2 : 1),
  )
  await Promise.all(scans)
  return [...names].sort((one, other) => one.localeCompare(other)).slice(0, INSTALLED_APPS_MAX)
}
