export interface Entry {
  name: string
  kind: 'file' | 'folder'
  size: number
  changedAt: number
}

/** The practice Mac's home folder on disk. Paths are absolute, and errors have the system's wording. */
export interface Disk {
  home(): string
  /** Returns null for a path that does not exist or lies outside the home folder. */
  find(path: string): Entry | null
  list(path: string): Entry[]
  read(path: string): string
  write(path: string, text: string): void
  makeFolder(path: string): void
  copy(from: string, to: string): void
  move(from: string, to: string): void
  remove(path: string): void
}

export const DISK_PATH = '/disk'
/** A page of another origin cannot send this header. */
export const DISK_HEADER = 'x-practice-disk'

export interface DiskCall {
  name: keyof Disk
  args: string[]
}
