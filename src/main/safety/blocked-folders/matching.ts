import type { SystemName } from '../../../platform/operating-system.ts'
import { type Environment, expandWindowsEnv, winParts, winUnder } from './windows-paths.ts'

/** The usual file systems ignore case and Unicode composition. */
const folded = (text: string) => text.normalize('NFC').toLowerCase()
const asPrefix = (path: string) => `${folded(path).replace(/(?<!\/)\/+$/, '')}/`
const loose = (text: string) => folded(text).replace(/[\\/]+/g, '/')

const DRIVELESS_MAY_FOLLOW = /(?:^|[\s"'=(;,|&<>`:])$/
const ENDS_IN_DRIVE = /(?:^|[^a-z\d])[a-z]:$/
const NAME_ENDS = /\.*(?:[/"'\s:;,=)`|&<>]|$)/y

export const sameBlockedFolder = (a: string, b: string) => asPrefix(a) === asPrefix(b)

/** Completes a sentence that begins with "it". */
export const blockedFolderReason = (folder: string) => `touches ${folder}, a folder you blocked`

/** The blocked folder that is the path or holds it; empty when there is none. Links are not followed. */
export function blockedFolderOf(path: string, list: readonly string[], platform: SystemName): string {
  if (!path || list.length === 0) return ''
  if (platform === 'win32') return list.find((folder) => winUnder(path, folder)) ?? ''
  const prefix = asPrefix(path)
  return list.find((folder) => prefix.startsWith(asPrefix(folder))) ?? ''
}

/** The blocked folders strictly inside a root, relative to it and with "/" as separator. */
export function blockedFoldersWithin(root: string, list: readonly string[], platform: SystemName): string[] {
  const partsOf = (path: string) =>
    platform === 'win32' ? (winParts(path, false)?.parts ?? []) : path.split('/').filter(Boolean)
  return list
    .filter((folder) => blockedFolderOf(folder, [root], platform))
    .map((folder) => partsOf(folder).slice(partsOf(root).length).join('/'))
    .filter(Boolean)
}

function namesForm(text: string, form: string, isDriveless: boolean): boolean {
  if (form.length < 2) return false
  const nameEnds = new RegExp(NAME_ENDS)
  for (let at = text.indexOf(form); at >= 0; at = text.indexOf(form, at + 1)) {
    const before = text.slice(Math.max(0, at - 3), at)
    if (isDriveless && (!DRIVELESS_MAY_FOLLOW.test(before) || ENDS_IN_DRIVE.test(before))) continue
    nameEnds.lastIndex = at + form.length
    if (nameEnds.test(text)) return true
  }
  return false
}

/** The first blocked folder that a command or script names in any written form; empty when there is none. */
export function blockedFolderInText(
  text: string,
  list: readonly string[],
  env: Environment,
  home: string,
): string {
  if (!text || list.length === 0) return ''
  const expanded = expandWindowsEnv(text, env, home)
  const looseText = loose(expanded)
  const named = list.find((folder) => {
    const form = loose(folder)
    return (
      namesForm(looseText, form, false) || (/^[a-z]:/.test(form) && namesForm(looseText, form.slice(2), true))
    )
  })
  if (named) return named
  for (const piece of new Set(expanded.split(/[\s"'`;|&<>(),=]+/))) {
    if (!/[\\/]/.test(piece)) continue
    const path = piece.replace(/^file:(?:\/*(?=[a-z]:)|(?=\/\/))/i, '')
    const folder = blockedFolderOf(path, list, 'win32')
    if (folder) return folder
  }
  return ''
}
