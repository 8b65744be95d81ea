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
  /** Returns the text of a PDF for a window. */
  readPdf(path: string): string
  write(path: string, text: string): void
  makeFolder(path: string): void
  copy(from: string, to: string): void
  move(from: string, to: string): void
  remove(path: string): void
}

/** The disk where the files are. A PDF takes time there; the page waits for the answer. */
export interface ServedDisk extends Omit<Disk, 'readPdf'> {
  readPdf(path: string): Promise<string>
}

export const DISK_PATH = '/disk'
/** A page of another origin cannot send this header. */
export const DISK_HEADER = 'x-practice-disk'

export interface DiskCall {
  name: keyof Disk
  args: string[]
}
