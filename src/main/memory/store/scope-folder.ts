import { readdirSync, readFileSync, statSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { dirname, join, sep } from 'node:path'
import { attempt } from '../../../shared/util/attempt.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { moveAside, removeQuietly, writeFileAtomic, writeFileAtomicSync } from '../../storage/atomic-files.ts'
import { errorCode, isDiskFullError } from '../../storage/disk-full.ts'
import { reportLostStore, reportPersistence } from '../../storage/persistence-events.ts'
import { copyOf, ITEMS_SHARD } from './shard-names.ts'

const TMP_RE = /\.tmp-[\da-f]{12}$/

export interface FolderFile {
  /** Relative to the folder, with "/" as the separator. */
  name: string
  bytes: number
  mtimeMs: number
}

/** The files of one memory scope. */
export class ScopeFolder {
  readonly #dir: string
  readonly #log: (line: string) => void
  /** Damaged files that could not be moved aside yet. They must not be overwritten. */
  readonly #damaged = new Set<string>()

  constructor(dir: string, log: (line: string) => void) {
    this.#dir = dir
    this.#log = log
  }

  /** Leaves out the temporary files of writes. */
  files(): FolderFile[] {
    return this.#walk().filter(({ name }) => !TMP_RE.test(name))
  }

  removeTemporaries(): void {
    for (const { name } of this.#walk()) if (TMP_RE.test(name)) removeQuietly(join(this.#dir, name))
  }

  readText(name: string): string | null {
    try {
      return readFileSync(join(this.#dir, name), 'utf8')
    } catch {
      return null
    }
  }

  /**
   * Returns undefined for a missing file, and for a damaged or unreadable one, which is moved aside. The saved notes have a
   * second copy, which takes the place of a damaged file.
   */
  readJson(name: string): unknown {
    try {
      const value = parseJson(readFileSync(join(this.#dir, name), 'utf8'))
      if (typeof value === 'object' && value !== null) return value
    } catch (error) {
      if (errorCode(error) === 'ENOENT') return undefined
    }
    if (name === ITEMS_SHARD) {
      const copied = this.#readCopy(name)
      if (copied) return copied
      reportLostStore(dirname(this.#dir))
    }
    this.#damaged.add(name)
    try {
      this.#moveDamagedAside(name)
    } catch (error) {
      this.#log(`[jarn-memory] ${name} is damaged and could not be moved aside: ${messageOf(error)}`)
    }
    return undefined
  }

  async write(name: string, text: string): Promise<void> {
    const path = join(this.#dir, name)
    try {
      this.#moveDamagedAside(name)
      await writeFileAtomic(path, text)
    } catch (error) {
      const diskFull = isDiskFullError(error)
      reportPersistence({ store: 'memory', ok: false, diskFull, code: errorCode(error), path })
      throw error
    }
    reportPersistence({ store: 'memory', ok: true, diskFull: false, path })
    if (name !== ITEMS_SHARD) return
    const copy = join(this.#dir, copyOf(name))
    // An older copy would bring back what was forgotten since.
    await writeFileAtomic(copy, text, { flush: false }).catch(() => removeQuietly(copy))
  }

  async remove(name: string): Promise<void> {
    await rm(join(this.#dir, name), { force: true })
    this.#damaged.delete(name)
  }

  async removeAll(): Promise<void> {
    await rm(this.#dir, { force: true, recursive: true })
    this.#damaged.clear()
  }

  #readCopy(name: string): unknown {
    const text = this.readText(copyOf(name))
    const value = text === null ? undefined : asObject(parseJson(text))
    if (!text || !value) return undefined
    this.#log(`[jarn-memory] ${name} is damaged; its copy takes its place`)
    // While this fails, the damaged file stays, and the next start reads the copy again.
    attempt(() => writeFileAtomicSync(join(this.#dir, name), text))
    return value
  }

  #moveDamagedAside(name: string): void {
    if (!this.#damaged.has(name)) return
    try {
      this.#log(`[jarn-memory] ${name} is damaged; kept as ${moveAside(join(this.#dir, name))}`)
    } catch (error) {
      if (!['ENOENT', 'ENOTDIR'].includes(errorCode(error) ?? '')) throw error
    }
    this.#damaged.delete(name)
  }

  #walk(): FolderFile[] {
    try {
      return readdirSync(this.#dir, { recursive: true, encoding: 'utf8' }).flatMap((name) => {
        const stats = statSync(join(this.#dir, name), { throwIfNoEntry: false })
        return stats?.isFile()
          ? { name: name.replaceAll(sep, '/'), bytes: stats.size, mtimeMs: stats.mtimeMs }
          : []
      })
    } catch {
      return []
    }
  }
}
