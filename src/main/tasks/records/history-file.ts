import { mkdirSync, renameSync, statSync } from 'node:fs'
import { copyFile, rm, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { isFinished, needsResultCheck } from '../../../shared/tasks/states.ts'
import { type BackgroundTask, TASK_STATUSES } from '../../../shared/tasks/task.ts'
import { asObject } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { unrefTimer } from '../../../shared/util/unref-timer.ts'
import { errorCode, isDiskFullError } from '../../storage/disk-full.ts'
import { DurableFile } from '../../storage/durable-file.ts'
import { reportPersistence } from '../../storage/persistence-events.ts'
import { restoreBackgroundSearches } from '../browser/search/restore-searches.ts'

const STORE = 'task-history'
const BYTE_CAP = 8_000_000
/** After a save of progress. A build that prints all the time would otherwise write the whole file ten times a second. */
const PROGRESS_PAUSE_MS = 900
const COMMA = Buffer.from(',')

/** A finished task may be removed, unless the user has yet to check what it did. */
export const isRemovable = (task: BackgroundTask): boolean => isFinished(task) && !needsResultCheck(task)

function isRecord(value: unknown): value is BackgroundTask {
  const { id, status, goal, kind, steps, createdAt } = asObject(value) ?? {}
  return (
    [id, goal, kind, createdAt].every((field) => typeof field === 'string') &&
    TASK_STATUSES.some((each) => each === status) &&
    Array.isArray(steps)
  )
}

/** Records of earlier versions say "Done for shop: " also of a task that has failed. */
const DONE_LEAD = /^Done(?: (?:for|with) [^:]{1,80})?:\s*/

function restored({ searches: stored, spokenSummary, ...task }: BackgroundTask): BackgroundTask {
  const searches = restoreBackgroundSearches(stored)
  const spoken = spokenSummary?.replace(DONE_LEAD, '')
  return { ...task, ...(spoken && { spokenSummary: spoken }), ...(searches && { searches }) }
}

/** The file that keeps all task records. A record that did not change is not encoded again. */
export class HistoryFile {
  readonly #path: string
  readonly #byteCap: number
  readonly #durable: DurableFile
  readonly #encoded = new Map<string, Buffer>()
  #revision = 0
  #writing = false
  #isProgressWaiting = false
  #hasWarned = false
  #disposed = false

  constructor(path: string, byteCap = BYTE_CAP) {
    this.#path = path
    this.#byteCap = byteCap
    this.#durable = new DurableFile(path, { store: STORE })
  }

  load(): BackgroundTask[] {
    const parse = (text: string) => {
      const rows: unknown = JSON.parse(text)
      if (!Array.isArray(rows)) throw new Error('it holds no list')
      return rows.filter(isRecord).map(restored)
    }
    return this.#durable.readIfPossible(parse) ?? []
  }

  /** Call for each record that changed. */
  forget(id: string): void {
    this.#encoded.delete(id)
  }

  /** Leaves the oldest finished tasks out when the text would be too long. */
  historySnapshot(tasks: readonly BackgroundTask[]): Buffer {
    const ids = new Set(tasks.map(({ id }) => id))
    for (const id of this.#encoded.keys()) if (!ids.has(id)) this.#encoded.delete(id)
    const rows = tasks.map((task) => {
      const text = this.#encoded.get(task.id) ?? Buffer.from(JSON.stringify(task))
      this.#encoded.set(task.id, text)
      return { task, text }
    })
    let bytes = 1 + rows.reduce((sum, { text }) => sum + text.length + 1, 0)
    const kept = rows.filter(({ task, text }) => {
      if (bytes <= this.#byteCap || !isRemovable(task)) return true
      bytes -= text.length + 1
      return false
    })
    if (bytes > this.#byteCap) throw new Error('Task history storage limit reached.')
    const parts = kept.flatMap(({ text }, at) => (at === 0 ? [text] : [COMMA, text]))
    return Buffer.concat([Buffer.from('['), ...parts, Buffer.from(']')])
  }

  #failed(error: unknown): void {
    if (this.#hasWarned) return
    this.#hasWarned = true
    console.warn('[jarn-background] the task history could not be saved:', messageOf(error))
  }

  /** Saves before it returns. */
  persist(tasks: readonly BackgroundTask[]): void {
    this.#revision++
    try {
      const result = this.#durable.write(this.historySnapshot(tasks))
      if (!result.ok) throw new Error(result.code ?? 'write failed')
      this.#hasWarned = false
    } catch (error) {
      this.#failed(error)
    }
  }

  /** Saves without blocking, at most about once a second. `current` is read when the write begins. */
  async persistProgress(current: () => readonly BackgroundTask[]): Promise<void> {
    if (this.#disposed) return
    this.#isProgressWaiting = this.#writing
    if (this.#writing) return
    this.#writing = true
    const revision = ++this.#revision
    const isNewest = () => revision === this.#revision && !this.#disposed
    // Always the same names, so that crashes leave no more than these behind. An erased memory takes them along.
    const [temporary, copy] = [`${this.#path}.tmp-0`, `${this.#path}.tmp-1`]
    let text: Buffer | undefined
    let isReplaced = false
    try {
      text = this.historySnapshot(current())
      mkdirSync(dirname(this.#path), { recursive: true, mode: 0o700 })
      await writeFile(temporary, text, { mode: 0o600, flush: true })
      // Without the copy, for which there may be no space, the history is still saved.
      await copyFile(temporary, copy).catch(() => rm(copy, { force: true, recursive: true }))
      if (isNewest()) {
        // Synchronous, so that no newer save can come between the check and the replacement.
        renameSync(temporary, this.#path)
        isReplaced = true
        this.#hasWarned = false
        this.#durable.settledElsewhere(copy)
      }
    } catch (error) {
      if (isNewest()) this.#progressFailed(error, text)
    } finally {
      if (!isReplaced) for (const path of [temporary, copy]) await rm(path, { force: true }).catch(() => {})
      unrefTimer(setTimeout(() => this.#progressPaused(current), PROGRESS_PAUSE_MS))
    }
  }

  #progressPaused(current: () => readonly BackgroundTask[]): void {
    this.#writing = false
    if (this.#isProgressWaiting) void this.persistProgress(current)
  }

  #progressFailed(error: unknown, text: Buffer | undefined): void {
    this.#failed(error)
    if (text === undefined) return
    const code = errorCode(error)
    const diskFull = isDiskFullError(error)
    reportPersistence({ store: STORE, ok: false, diskFull, ...(code && { code }), path: this.#path })
    this.#durable.hold(text)
  }

  bytesOnDisk(): number {
    try {
      return statSync(this.#path).size
    } catch {
      return 0
    }
  }

  dispose(): void {
    this.#disposed = true
    this.#durable.dispose()
  }
}
