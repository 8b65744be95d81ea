import type { Disk, Entry } from './disk.ts'

/** What the practice apps do with files: the disk's operations, free names and the bin. */
export class FileTree {
  readonly disk: Disk
  readonly home: string
  readonly bin: string
  /** Where each entry of the bin came from. */
  readonly #origins = new Map<string, string>()

  constructor(disk: Disk) {
    this.disk = disk
    this.home = disk.home()
    this.bin = `${this.home}/.Trash`
  }

  get(path: string): Entry {
    const entry = this.disk.find(path)
    if (!entry) throw new Error('No such file or directory')
    return entry
  }

  moveToBin(path: string) {
    const binned = this.freeName(`${this.bin}/${nameOf(path)}`)
    this.disk.move(path, binned)
    this.#origins.set(binned, path)
  }

  /** Moves an entry of the bin to where it came from, and returns that path. */
  putBack(path: string): string {
    const to = this.freeName(this.#origins.get(path) ?? `${this.home}/${nameOf(path)}`)
    this.disk.move(path, to)
    this.#origins.delete(path)
    return to
  }

  emptyBin() {
    for (const { name } of this.disk.list(this.bin)) this.disk.remove(`${this.bin}/${name}`)
    this.#origins.clear()
  }

  /** The path itself, or the first one like "Notes 2.txt" that is not taken. */
  freeName(path: string): string {
    const [, stem, ending] = /^(.*?)(\.[^./]+)?$/.exec(nameOf(path)) ?? []
    let free = path
    for (let number = 2; this.disk.find(free); number++)
      free = `${folderOf(path)}/${stem} ${number}${ending ?? ''}`
    return free
  }

  /** Returns the absolute path for what a person typed: relative to `from`, with "~", "." and "..". */
  resolve(typed: string, from: string): string {
    const absolute = typed.replace(/^~(?=\/|$)/, () => this.home)
    const parts: string[] = absolute.startsWith('/') ? [] : partsOf(from)
    for (const part of partsOf(absolute)) {
      if (part === '..') parts.pop()
      else if (part !== '.') parts.push(part)
    }
    return `/${parts.join('/')}`
  }

  /** The path that a "file:" address names. */
  pathAt(address: string): string {
    return this.resolve(decodeURIComponent(new URL(address).pathname), '/')
  }
}

const partsOf = (path: string) => path.split('/').filter(Boolean)
export const nameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1)
export const folderOf = (path: string) => path.slice(0, path.lastIndexOf('/')) || '/'

export const fileAddress = (path: string) => `file://${path.split('/').map(encodeURIComponent).join('/')}`
