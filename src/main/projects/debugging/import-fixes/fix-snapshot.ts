import { createHash } from 'node:crypto'
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmdirSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { attempt } from '../../../../shared/util/attempt.ts'
import { asObject, parseJson } from '../../../../shared/util/json.ts'
import { writeFileAtomicSync } from '../../../storage/atomic-files.ts'
import type { FixChange } from './plan-fix.ts'
import { safeInsidePath } from './safe-path.ts'

const MANIFEST = 'manifest.json'
const SNAPSHOTS_MAX = 20
const FIX_ID = /^\d{10,16}$/

interface Entry {
  file: string
  /** The copy's name; absent when the file did not exist. */
  copy?: string
}

/** What a fix has touched, and how to bring it back. */
interface FixManifest {
  id: string
  /** The project's real path. */
  folder: string
  entries: Entry[]
  /** The git ref of the whole working tree before the fix. */
  gitRef?: string
  changes?: FixChange[]
  /** The digest of each file as the fix left it. */
  written?: Record<string, string>
  /** The folders that the fix made. */
  madeFolders?: string[]
}

export interface Snapshot {
  /** Where it is kept. */
  folder: string
  manifest: FixManifest
}

const digestOf = (content: string | Buffer): string => createHash('sha256').update(content).digest('hex')

const saveManifest = ({ folder, manifest }: Snapshot): void =>
  writeFileAtomicSync(join(folder, MANIFEST), JSON.stringify(manifest, null, 2))

/** The folder of a project's snapshots. */
const baseOf = (store: string, root: string): string => join(store, digestOf(root).slice(0, 16))

/** Copies the files that a fix may touch. Throws when a copy fails. */
export function takeSnapshot(
  store: string,
  root: string,
  files: readonly string[],
  gitRef?: string,
  now = Date.now(),
): Snapshot {
  const base = baseOf(store, root)
  for (const old of idsIn(base).slice(0, 1 - SNAPSHOTS_MAX))
    rmSync(join(base, old), { recursive: true, force: true })
  let at = now
  while (existsSync(join(base, String(at)))) at++
  const id = String(at)
  const folder = join(base, id)
  mkdirSync(join(folder, 'files'), { recursive: true, mode: 0o700 })
  const entries = files.map((file, index): Entry => {
    const path = join(root, file)
    if (!existsSync(path)) return { file }
    const copy = String(index)
    copyFileSync(path, join(folder, 'files', copy))
    if (!readFileSync(path).equals(readFileSync(join(folder, 'files', copy))))
      throw new Error('backup copy does not match')
    return { file, copy }
  })
  const snapshot = { folder, manifest: { id, folder: root, entries, ...(gitRef && { gitRef }) } }
  saveManifest(snapshot)
  return snapshot
}

/** Records a fix that is kept, so that it can be undone while its files are as it left them. */
export function keepSnapshot(
  { folder, manifest }: Snapshot,
  writes: readonly { file: string; content: string; change: FixChange }[],
  madeFolders: string[],
): void {
  const entries = manifest.entries.filter(({ file }) => writes.some((write) => write.file === file))
  const written = Object.fromEntries(writes.map(({ file, content }) => [file, digestOf(content)]))
  const changes = writes.map(({ change }) => change)
  saveManifest({ folder, manifest: { ...manifest, entries, changes, written, madeFolders } })
}

/** The ids of a project's snapshots, the oldest first. */
const idsIn = (base: string): string[] =>
  (attempt(() => readdirSync(base)) ?? []).filter((name) => FIX_ID.test(name)).sort()

/** The latest fix of this project that was kept; empty without one. */
export const latestFix = (store: string, root: string): string =>
  idsIn(baseOf(store, root)).findLast((id) => loadSnapshot(store, root, id)?.manifest.written) ?? ''

/** A snapshot of this project. Null when there is none, or when it belongs to another folder. */
export function loadSnapshot(store: string, root: string, id: string): Snapshot | null {
  if (!FIX_ID.test(id)) return null
  const folder = join(baseOf(store, root), id)
  const text = attempt(() => readFileSync(join(folder, MANIFEST), 'utf8'))
  const manifest = asObject(parseJson(text ?? '')) as FixManifest | null
  return manifest && manifest.folder === root && Array.isArray(manifest.entries) ? { folder, manifest } : null
}

/** Whether every file is still as the fix left it. Without digests nobody can tell, so then it is not. */
export function isIntact({ manifest: { folder: root, written = {} } }: Snapshot): boolean {
  const files = Object.entries(written)
  return (
    files.length > 0 &&
    files.every(([file, digest]) => {
      const content =
        safeInsidePath(root, resolve(root, file)) && attempt(() => readFileSync(join(root, file)))
      return content && digestOf(content) === digest
    })
  )
}

/** Brings files back as they were, by default all, and removes the folders that the fix made. Returns the files. */
export function restoreSnapshot(
  { folder, manifest }: Snapshot,
  files = manifest.entries.map(({ file }) => file),
  madeFolders = manifest.madeFolders ?? [],
): string[] {
  const root = manifest.folder
  const restored = manifest.entries.filter(
    ({ file }) => files.includes(file) && safeInsidePath(root, resolve(root, file)),
  )
  for (const { file, copy } of restored) {
    const path = join(root, file)
    if (copy === undefined) rmSync(path, { force: true })
    else writeFileSync(path, readFileSync(join(folder, 'files', copy)))
  }
  for (const made of [...madeFolders].sort((a, b) => b.length - a.length))
    if (safeInsidePath(root, resolve(root, made))) attempt(() => rmdirSync(join(root, made)))
  return restored.map(({ file }) => file)
}

/** Makes the missing folders above a file. Returns those that it has made, relative to the project. */
export function makeFoldersFor(root: string, file: string): string[] {
  const missing: string[] = []
  for (
    let folder = dirname(file);
    folder !== '.' && !existsSync(join(root, folder));
    folder = dirname(folder)
  )
    missing.push(folder)
  mkdirSync(dirname(join(root, file)), { recursive: true })
  return missing
}
