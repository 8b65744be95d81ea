import { rename as renameEntry } from 'node:fs/promises'
import { messageOf } from '../../../../../shared/util/message-of.ts'
import { USUAL_FOLDERS } from '../../../../safety/orders/usual-folders.ts'
import type { ToolReceipt, ToolRunContext } from '../../../loop/tool-contract.ts'
import { linkStatOf, realPathOf, statOf } from '../disk.ts'
import type { Place } from '../paths/access.ts'
import { isInCloud } from '../paths/cloud-folders.ts'
import type { Home } from '../paths/home.ts'
import { rootFolderOf } from '../paths/root-folders.ts'
import { Refusal, throwIfCancelled, throwIfUnordered } from '../refusal.ts'
import type { Workspace } from '../workspace.ts'
import { shownNames } from './read.ts'
import { makeFolders } from './write.ts'

/** Digits alone are part of a name, as in "Invoices 12.2026". */
const FILE_TYPE = /(?:\.tar)?\.(?!\d+$)[a-z\d]{1,9}$/i

/** Home and what is directly in it must stay. In the folder of a cloud, people keep files, so only the usual folders must. */
function mustStay(home: Home, path: string): boolean {
  const below = home.partsBelowRoot(path).length
  if (below !== 1) return below === 0
  return home.isWindows || !isInCloud(home.partsOf(path) ?? []) || rootFolderOf(path, home) !== undefined
}

/** Photos, Music and TV keep a list of what their library holds, and have gaps when a file leaves it unseen. */
const isInMediaLibrary = ({ rules }: Home, path: string): boolean =>
  rules
    .dirname(path)
    .split(rules.sep)
    .some((folder) => /\.(?:photos|music|tv)library$/i.test(folder))

/** A file or folder that may leave its place. */
export async function removablePlace({ access, home }: Workspace, target = ''): Promise<Place> {
  const place = await access.existing(target, 'change')
  // OneDrive gives the folder that stands for Documents a name in the user's language.
  const linked = await Promise.all(
    Object.keys(USUAL_FOLDERS).map((name) => realPathOf(home.rules.join(home.folder, name))),
  )
  if (linked.includes(place.real) || [place.path, place.real].some((path) => mustStay(home, path)))
    throw new Refusal(
      'not_allowed',
      `${home.tilde(place.path)} is too high in the home folder to move or trash`,
    )
  if ([place.path, place.real].some((path) => isInMediaLibrary(home, path)))
    throw new Refusal(
      'not_allowed',
      `${home.tilde(place.path)} is part of a media library, which only the library's own app may change`,
    )
  return place
}

export async function mkdir(files: Workspace, context: ToolRunContext): Promise<ToolReceipt> {
  const { ask_id, step, signal } = context
  const { path, real, make } = await files.access.destination(step.target ?? '', 'change', 'make-parents')
  const shown = files.home.tilde(path)
  if (files.home.rules.basename(path).startsWith('.'))
    throw new Refusal('not_allowed', 'files never touches ~/Library or hidden folders')
  const stats = await statOf(real)
  if (stats && !stats.isDirectory()) throw new Refusal('exists', `${shown} already exists as a file`)
  if (!stats) await throwIfUnordered(context, { does: 'mkdir', at: files.home.placeOf(path) })
  throwIfCancelled(signal)
  await makeFolders(files, [...make, path])
  files.noteWorked(ask_id, path)
  return { ok: true, out: stats ? `${shown} already exists` : `made the folder ${shown}`, data: { path } }
}

async function moveTo(files: Workspace, context: ToolRunContext, from: Place, to: Place) {
  const { ask_id, signal } = context
  const { placeOf, tilde } = files.home
  // The list holds paths, so a blocked folder that moved along would no longer be blocked.
  if ([from.path, from.real].some((path) => files.blockedFolders.within(path).length > 0))
    throw new Refusal('not_allowed', `${tilde(from.path)} holds a folder that is blocked for Jarn`)

  await files.withLock(to.real, async () => {
    const [source, taken] = await Promise.all([linkStatOf(from.path), linkStatOf(to.path)])
    const changesCaseOnly = taken?.ino === source?.ino && from.path.toLowerCase() === to.path.toLowerCase()
    if (taken && !changesCaseOnly)
      throw new Refusal('exists', `${tilde(to.path)} already exists, so nothing was moved`)
    for (const folder of to.make) await throwIfUnordered(context, { does: 'mkdir', at: placeOf(folder) })
    const beside = (await shownNames(files, files.home.rules.dirname(from.real))) ?? []
    await throwIfUnordered(context, { does: 'move', at: placeOf(from.path), to: placeOf(to.path), beside })
    throwIfCancelled(signal)
    await makeFolders(files, to.make)
    await renameEntry(from.path, to.path).catch((error) => {
      throw new Refusal('move_failed', messageOf(error))
    })
  })
  for (const { path } of [from, to]) files.noteWorked(ask_id, path)
  const moved = { from: tilde(from.path), to: tilde(to.path) }
  return { ok: true, out: `moved ${moved.from} to ${moved.to}`, data: { path: to.path, moved } }
}

/** The extension of a file; empty for a folder. */
const fileTypeOf = async ({ path, real }: Place): Promise<string> =>
  ((await statOf(real))?.isFile() && FILE_TYPE.exec(path)?.[0]) || ''

/** Whether a new name has an extension of its own. A capitalised word is part of the name, as in "Dr.Smith". */
function namesFileType(name: string, oldType: string): boolean {
  const [type = ''] = FILE_TYPE.exec(name) ?? []
  return type !== '' && (!/^\.[A-Z][a-z]+$/.test(type) || type.toLowerCase() === oldType.toLowerCase())
}

function destinationText({ step }: ToolRunContext): string {
  const to = typeof step.input.to === 'string' ? step.input.to.trim() : ''
  if (!to) throw new Refusal('no_path', `files ${step.action} needs input {"to":"..."}`)
  return to
}

export async function move(files: Workspace, context: ToolRunContext): Promise<ToolReceipt> {
  const { access, home } = files
  const from = await removablePlace(files, context.step.target)
  const text = destinationText(context)
  const named = await access.destination(text, 'change', 'make-parents')
  const taken = await statOf(named.real)
  // Without this, a file that is moved to a new folder would become a file with the folder's name.
  const type = await fileTypeOf(from)
  const isNewFolder = !taken && type !== '' && !namesFileType(named.path, type)
  const isFolder = /[\\/]$/.test(text) || taken?.isDirectory() || isNewFolder
  const inside = home.rules.join(named.path, home.rules.basename(from.path))
  return moveTo(
    files,
    context,
    from,
    isFolder ? await access.destination(inside, 'change', 'make-parents') : named,
  )
}

export async function rename(files: Workspace, context: ToolRunContext): Promise<ToolReceipt> {
  const { rules } = files.home
  const from = await removablePlace(files, context.step.target)
  const text = destinationText(context)
  if (rules.basename(text) !== text)
    throw new Refusal('bad_name', 'a rename takes a name, not a path: use files move')
  // As in Finder, a new name without an extension keeps the old one.
  const type = await fileTypeOf(from)
  const name = namesFileType(text, type) ? text : text + type
  const to = await files.access.destination(rules.join(rules.dirname(from.path), name), 'change', 'allow')
  return moveTo(files, context, from, to)
}
