import { existsSync } from 'node:fs'
import { mkdir, open, readFile, rename, rm, writeFile } from 'node:fs/promises'

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code

/**
 * The files through which Jarn and its tabs hand lines to each other. A file is created only when it does not exist, and
 * taken by a rename, so that two asks never share one and a line is run once.
 */
export const shellFiles = {
  exists: existsSync,
  mkdir: (folder: string) => mkdir(folder, { recursive: true }),
  readText: (path: string) => readFile(path, 'utf8').catch(() => null),

  /** The end of a file. Null when it can't be opened. */
  async readTail(path: string, maxBytes: number): Promise<string | null> {
    const file = await open(path).catch(() => null)
    if (!file) return null
    try {
      const { size } = await file.stat()
      const length = Math.min(size, maxBytes)
      const { buffer } = await file.read(Buffer.alloc(length), 0, length, size - length)
      return buffer.toString()
    } finally {
      await file.close()
    }
  },

  /** Returns false when the file exists. */
  async writeNew(path: string, text: string): Promise<boolean> {
    try {
      await writeFile(path, text, { flag: 'wx' })
      return true
    } catch (error) {
      if (codeOf(error) === 'EEXIST') return false
      throw error
    }
  },

  /** Returns false when the file was not there, because a tab or another call has it. */
  async take(path: string): Promise<boolean> {
    const taken = `${path}.taken-${crypto.randomUUID().slice(0, 8)}`
    try {
      await rename(path, taken)
    } catch (error) {
      if (codeOf(error) === 'ENOENT') return false
      throw error
    }
    await rm(taken, { force: true }).catch(() => {})
    return true
  },
}

export type ShellFiles = typeof shellFiles

/** A process of another user may not be signalled, but it runs. */
export function isAlive(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    return codeOf(error) === 'EPERM'
  }
}
