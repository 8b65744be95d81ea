import { join } from 'node:path'
import { setImmediate as yieldToEvents } from 'node:timers/promises'
import { asObject, parseJson } from '../../../../shared/util/json.ts'
import type { ActionLogEntry } from './entries.ts'
import { DIR_MODE, FILE_MODE, type LogFolder, removeQuietly, sortedNames } from './log-folder.ts'

const DATED = /^\d{4}-\d{2}-\d{2}\.jsonl$/
const DAY_MS = 24 * 60 * 60 * 1000
/** Parsing a long day in one go would block the main thread. */
const LINES_PER_SLICE = 200

/** The name of the file of the local calendar day. */
export function dayFileName(at: number): string {
  const date = new Date(at)
  const twoDigits = (number: number) => String(number).padStart(2, '0')
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}.jsonl`
}

function parseEntry(line: string): ActionLogEntry | undefined {
  const entry = asObject(parseJson(line))
  return typeof entry?.ask_id === 'string' && typeof entry.t === 'string'
    ? (entry as ActionLogEntry)
    : undefined
}

/** The JSON-lines files of one log, one for each day. The caller runs one `append` at a time. */
export class DayFiles {
  readonly #folder: LogFolder
  readonly #keepDays: number
  #lastFile = ''
  /** A write that failed, or that the end of the last run cut off, may have left the start of its line. */
  #mayEndMidLine = true
  /** By file, the lines that this run wrote before `load` finished. Their entries are already in memory. */
  #ownLines: Map<string, string[]> | null = new Map()

  constructor(folder: LogFolder, keepDays: number) {
    this.#folder = folder
    this.#keepDays = keepDays
  }

  get rememberedLines(): number {
    return [...(this.#ownLines?.values() ?? [])].reduce((count, lines) => count + lines.length, 0)
  }

  async append(file: string, line: string): Promise<void> {
    const { dir, fs } = this.#folder
    if (file !== this.#lastFile) {
      await fs.mkdir(dir, { recursive: true, mode: DIR_MODE })
      await this.#removeExpired()
      this.#lastFile = file
    }
    // Remembered first, because a load may read the file before the write resolves.
    this.#ownLines?.set(file, [...(this.#ownLines.get(file) ?? []), line])
    try {
      await fs.appendFile(join(dir, file), `${this.#mayEndMidLine ? '\n' : ''}${line}\n`, { mode: FILE_MODE })
      this.#mayEndMidLine = false
    } catch (error) {
      this.#mayEndMidLine = true
      // The folder may have been deleted: the next write creates it again.
      this.#lastFile = ''
      throw error
    }
  }

  /** The entries of earlier runs, oldest first. Older days are skipped once `maxAsks` asks were seen. */
  async load(maxAsks: number): Promise<ActionLogEntry[]> {
    const days: ActionLogEntry[][] = []
    const asks = new Set<string>()
    const cutoff = this.#cutoffFile()
    for (const file of (await this.#list()).toReversed()) {
      if (file < cutoff || asks.size >= maxAsks) break
      const entries = await this.#read(file)
      for (const { ask_id } of entries) asks.add(ask_id)
      days.unshift(entries)
    }
    this.#ownLines = null
    return days.flat()
  }

  /** Deletes the entries of these asks, or all. */
  async erase(askIds?: ReadonlySet<string>): Promise<void> {
    const { dir, fs } = this.#folder
    for (const file of await this.#list()) {
      const path = join(dir, file)
      if (askIds) await this.#rewrite(path, askIds)
      else await fs.rm(path, { force: true, recursive: true })
    }
  }

  async #rewrite(path: string, askIds: ReadonlySet<string>): Promise<void> {
    const { fs } = this.#folder
    const lines = (await fs.readFile(path, 'utf8')).split('\n')
    const kept = lines.filter((line) => !askIds.has(parseEntry(line)?.ask_id ?? ''))
    if (kept.length === lines.length) return
    await fs.writeFile(`${path}.new`, kept.join('\n'), { mode: FILE_MODE })
    await fs.rename(`${path}.new`, path)
  }

  async #read(file: string): Promise<ActionLogEntry[]> {
    const { dir, fs } = this.#folder
    const text = await fs.readFile(join(dir, file), 'utf8').catch(() => '')
    const own = [...(this.#ownLines?.get(file) ?? [])]
    const entries: ActionLogEntry[] = []
    for (const [index, line] of text.split('\n').entries()) {
      if (index % LINES_PER_SLICE === LINES_PER_SLICE - 1) await yieldToEvents()
      const ownAt = own.indexOf(line)
      if (ownAt >= 0) own.splice(ownAt, 1)
      const entry = ownAt < 0 && line && parseEntry(line)
      if (entry) entries.push(entry)
    }
    return entries
  }

  async #removeExpired(): Promise<void> {
    const { dir, fs } = this.#folder
    const cutoff = this.#cutoffFile()
    for (const file of await this.#list()) if (file < cutoff) await removeQuietly(fs, join(dir, file))
  }

  async #list(): Promise<string[]> {
    return (await sortedNames(this.#folder.fs, this.#folder.dir)).filter((name) => DATED.test(name))
  }

  #cutoffFile(): string {
    return dayFileName(this.#folder.now() - this.#keepDays * DAY_MS)
  }
}
