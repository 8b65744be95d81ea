import { stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { FolderTrigger } from '../../../../shared/daily/job-wording.ts'
import type { ScheduledJob } from '../../../../shared/daily/scheduled-job.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { unrefTimer } from '../../../../shared/util/unref-timer.ts'
import { type FolderEntry, fileKey, isKeyOf, isWanted, listFiles, watchFolder } from './job-folder.ts'

const SWEEP_DEBOUNCE_MS = 1000
/** A file that has not changed for this long is complete. */
const SETTLE_MS = 3000
const MAX_FILES_PER_SWEEP = 5

export interface NewFile {
  file: string
  /** When it landed. Set when Jarn was closed or the computer slept then. */
  late?: { dueAt: number }
}

interface FolderJobsDeps {
  isBlocked(path: string): boolean
  /** The job itself, or undefined unless it is live. */
  liveJob(id: string): ScheduledJob | undefined
  /** Starts a run for the file. */
  onFile(job: ScheduledJob, file: NewFile): void
  save(): void
}

interface Arrival {
  /** Lies ahead for a file that is to be tried again. */
  since: number
  mtimeMs?: number
  isLate: boolean
}

interface WaitingSweep {
  at: number
  timer: NodeJS.Timeout
}

/** Watches the folders of the live folder jobs, and reports each new file once it is complete. */
export class FolderJobs {
  readonly #deps: FolderJobsDeps
  readonly #watches = new Map<string, () => void>()
  readonly #sweeps = new Map<string, WaitingSweep>()
  /** By job: the files that may still be growing. */
  readonly #arriving = new Map<string, Map<string, Arrival>>()

  constructor(deps: FolderJobsDeps) {
    this.#deps = deps
  }

  /** Starts to watch the job's folder, unless it is watched already. */
  arm({ id, trigger }: ScheduledJob): void {
    if (trigger.kind !== 'folder' || !trigger.path || this.#watches.has(id)) return
    if (this.#deps.isBlocked(trigger.path)) return
    try {
      this.#watches.set(
        id,
        watchFolder(trigger.path, () => this.queueSweep(id)),
      )
    } catch (error) {
      console.warn(`[jarn-jobs] cannot watch ${trigger.path}:`, messageOf(error))
    }
  }

  disarm(id: string): void {
    this.#watches.get(id)?.()
    this.#watches.delete(id)
    clearTimeout(this.#sweeps.get(id)?.timer)
    this.#sweeps.delete(id)
    this.#arriving.delete(id)
  }

  dispose(): void {
    for (const id of new Set([...this.#watches.keys(), ...this.#sweeps.keys()])) this.disarm(id)
  }

  /** Records what the folder holds, so that it starts no runs. An unreadable folder is recorded by a later sweep. */
  async markPresent(job: ScheduledJob): Promise<void> {
    const files = await this.#matching(job.trigger).catch(() => undefined)
    job.seen = files?.map(fileKey)
    this.#deps.save()
  }

  /** Returns the path of the newest file that the job would work on. */
  async newestMatching({ trigger }: ScheduledJob): Promise<string | undefined> {
    const files = await this.#matching(trigger).catch(() => [])
    const newest = files.sort((one, other) => other.mtimeMs - one.mtimeMs)[0]
    return newest && trigger.kind === 'folder' ? join(trigger.path!, newest.name) : undefined
  }

  /** Records a file's new name, so that it is new to none of the jobs that watch its folder. */
  async markFile(jobs: readonly ScheduledJob[], file: string): Promise<void> {
    const { size } = await stat(file)
    const key = fileKey({ name: basename(file), size })
    for (const { seen, trigger } of jobs)
      if (trigger.kind === 'folder' && trigger.path === dirname(file)) seen?.push(key)
  }

  /** Lets the file start a run once more, after the delay. */
  tryAgain(job: ScheduledJob, file: string, delayMs: number): void {
    const name = basename(file)
    const arriving = this.#arriving.get(job.id)
    for (const key of job.seen ?? [])
      if (isKeyOf(key, name)) arriving?.set(key, { since: Date.now() + delayMs - SETTLE_MS, isLate: false })
    job.seen = job.seen?.filter((key) => !isKeyOf(key, name))
    this.queueSweep(job.id, delayMs)
  }

  /** An earlier sweep that waits stays: a long download reports changes all the time. */
  queueSweep(id: string, delayMs = SWEEP_DEBOUNCE_MS): void {
    const at = Date.now() + delayMs
    const waiting = this.#sweeps.get(id)
    if (waiting && waiting.at <= at) return
    clearTimeout(waiting?.timer)
    const timer = setTimeout(() => {
      this.#sweeps.delete(id)
      const job = this.#deps.liveJob(id)
      if (job) void this.sweep(job)
    }, delayMs)
    unrefTimer(timer)
    this.#sweeps.set(id, { at, timer })
  }

  /** `isLate` tells that new files may have come while nothing was watching. */
  async sweep(job: ScheduledJob, isLate = false): Promise<void> {
    const { id, trigger } = job
    if (trigger.kind !== 'folder' || !trigger.path) return
    let files: FolderEntry[]
    try {
      files = await this.#matching(trigger)
    } catch (error) {
      console.warn(`[jarn-jobs] cannot read ${trigger.path}:`, messageOf(error))
      return
    }
    if (this.#deps.liveJob(id) !== job || job.trigger !== trigger) return
    if (!job.seen) {
      // The folder could not be read when the job went live, or is another one now.
      job.seen = files.map(fileKey)
      this.#deps.save()
      return
    }

    const now = Date.now()
    const seen = new Set(job.seen)
    const before = this.#arriving.get(id)
    const fresh = files.filter((file) => !seen.has(fileKey(file)))
    const arriving = new Map<string, Arrival>()
    for (const file of fresh) {
      const key = fileKey(file)
      const { mtimeMs } = file
      const known = before?.get(key)
      // A copy may have its full size from the start.
      const isSame = known && (known.mtimeMs ?? mtimeMs) === mtimeMs
      arriving.set(key, isSame ? known : { since: now, mtimeMs, isLate: known?.isLate ?? isLate })
    }
    const ready = fresh
      .filter((file) => now - arriving.get(fileKey(file))!.since >= SETTLE_MS)
      .sort((one, other) => one.mtimeMs - other.mtimeMs)
      .slice(0, MAX_FILES_PER_SWEEP)
    // A file that is still there is never forgotten, or it would start a run again.
    job.seen = files.map(fileKey).filter((key) => seen.has(key))
    for (const file of ready) {
      const key = fileKey(file)
      job.seen.push(key)
      const late = arriving.get(key)!.isLate && { late: { dueAt: file.mtimeMs } }
      arriving.delete(key)
      this.#deps.onFile(job, { file: join(trigger.path, file.name), ...late })
    }
    this.#arriving.set(id, arriving)
    if (ready.length > 0 || job.seen.length < seen.size) this.#deps.save()
    if (arriving.size === 0) return
    const settledAt = Math.min(...[...arriving.values()].map(({ since }) => since + SETTLE_MS))
    this.queueSweep(id, Math.max(SETTLE_MS, settledAt - now))
  }

  async #matching(trigger: ScheduledJob['trigger']): Promise<FolderEntry[]> {
    if (trigger.kind !== 'folder' || !trigger.path) return []
    if (this.#deps.isBlocked(trigger.path)) throw new Error('the folder is blocked')
    const files = await listFiles(trigger.path)
    return files.filter((file) => isWanted(trigger as FolderTrigger, file))
  }
}
