/*
 * Finds the history database for a browser's name. `browserHistoryRoot` derives a kind and a path
 * from the name and platform without reading the disk; `historyFile` then looks through the
 * profile folders there and takes the newest file. The kind stays with the path because the SQL
 * differs for each kind.
 */
import { CHROMIUM_DIRS } from '../../browsers/profiles/chromium.ts'
import { canonicalBrowserApp } from '../../desktop/focus/browsers.ts'
import { entriesOf, newestFirst } from '../../storage/read-files.ts'
import type { AppDirs, Host } from '../readers/app-folders.ts'

/** Within the local application data folder. */
const WINDOWS_CHROMIUM_DIRS: Record<string, string> = {
  'Google Chrome': 'Google/Chrome/User Data',
  'Microsoft Edge': 'Microsoft/Edge/User Data',
  'Brave Browser': 'BraveSoftware/Brave-Browser/User Data',
  Vivaldi: 'Vivaldi/User Data',
  Chromium: 'Chromium/User Data',
}
/**
 * Passes over other folders beside the profiles, such as "Guest Profile".
 */
const CHROMIUM_PROFILE = /^(?:Default|Profile \d+)$/

export type HistoryKind = 'firefox' | 'safari' | 'chromium'

export interface HistoryFile {
  kind: HistoryKind
  path: string
}

const chromiumDirs = (os: Host) => (os.name === 'win32' ? WINDOWS_CHROMIUM_DIRS : CHROMIUM_DIRS)

export const knownHistoryBrowsers = (os: Host): string[] => [
  ...Object.keys(chromiumDirs(os)),
  'Firefox',
  ...(os.name === 'darwin' ? ['Safari'] : []),
]

/** Safari's database, or the folder of another browser's profiles. */
export function browserHistoryRoot(os: Host, dirs: AppDirs, browser: string): HistoryFile | null {
  const { join } = os.path
  // Matches anywhere in the name, so "Firefox Developer Edition" shares the folder of "Firefox".
  if (/firefox/i.test(browser))
    return {
      kind: 'firefox',
      path: join(dirs.roaming, os.name === 'win32' ? 'Mozilla' : '', 'Firefox', 'Profiles'),
    }
  if (/^safari/i.test(browser))
    return os.name === 'darwin'
      ? { kind: 'safari', path: join(os.homeFolder, 'Library/Safari/History.db') }
      : null
  const folder = chromiumDirs(os)[canonicalBrowserApp(browser)]
  // A browser that is not in the platform's table has no known history, hence null.
  return folder ? { kind: 'chromium', path: join(dirs.local, folder) } : null
}

/** The history of the profile that was used last. */
export async function historyFile(os: Host, dirs: AppDirs, browser: string): Promise<HistoryFile | null> {
  const root = browserHistoryRoot(os, dirs, browser)
  if (!root) return null
  const { kind, path } = root
  // A function, so that Safari's path, which is already the database file, is never listed as a
  // folder.
  const inProfiles = async () =>
    (await entriesOf(path))
      .filter(({ name }) => kind === 'firefox' || CHROMIUM_PROFILE.test(name))
      .map(({ name }) => os.path.join(path, name, kind === 'firefox' ? 'places.sqlite' : 'History'))
  const [newest] = await newestFirst(kind === 'safari' ? [path] : await inProfiles())
  return newest ? { kind, path: newest.path } : null
}
