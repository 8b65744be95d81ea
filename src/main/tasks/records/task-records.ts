import { isFinished } from '../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import { unrefTimer } from '../../../shared/util/unref-timer.ts'
import { noteTaskFailure } from '../../storage/disk-pressure.ts'
import { type HistoryFile, isRemovable } from './history-file.ts'
import { outcomeOf } from './outcome.ts'
import { boundedOutput } from './step-output.ts'

const RECORD_CAP = 200
const PROGRESS_MS = 100
/** The list goes to the pages with every change, so a finished task keeps only what its card shows. */
const FINISHED_OUTPUT_CHARS = 500
const COMPACT_OUTPUT_CHARS = 200

/** Faster than `structuredClone`, because the texts, which are long here, are shared. */
function copyOfJson<Value>(value: Value): Value {
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return value.map((each) => copyOfJson(each)) as Value
  const copy = { ...value }
  for (const key in copy) copy[key] = copyOfJson(copy[key])
  return copy
}

interface RecordsDeps {
  /** Without it nothing is stored. */
  file?: HistoryFile
  /** A task left the list. */
  onRemoved(id: string): void
  now?(): number
  recordCap?: number
}

/** Owns the records of all tasks, oldest first. Every change of a record is announced through `changed`. */
export class TaskRecords {
  readonly #deps: RecordsDeps
  readonly #now: () => number
  readonly #listeners = createListeners<[readonly BackgroundTask[]]>('background tasks')
  readonly #diskFullNoted = new Set<string>()
  /** Copies for everybody else. A record that did not change is not copied again. */
  readonly #copies = new Map<string, BackgroundTask>()
  #tasks: BackgroundTask[] = []
  #timer: NodeJS.Timeout | undefined
  #disposed = false

  constructor(deps: RecordsDeps) {
    this.#deps = deps
    this.#now = deps.now ?? Date.now
  }

  /** Reads the stored records. */
  load(): void {
    this.#tasks = this.#deps.file?.load() ?? []
    // Their failures say nothing about the disk of today.
    for (const task of this.#tasks) if (task.status === 'failed') this.#diskFullNoted.add(task.id)
  }

  /** The records themselves, for the task manager's own modules. */
  all(): readonly BackgroundTask[] {
    return this.#tasks
  }

  get(id: string): BackgroundTask | undefined {
    return this.#tasks.find((task) => task.id === id)
  }

  add(task: BackgroundTask): void {
    this.#tasks.push(task)
  }

  copies(): readonly BackgroundTask[] {
    return this.#tasks.map((task) => {
      const copy = this.#copies.get(task.id) ?? copyOfJson(task)
      this.#copies.set(task.id, copy)
      return copy
    })
  }

  subscribe(listener: (tasks: readonly BackgroundTask[]) => void): () => void {
    return this.#listeners.add(listener)
  }

  /** Marks a record that changed without becoming newer, such as one whose copy was cleaned up. */
  touched(task: BackgroundTask): void {
    const outcome = outcomeOf(task)
    if (outcome) task.outcome = outcome
    else delete task.outcome
    this.#copies.delete(task.id)
    this.#deps.file?.forget(task.id)
  }

  /** A status, a question or a result is durable: it is stored and published at once. Progress waits a moment. */
  changed(task: BackgroundTask, durable = true): void {
    if (task.status !== 'failed') this.#diskFullNoted.delete(task.id)
    else if (!this.#diskFullNoted.has(task.id) && noteTaskFailure(task.projectPath, task.error ?? ''))
      this.#diskFullNoted.add(task.id)
    if (isFinished(task))
      for (const step of task.steps) step.output = boundedOutput(step.output, FINISHED_OUTPUT_CHARS)
    // A server of a finished task may still run.
    if (durable || !isFinished(task)) task.updatedAt = new Date(this.#now()).toISOString()
    this.touched(task)
    this.#trim()
    if (durable) this.saveAndPublish()
    else this.#publishSoon()
  }

  saveAndPublish(): void {
    clearTimeout(this.#timer)
    this.#timer = undefined
    this.#deps.file?.persist(this.#tasks)
    this.#publish()
  }

  #publishSoon(): void {
    if (this.#timer || this.#disposed) return
    this.#timer = setTimeout(() => {
      this.#timer = undefined
      this.#publish()
      // In a turn of its own, because the pages' copies of a long list take time too.
      setImmediate(() => void this.#deps.file?.persistProgress(() => this.#tasks))
    }, PROGRESS_MS)
    unrefTimer(this.#timer)
  }

  #publish(): void {
    if (!this.#disposed && this.#listeners.size > 0) this.#listeners.emit(this.copies())
  }

  #removeOldest(): BackgroundTask | undefined {
    const oldest = this.#tasks.find(isRemovable)
    if (oldest) this.#drop(oldest)
    return oldest
  }

  #drop(dropped: BackgroundTask): void {
    this.#tasks = this.#tasks.filter((task) => task !== dropped)
    this.#copies.delete(dropped.id)
    this.#diskFullNoted.delete(dropped.id)
    this.#deps.onRemoved(dropped.id)
  }

  remove(tasks: readonly BackgroundTask[]): void {
    for (const task of tasks) this.#drop(task)
    if (tasks.length > 0) this.saveAndPublish()
  }

  #trim(): void {
    const { recordCap = RECORD_CAP } = this.#deps
    while (this.#tasks.length > recordCap && this.#removeOldest());
  }

  /** Frees disk space: first shortens what finished tasks keep, then removes the oldest. Returns the bytes freed. */
  compactHistory(capBytes: number): number {
    const { file } = this.#deps
    if (!file || this.#disposed) return 0
    const before = file.bytesOnDisk()
    const sizeOf = (task: BackgroundTask) => Buffer.byteLength(JSON.stringify(task)) + 1
    let size = this.#tasks.reduce((sum, task) => sum + sizeOf(task), 1)
    const shorten = (change: (task: BackgroundTask) => void): void => {
      for (const task of this.#tasks.filter(isRemovable)) {
        if (size <= capBytes) return
        size -= sizeOf(task)
        change(task)
        size += sizeOf(task)
        this.touched(task)
      }
    }
    shorten((task) => {
      for (const step of task.steps) step.output = step.output.slice(-COMPACT_OUTPUT_CHARS)
      for (const resource of task.resources ?? []) delete resource.output
    })
    shorten((task) => {
      for (const step of task.steps) step.output = ''
      delete task.searches
    })
    while (size > capBytes) {
      const removed = this.#removeOldest()
      if (!removed) break
      size -= sizeOf(removed)
    }
    file.persist(this.#tasks)
    return Math.max(0, before - file.bytesOnDisk())
  }

  /** Stops the batched saves and stores the list one last time. */
  dispose(): void {
    clearTimeout(this.#timer)
    this.#disposed = true
    this.#deps.file?.persist(this.#tasks)
    this.#deps.file?.dispose()
  }
}
