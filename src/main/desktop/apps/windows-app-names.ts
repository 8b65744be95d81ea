import { normText } from '../../../shared/util/norm-text.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { APP_NAME_MAX } from './app-identity.ts'

/** An untrusted name must not match a prototype's property. */
const tableOf = <Value>(entries: Record<string, Value>): ReadonlyMap<string, Value> =>
  new Map(Object.entries(entries))

/** Maps common names of applications to the keys of the tables below. */
export const WIN_APP_ALIASES = tableOf<string>({
  'alarms and clock': 'clock',
  brave: 'brave browser',
  calc: 'calculator',
  chrome: 'google chrome',
  cmd: 'command prompt',
  edge: 'microsoft edge',
  explorer: 'file explorer',
  files: 'file explorer',
  finder: 'file explorer',
  'microsoft excel': 'excel',
  'microsoft onenote': 'onenote',
  'microsoft outlook': 'outlook',
  'microsoft paint': 'paint',
  'microsoft photos': 'photos',
  'microsoft powerpoint': 'powerpoint',
  'microsoft word': 'word',
  'mozilla firefox': 'firefox',
  'ms paint': 'paint',
  msedge: 'microsoft edge',
  'power point': 'powerpoint',
  'snip and sketch': 'snipping tool',
  store: 'microsoft store',
  'system preferences': 'settings',
  'system settings': 'settings',
  terminal: 'windows terminal',
  'vs code': 'visual studio code',
  vscode: 'visual studio code',
  'windows explorer': 'file explorer',
  'windows powershell': 'powershell',
  'windows settings': 'settings',
})

/** Applications that open by an address of their own; all come with Windows. */
export const WIN_APP_URIS = tableOf<string>({
  calculator: 'calculator:',
  camera: 'microsoft.windows.camera:',
  clock: 'ms-clock:',
  'microsoft store': 'ms-windows-store:',
  photos: 'ms-photos:',
  settings: 'ms-settings:',
})

/** Programs whose file names differ from their application names. */
export const WIN_APP_EXES = tableOf<string[]>({
  'brave browser': ['brave.exe'],
  'command prompt': ['cmd.exe'],
  'control panel': ['control.exe'],
  excel: ['excel.exe'],
  'file explorer': ['explorer.exe'],
  firefox: ['firefox.exe'],
  'google chrome': ['chrome.exe'],
  'microsoft edge': ['msedge.exe'],
  notepad: ['notepad.exe'],
  onenote: ['onenote.exe'],
  outlook: ['outlook.exe', 'olk.exe'],
  paint: ['mspaint.exe'],
  powerpoint: ['powerpnt.exe'],
  powershell: ['powershell.exe'],
  'snipping tool': ['snippingtool.exe'],
  'task manager': ['taskmgr.exe'],
  'visual studio code': ['code.exe'],
  'windows terminal': ['wt.exe'],
  word: ['winword.exe'],
})

/** Normalises an application's name: lower case, without filler. */
export const winNormalizeAppName = (name: string): string =>
  oneLine(name.replace(/["“”]/g, ' '), APP_NAME_MAX)
    .toLowerCase()
    .replace(/^(?:the|my) (?=\S)/, '')
    .replace(/\.(?:exe|lnk)$/, '')
    .replace(/(?<=\S) (?:app|application)$/, '')

/** What installers put beside the application in the Start menu. */
export const NOT_AN_APP_RE =
  /^(?:about|deinstall|help|remove|repair|uninstall|visit)\b|\b(?:change ?log|documentation|faq|help|home ?page|licen[cs]e|manual|read ?me|release notes|support|uninstall(?:er)?|user guide|web ?site|what['’]s new)$/i

/** A macOS application shared into a Windows virtual machine. It would open on the host, out of sight. */
export const isCoherenceMacEntry = (name: string): boolean => /\(mac\)\s*$/i.test(name)

/** Returns the best entry: an exact name, else the shortest that contains the name's words in sequence. */
export function winBestNameMatch<Entry extends { name: string }>(
  name: string,
  entries: readonly Entry[],
): Entry | undefined {
  const wanted = normText(name)
  if (!wanted) return undefined
  const same = entries.find((entry) => normText(entry.name) === wanted)
  if (same) return same
  const words = ` ${wanted} `
  const placeIn = (entry: Entry) => ` ${normText(entry.name)} `.indexOf(words)
  // The only entry left of an uninstalled application may be its uninstaller.
  const [best] = entries
    .filter((entry) => placeIn(entry) >= 0 && !NOT_AN_APP_RE.test(entry.name))
    .toSorted(
      (one, other) =>
        Number(placeIn(one) > 0) - Number(placeIn(other) > 0) || one.name.length - other.name.length,
    )
  return best
}
