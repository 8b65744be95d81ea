import { join } from 'node:path'
import { setNewest } from '../../../../shared/util/set-newest.ts'
import { DIR_MODE, FILE_MODE, type LogFolder, removeQuietly, sortedNames } from './log-folder.ts'
import { askDirOf, isShotPath, SHOT_DIR, SHOT_NAME } from './shot-names.ts'

export const CAPSULES_FOLDER = 'capsules'
export const CAPSULES_KEPT = 100
const SHOT_ASKS_KEPT = 20
export const SHOTS_PER_ASK = 60
export const SHOT_MAX_BYTES = 1024 * 1024
const COUNTED_FOLDERS_MAX = 8
/** The time in milliseconds, and the ask's shot folder. */
const CAPSULE_NAME = /^\d{13}-([\w-]{1,80})\.json$/

/** The summaries and screenshots of the latest asks. */
export class Capsules {
  readonly #folder: LogFolder
  readonly #dir: string
  readonly #shotCounts = new Map<string, number>()
  #lastStamp = 0
  /** The shot folder of an ask that has no capsule yet. A replaced ask's capsule can be written after its first shot. */
  #runningShotDir: string | undefined

  constructor(folder: LogFolder) {
    this.#folder = folder
    this.#dir = join(folder.dir, CAPSULES_FOLDER)
  }

  async write(askId: string, line: string): Promise<void> {
    const { fs, now } = this.#folder
    // Names must sort in writing order, also within one millisecond.
    this.#lastStamp = Math.max(Math.floor(now()), this.#lastStamp + 1)
    const path = join(this.#dir, `${String(this.#lastStamp).padStart(13, '0')}-${askDirOf(askId)}.json`)
    await fs.mkdir(this.#dir, { recursive: true, mode: DIR_MODE })
    await removeQuietly(fs, path)
    await fs.writeFile(path, line, { mode: FILE_MODE })
    if (this.#runningShotDir === askDirOf(askId)) this.#runningShotDir = undefined
    await this.#prune()
  }

  /** Returns the shot's path below the capsule folder, or nothing when the shot is refused. */
  async writeShot(askId: string, name: string, jpeg: Uint8Array): Promise<string | undefined> {
    const askDir = askDirOf(askId)
    const count = this.#shotCounts.get(askDir) ?? 0
    if (!SHOT_NAME.test(name) || jpeg.length === 0 || jpeg.length > SHOT_MAX_BYTES || count >= SHOTS_PER_ASK)
      return undefined
    if (count === 0) this.#runningShotDir = askDir
    setNewest(this.#shotCounts, askDir, count + 1, COUNTED_FOLDERS_MAX)
    const { fs } = this.#folder
    await fs.mkdir(join(this.#dir, askDir), { recursive: true, mode: DIR_MODE })
    await fs.writeFile(join(this.#dir, askDir, name), jpeg, { mode: FILE_MODE })
    return `${askDir}/${name}`
  }

  /** Takes the path that `writeShot` returned. */
  async readShot(path: string): Promise<Uint8Array | undefined> {
    return isShotPath(path) ? this.#folder.fs.readFile(join(this.#dir, path)) : undefined
  }

  /** Deletes those of these asks, or all. */
  async erase(askIds?: ReadonlySet<string>): Promise<void> {
    const { fs } = this.#folder
    if (!askIds) return fs.rm(this.#dir, { force: true, recursive: true })
    const askDirs = new Set([...askIds].map(askDirOf))
    for (const name of await sortedNames(fs, this.#dir))
      if (askDirs.has(CAPSULE_NAME.exec(name)?.[1] ?? name))
        await fs.rm(join(this.#dir, name), { force: true, recursive: true })
  }

  async #prune(): Promise<void> {
    const { fs } = this.#folder
    const names = await sortedNames(fs, this.#dir)
    const capsules = names.filter((name) => CAPSULE_NAME.test(name))
    const keptShots = capsules.slice(-SHOT_ASKS_KEPT).map((name) => CAPSULE_NAME.exec(name)?.[1])
    const expired = [
      ...capsules.slice(0, -CAPSULES_KEPT),
      ...names.filter(
        (name) => SHOT_DIR.test(name) && !keptShots.includes(name) && name !== this.#runningShotDir,
      ),
    ]
    for (const name of expired) await removeQuietly(fs, join(this.#dir, name))
  }
}
