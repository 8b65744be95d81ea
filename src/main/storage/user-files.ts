import { randomUUID } from 'node:crypto'
import { constants } from 'node:fs'
import {
  copyFile,
  type FileHandle,
  mkdir,
  open,
  readdir,
  readFile,
  rm,
  truncate,
  writeFile,
} from 'node:fs/promises'
import { join } from 'node:path'
import { errorCode } from './disk-full.ts'

const FLAGS = { create: 'wx', replace: 'r+', append: 'a' }
export type WriteMode = keyof typeof FLAGS

/** An unfinished replacement is a folder with these files. The path is written last. */
const [BEFORE, AFTER, PATH] = ['before', 'after', 'path']

export type UserFiles = ReturnType<typeof createUserFiles>
export type WriteUserFile = UserFiles['write']

async function writeAt(file: FileHandle, bytes: Uint8Array, position: number): Promise<void> {
  for (let done = 0; done < bytes.length; )
    done += (await file.write(bytes, done, bytes.length - done, position + done)).bytesWritten
}

async function overwrite(file: FileHandle, bytes: Uint8Array): Promise<void> {
  const { size } = await file.stat()
  try {
    // The part that needs new space comes first, so that running out of it overwrites nothing.
    await writeAt(file, bytes.subarray(size), size)
  } catch (error) {
    await file.truncate(size).catch(() => {})
    throw error
  }
  await writeAt(file, bytes.subarray(0, size), 0)
  await file.truncate(bytes.length)
  await file.sync()
}

/** Whether only a write that was cut off explains the content. A power failure can leave zeros. */
function isMixOf(content: Buffer, before: Buffer, after: Buffer): boolean {
  return content.every((byte, at) => byte === before[at] || byte === after[at] || byte === 0)
}

/**
 * Writes the user's own files. The write is in place, because renaming a new file over the old one would drop its tags,
 * permissions and hard links. `folder` keeps the old content until the write has ended.
 */
export function createUserFiles(folder: string) {
  const forget = (kept: string) => rm(kept, { recursive: true, force: true }).catch(() => {})

  async function keep(path: string, bytes: Uint8Array): Promise<string> {
    const kept = join(folder, randomUUID())
    try {
      await mkdir(kept, { recursive: true, mode: 0o700 })
      await copyFile(path, join(kept, BEFORE), constants.COPYFILE_FICLONE)
      const copy = await open(join(kept, BEFORE), 'r+')
      await copy.sync().finally(() => copy.close())
      await writeFile(join(kept, AFTER), bytes, { flush: true })
      await writeFile(join(kept, PATH), path, { flush: true })
      return kept
    } catch (error) {
      await forget(kept)
      throw error
    }
  }

  async function replace(path: string, bytes: Uint8Array): Promise<void> {
    const file = await open(path, FLAGS.replace)
    try {
      const kept = await keep(path, bytes)
      try {
        await overwrite(file, bytes)
      } catch (error) {
        // When this fails too, the next start finds what was kept.
        await overwrite(file, await readFile(join(kept, BEFORE)))
        await forget(kept)
        throw error
      }
      await forget(kept)
    } finally {
      await file.close()
    }
  }

  /** Resolves to the path of a file that got its old content back. */
  async function restore(kept: string): Promise<string | undefined> {
    const path = await readFile(join(kept, PATH), 'utf8').catch(() => '')
    if (!path) return undefined
    const [before, after] = await Promise.all([readFile(join(kept, BEFORE)), readFile(join(kept, AFTER))])
    const file = await open(path, FLAGS.replace)
    try {
      const content = await file.readFile()
      // The user may have written to the file since.
      if (content.equals(before) || content.equals(after) || !isMixOf(content, before, after))
        return undefined
      await overwrite(file, before)
      return path
    } finally {
      await file.close()
    }
  }

  return {
    /** Rejects with the file as it was. */
    async write(path: string, content: string | Uint8Array, mode: WriteMode): Promise<void> {
      const bytes = Buffer.from(content)
      if (mode === 'replace') return replace(path, bytes)
      const file = await open(path, FLAGS[mode])
      const { size } = await file.stat()
      try {
        await file.writeFile(bytes)
      } catch (error) {
        if (mode === 'create') await rm(path).catch(() => {})
        else await truncate(path, size).catch(() => {})
        throw error
      } finally {
        await file.close()
      }
    },

    /** Undoes the replacements that the end of Jarn has cut off. Resolves to the paths of these files. */
    async restoreUnfinished(): Promise<string[]> {
      const restored: string[] = []
      for (const name of await readdir(folder).catch(() => [])) {
        const kept = join(folder, name)
        try {
          const path = await restore(kept)
          if (path) restored.push(path)
        } catch (error) {
          console.warn('[jarn-storage] a file that was being written could not be restored:', error)
          // Its disk may be back at the next start.
          if (errorCode(error) !== 'ENOENT') continue
        }
        await forget(kept)
      }
      return restored
    },
  }
}
