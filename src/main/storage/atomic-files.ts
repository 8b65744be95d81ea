import { randomUUID } from 'node:crypto'
import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { rename as renameFile, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { SystemName } from '../../platform/operating-system.ts'
import { errorCode } from './disk-full.ts'

interface AtomicWriteOptions {
  /** False when the folder must be there already. */
  mkdir?: boolean
  /** Default 0600. */
  mode?: number
  /** False skips the fsync, for small files that may be lost in a power failure. */
  flush?: boolean
}

/** Scanners and indexers on Windows hold a new file for a moment. */
export const RENAME_RETRY_MS: readonly number[] = [10, 30, 100, 300, 600]
const HELD_FILE_CODES = new Set(['EPERM', 'EACCES', 'EBUSY'])

let system: SystemName = 'darwin'

/** Called once at start-up with the system that Jarn runs on. */
export function configureAtomicFiles(os: { name: SystemName }): void {
  system = os.name
}

/** A UUID ends in twelve random digits, and costs far less than `randomBytes`. */
const tempPathFor = (path: string): string => `${path}.tmp-${randomUUID().slice(-12)}`

function makeFolderOf(path: string): void {
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
}

/** Ignores errors, for clean-up after a failure that the caller reports itself. */
export function removeQuietly(path: string): void {
  try {
    rmSync(path, { force: true })
  } catch {}
}

/** Replaces the file in one step: whatever happens, it holds its old content or the new one. */
export function writeFileAtomicSync(
  path: string,
  data: string | Uint8Array,
  { mkdir = true, mode = 0o600, flush = true }: AtomicWriteOptions = {},
): void {
  if (mkdir) makeFolderOf(path)
  const temp = tempPathFor(path)
  try {
    writeFileSync(temp, data, { mode, flush })
    renameSync(temp, path)
  } catch (error) {
    removeQuietly(temp)
    throw error
  }
}

/** An abort of the signal before the replacement leaves the old content, and rejects. */
export async function writeFileAtomic(
  path: string,
  data: string | Uint8Array,
  { mkdir = true, mode = 0o600, flush = true, signal }: AtomicWriteOptions & { signal?: AbortSignal } = {},
): Promise<void> {
  if (mkdir) makeFolderOf(path)
  const temp = tempPathFor(path)
  try {
    await writeFile(temp, data, { mode, flush, signal })
    signal?.throwIfAborted()
    await renameOver(temp, path)
  } catch (error) {
    removeQuietly(temp)
    throw error
  }
}

interface RenameDeps {
  rename?: (from: string, to: string) => Promise<void>
  platform?: SystemName
  sleep?: (ms: number) => Promise<unknown>
}

export async function renameOver(
  from: string,
  to: string,
  { rename = renameFile, platform = system, sleep = wait }: RenameDeps = {},
): Promise<void> {
  for (let attempt = 0; ; attempt++) {
    try {
      return await rename(from, to)
    } catch (error) {
      const delay = RENAME_RETRY_MS[attempt]
      if (platform !== 'win32' || delay === undefined || !HELD_FILE_CODES.has(errorCode(error) ?? ''))
        throw error
      await sleep(delay)
    }
  }
}

/** Renames a damaged file to keep it. Returns the new name. */
export function moveAside(path: string, now = Date.now()): string {
  const kept = `${path}.invalid-${now}`
  renameSync(path, kept)
  return kept
}
