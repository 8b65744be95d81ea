import type { Dirent } from 'node:fs'
import type { GitOptions } from './toolchain/git/run-git.ts'

/**
 * Reads the user's folders for code that looks into them by itself. What may not be read counts as missing, so that no
 * caller can forget to ask.
 */
export interface FolderReader {
  /** Whether the user blocked the folder. Nothing about it may be told then, not even its name. */
  isBlocked(path: string): boolean
  mayRead(path: string): Promise<boolean>
  entries(folder: string): Promise<Dirent[]>
  /** Null for a file that is missing, too long or no text. */
  text(path: string, maxBytes?: number): Promise<string | null>
  exists(path: string): Promise<boolean>
  /** Git's output; empty when it fails. */
  git(folder: string, args: readonly string[], options?: GitOptions): Promise<string>
}
