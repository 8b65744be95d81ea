export interface PracticeFile {
  kind: 'file'
  text: string
  changed: Date
}

export interface PracticeFolder {
  kind: 'folder'
  entries: Map<string, PracticeFile | PracticeFolder>
  changed: Date
}

export type Entry = PracticeFile | PracticeFolder

export const homeFolder = '/Users/robin'
export const binFolder = `${homeFolder}/.Trash`

const file = (text: string): PracticeFile => ({ kind: 'file', text, changed: new Date() })
const folder = (entries: Record<string, Entry> = {}): PracticeFolder => ({
  kind: 'folder',
  entries: new Map(Object.entries(entries)),
  changed: new Date(),
})

/** The practice Mac's files, in memory. Paths are absolute; failures read as the system words them. */
export class FileTree {
  readonly #root = folder()
  readonly #listeners = new Set<() => void>()
  /** Where the entries of the bin came from. */
  readonly #origins = new WeakMap<Entry, string>()

  constructor(home: Record<string, Entry>) {
    this.#root.entries.set('Users', folder({ robin: folder({ ...home, '.Trash': folder() }) }))
  }

  find(path: string): Entry | undefined {
    let entry: Entry | undefined = this.#root
    for (const name of partsOf(path)) entry = entry?.kind === 'folder' ? entry.entries.get(name) : undefined
    return entry
  }

  get(path: string): Entry {
    const entry = this.find(path)
    if (!entry) throw new Error('No such file or directory')
    return entry
  }

  folder(path: string): PracticeFolder {
    const entry = this.get(path)
    if (entry.kind !== 'folder') throw new Error('Not a directory')
    return entry
  }

  read(path: string): string {
    const entry = this.get(path)
    if (entry.kind === 'folder') throw new Error('Is a directory')
    return entry.text
  }

  write(path: string, text: string) {
    if (this.find(path)?.kind === 'folder') throw new Error('Is a directory')
    this.#put(path, file(text))
  }

  makeFolder(path: string) {
    if (this.find(path)) throw new Error('File exists')
    this.#put(path, folder())
  }

  copy(from: string, to: string) {
    this.#put(to, structuredClone(this.get(from)))
  }

  /** Gives an entry another name or place; what stands there already stays. */
  move(from: string, to: string) {
    const entry = this.get(from)
    if (`${to}/`.startsWith(`${from}/`)) throw new Error(from === to ? 'File exists' : 'Invalid argument')
    if (this.find(to)) throw new Error('File exists')
    this.folder(folderOf(to))
    this.folder(folderOf(from)).entries.delete(nameOf(from))
    this.#put(to, entry)
  }

  remove(path: string) {
    this.get(path)
    if (`${binFolder}/`.startsWith(`${path}/`) || path === '/') throw new Error('Operation not permitted')
    this.folder(folderOf(path)).entries.delete(nameOf(path))
    this.#changed(folderOf(path))
  }

  moveToBin(path: string) {
    const entry = this.get(path)
    this.move(path, this.freeName(`${binFolder}/${nameOf(path)}`))
    this.#origins.set(entry, path)
  }

  /** Moves an entry of the bin to where it came from and answers that place. */
  putBack(path: string): string {
    const origin = this.#origins.get(this.get(path)) ?? `${homeFolder}/${nameOf(path)}`
    const to = this.freeName(origin)
    this.move(path, to)
    return to
  }

  emptyBin() {
    this.folder(binFolder).entries.clear()
    this.#changed(binFolder)
  }

  /** The path itself, or the first one like "Notes 2.txt" that is not taken. */
  freeName(path: string): string {
    const [, stem, ending] = /^(.*?)(\.[^./]+)?$/.exec(nameOf(path)) ?? []
    let free = path
    for (let number = 2; this.find(free); number++)
      free = `${folderOf(path)}/${stem} ${number}${ending ?? ''}`
    return free
  }

  onChange(listener: () => void): () => void {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  #put(path: string, entry: Entry) {
    this.folder(folderOf(path)).entries.set(nameOf(path), entry)
    this.#changed(folderOf(path))
  }

  #changed(path: string) {
    this.folder(path).changed = new Date()
    for (const listener of this.#listeners) listener()
  }
}

const partsOf = (path: string) => path.split('/').filter(Boolean)
export const nameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1)
export const folderOf = (path: string) => path.slice(0, path.lastIndexOf('/')) || '/'

/** An absolute path for what a person typed: relative to `from`, with "~", "." and "..". */
export function resolvePath(typed: string, from: string): string {
  const absolute = typed.replace(/^~(?=\/|$)/, homeFolder)
  const parts: string[] = absolute.startsWith('/') ? [] : partsOf(from)
  for (const part of partsOf(absolute)) {
    if (part === '..') parts.pop()
    else if (part !== '.') parts.push(part)
  }
  return `/${parts.join('/')}`
}

export const fileAddress = (path: string) => `file://${path.split('/').map(encodeURIComponent).join('/')}`
/** The path that a "file:" address names. */
export const pathAt = (address: string) => resolvePath(decodeURIComponent(new URL(address).pathname), '/')

/** The one tree that the file window, the terminal and the browser's downloads share. */
export const files = new FileTree({
  Desktop: folder({ 'To do.txt': file('Call the plumber\nReturn the library books\nBuy stamps\n') }),
  Documents: folder({
    'Travel plan.txt': file('Thursday: train at 08:12, platform 4\nFriday: boat to the island\n'),
    Letters: folder({
      'Landlord.txt': file('Dear Ms Okafor,\n\nthe kitchen tap drips again.\n\nKind regards\nRobin\n'),
    }),
    'Budget.csv': file('item,amount\nrent,920\nfood,310\ntrain,86\n'),
  }),
  Downloads: folder(),
})
