import { type FileHandle, open, rm, truncate } from 'node:fs/promises'

const FLAGS = { create: 'wx', replace: 'r+', append: 'a' }
export type WriteMode = keyof typeof FLAGS

async function writeAt(file: FileHandle, bytes: Uint8Array, position: number): Promise<void> {
  for (let done = 0; done < bytes.length; )
    done += (await file.write(bytes, done, bytes.length - done, position + done)).bytesWritten
}

/**
 * Writes a user's file so that a full disk leaves it as it was. The write is in place, because renaming a new file
 * over it would drop its tags, permissions and hard links.
 */
export async function writeWhole(path: string, content: string | Uint8Array, mode: WriteMode): Promise<void> {
  const bytes = Buffer.from(content)
  const file = await open(path, FLAGS[mode])
  let sizeBefore: number | undefined
  try {
    sizeBefore = (await file.stat()).size
    if (mode !== 'replace') return await file.writeFile(bytes)
    // The part that needs new space comes first, so that running out of it overwrites nothing.
    await writeAt(file, bytes.subarray(sizeBefore), sizeBefore)
    await writeAt(file, bytes.subarray(0, sizeBefore), 0)
    await file.truncate(bytes.length)
  } catch (error) {
    if (mode === 'create') await rm(path).catch(() => {})
    else if (sizeBefore !== undefined) await truncate(path, sizeBefore).catch(() => {})
    throw error
  } finally {
    await file.close()
  }
}
