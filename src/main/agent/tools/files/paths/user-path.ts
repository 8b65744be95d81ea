import {
  EXTENSION,
  isWorkbook,
  isWritableText,
  officeToolGuidance,
  TEXT_FILES_ONLY,
} from '../../../../documents/file-types.ts'
import { remoteSecret } from '../../../../safety/commands/secret-paths.ts'
import { entriesOf, statOf } from '../disk.ts'
import { Refusal } from '../refusal.ts'
import { isInCloud, listsClouds } from './cloud-folders.ts'
import { type Home, isOneDriveName } from './home.ts'

const KNOWN_FOLDER = /^(?:desktop|documents|pictures|music|videos|downloads)$/i
const BAD_WINDOWS_NAME = /^(?:con|prn|aux|nul|com\d|lpt\d)(?:\.|$)|[. ]$|[<>:"|?*\p{Cc}]/iu

export const OUTSIDE_HOME = 'files works only under the home folder'
export const LIBRARY_OR_HIDDEN = 'files never touches ~/Library or hidden files'

/** "change" is a move, a rename, a new folder or a trashing. */
export type PathUse = 'read' | 'write' | 'edit' | 'change'

/** Takes the components below home. A read may reach the user's own programs in ~/.local/bin. */
export function libraryOrHidden(parts: readonly string[], home: Home, use: PathUse): boolean {
  const isLocalBin = parts[0] === '.local' && parts[1] === 'bin'
  const isCloud = !home.isWindows && (isInCloud(parts) || (use === 'read' && listsClouds(parts)))
  if (/^library$/i.test(parts[0] ?? '') && !isCloud) return true
  if (home.isWindows && /^appdata$/i.test(parts[0] ?? '')) return true
  return parts.some((part, index) => {
    if (!part.startsWith('.') || (index === 0 && isLocalBin && use === 'read')) return false
    return index === 0 || index < parts.length - 1 || remoteSecret(parts.join('/'))
  })
}

/** The path of a new text. */
export function writablePath(path: string, home: Home): string {
  const name = home.rules.basename(path)
  if (!EXTENSION.test(name)) return `${path}.txt`
  if (isWorkbook(name) || isWritableText(name)) return path
  throw new Refusal('not_text', officeToolGuidance(name, 'write', home.isWindows) ?? TEXT_FILES_ONLY)
}

/** Drops a quote character at each end, but not one that closes a pair inside the name. */
function withoutQuotes(text: string): string {
  const last = /["'`]$/.exec(text)?.[0]
  const isPaired = last && !text.startsWith(last) && text.split(last).length % 2 === 1
  return text
    .slice(0, last && !isPaired ? -1 : undefined)
    .replace(/^["'`]/, '')
    .trim()
}

/** The absolute path for what the planner wrote, judged by its text alone. Throws a Refusal. */
export function resolveUserPath(raw: string, home: Home, use: PathUse): string {
  const text = withoutQuotes(raw.trim())
  if (!text) throw new Refusal('no_path', 'files needs a path in target')
  const path = home.rules.resolve(
    home.folder,
    text.replace(home.isWindows ? /^~(?=[\\/]|$)/ : /^~(?=\/|$)/, '.'),
  )
  const parts = home.partsOf(path)
  if (!parts) throw new Refusal('not_allowed', OUTSIDE_HOME)
  if (libraryOrHidden(parts, home, use))
    throw new Refusal(
      'not_allowed',
      home.isWindows ? 'files never touches AppData, ~/Library or hidden files' : LIBRARY_OR_HIDDEN,
    )
  if (home.isWindows && parts.some((part) => BAD_WINDOWS_NAME.test(part)))
    throw new Refusal(
      'bad_name',
      'that is not a name Windows allows for a file (a device name like CON or NUL, a trailing dot or space, or one of < > : " | ? *)',
    )
  if (parts.length === 0 && (use === 'write' || use === 'edit'))
    throw new Refusal('not_allowed', `${use === 'edit' ? 'an edit' : 'a write'} needs a file name`)
  return path
}

/**
 * On Windows, OneDrive may have moved Documents and the other known folders into its own folder, and the old one may be
 * there too. A path leads to where most of it exists, and a new one to the folder that the user sees.
 */
export async function followKnownFolderMove(
  path: string,
  home: Home,
  existing: boolean,
  disk = { entriesOf, statOf },
): Promise<string> {
  const parts = home.partsOf(path) ?? []
  if (!home.isWindows || !KNOWN_FOLDER.test(parts[0] ?? '')) return path
  const known = home.knownFolders[parts[0]!.toLowerCase()]
  if (known) {
    const inKnown = home.rules.join(known, ...parts.slice(1))
    for (let length = parts.length; length > 1; length--) {
      const written = await disk.statOf(home.rules.join(home.folder, ...parts.slice(0, length)))
      if (written && length === parts.length && !written.isDirectory()) return path
      if (await disk.statOf(home.rules.join(known, ...parts.slice(1, length)))) return inKnown
      if (written) return path
    }
    return inKnown
  }
  const oneDrives = (await disk.entriesOf(home.folder))?.map(({ name }) => name).filter(isOneDriveName)
  for (const root of ['', ...(oneDrives?.length ? oneDrives : ['OneDrive'])]) {
    const found = await disk.statOf(
      home.rules.join(home.folder, root, ...(existing ? parts : parts.slice(0, 1))),
    )
    if (existing ? found : found?.isDirectory()) return home.rules.join(home.folder, root, ...parts)
  }
  return path
}
