export const DIR_MODE = 0o700
export const FILE_MODE = 0o600

/** The part of `node:fs/promises` that the log uses. */
export interface LogFileSystem {
  readdir(dir: string): Promise<string[]>
  mkdir(dir: string, options: { recursive: true; mode: number }): Promise<unknown>
  appendFile(path: string, text: string, options: { mode: number }): Promise<void>
  writeFile(path: string, content: string | Uint8Array, options: { mode: number }): Promise<void>
  readFile(path: string, encoding: 'utf8'): Promise<string>
  readFile(path: string): Promise<Uint8Array>
  rename(from: string, to: string): Promise<void>
  rm(path: string, options: { force: true; recursive: true }): Promise<void>
}

export interface LogFolder {
  dir: string
  fs: LogFileSystem
  now(): number
}

/** A folder that cannot be listed counts as empty. */
export const sortedNames = async (fs: LogFileSystem, dir: string): Promise<string[]> =>
  (await fs.readdir(dir).catch(() => [])).toSorted()

/** What cannot be removed now is tried again at the next clean-up. */
export const removeQuietly = (fs: LogFileSystem, path: string): Promise<void> =>
  fs.rm(path, { force: true, recursive: true }).catch(() => {})
