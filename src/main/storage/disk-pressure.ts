import { statfsSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { DiskBudget, type DiskBudgetResult, type DiskProducer } from './disk-budget.ts'
import { errorCode, isDiskFullText } from './disk-full.ts'
import { defaultDiskProducers } from './disk-producers.ts'
import { onPersistence, type PersistenceEvent, reportPersistence } from './persistence-events.ts'

const GB = 1e9
const LOW_DISK_BYTES = 2 * GB
const LOW_DISK_RECOVER_MARGIN_BYTES = 1 * GB
export const LOW_DISK_REMIND_MS = 6 * 60 * 60 * 1000

/** These stores report a full disk but never a successful write, so an episode can't wait for them. */
const NEVER_SAVE_AGAIN = new Set(['background-task', 'main-process'])

type CheckReason = 'launch' | 'task' | 'write-failure'
type VolumeFacts = (path: string) => { bavail: number; bsize: number }

interface DiskPressureOptions {
  /** The user data folder. */
  path: string
  logsPath?: string
  /** Shows the user one line. */
  notify(line: string): void
  log?: (line: string) => void
  thresholdBytes?: number
  statfs?: VolumeFacts
  now?: () => number
  producers?: readonly DiskProducer[]
  clearChromiumCache?: () => Promise<void>
}

interface DiskCheck {
  path: string
  /** Undefined when it could not be measured. */
  freeBytes?: number
  low: boolean
  /** Whether this check told the user. */
  notified: boolean
  /** Why a task may not start now. */
  refuse?: string
}

/** Uses the same units as the system's own windows. */
function formatGb(bytes: number): string {
  return `${(bytes / GB).toFixed(1)} GB`
}

/** The space that the user has left on the volume that holds the path, which need not exist yet. */
export function freeBytesAt(path: string, statfs: VolumeFacts = statfsSync): number | undefined {
  for (let at = path; ; at = dirname(at)) {
    try {
      const { bavail, bsize } = statfs(at)
      return bavail * bsize
    } catch (error) {
      if (errorCode(error) !== 'ENOENT' || dirname(at) === at) return undefined
    }
  }
}

function lowDiskLine(freeBytes: number | undefined, writesFailing: boolean): string {
  const amount = freeBytes === undefined ? '' : ` (${formatGb(freeBytes)} free)`
  return writesFailing
    ? `Your Mac is low on disk space${amount}. Jarn keeps working, but it can save nothing until some space is freed.`
    : `Your Mac is low on disk space${amount}. Jarn keeps working, and freeing some space keeps your task history safe.`
}

/** Tells the user once when space runs low, and trims what Jarn itself keeps on the disk. */
export class DiskPressureMonitor {
  readonly dataPath: string
  readonly budget: DiskBudget
  lastBudgetRun: Promise<DiskBudgetResult[]> = Promise.resolve([])
  readonly #notify: (line: string) => void
  readonly #log: (line: string) => void
  readonly #threshold: number
  readonly #statfs: VolumeFacts | undefined
  readonly #now: () => number
  /** Where space was last found low; undefined outside an episode. */
  #lowPath: string | undefined
  #lastNotifiedAt = 0
  readonly #failingStores = new Set<string>()
  #unsubscribe: (() => void) | undefined

  constructor(options: DiskPressureOptions) {
    const { path, logsPath = join(path, 'logs'), clearChromiumCache } = options
    this.dataPath = path
    this.#notify = options.notify
    this.#log = options.log ?? ((line) => console.log(line))
    this.#threshold = options.thresholdBytes ?? LOW_DISK_BYTES
    this.#statfs = options.statfs
    this.#now = options.now ?? Date.now
    this.budget = new DiskBudget({ log: this.#log, now: this.#now })
    const producers =
      options.producers ?? defaultDiskProducers({ userData: path, logs: logsPath, clearChromiumCache })
    for (const producer of producers) this.budget.register(producer)
  }

  get isLow(): boolean {
    return this.#lowPath !== undefined
  }

  check(reason: CheckReason, path = this.dataPath): DiskCheck {
    const freeBytes = freeBytesAt(path, this.#statfs)
    const low = freeBytes !== undefined && freeBytes < this.#threshold
    if (!low) this.#closeEpisode()
    const notified = low && this.#enterLow(reason, path, freeBytes)
    return { path, freeBytes, low, notified }
  }

  /** The check may have measured another volume, so the relevant ones are measured here. */
  #closeEpisode(): void {
    if (this.#lowPath === undefined || this.#failingStores.size > 0) return
    const dataBytes = freeBytesAt(this.dataPath, this.#statfs)
    if (dataBytes === undefined) return
    // The volume that ran low may have been unmounted.
    const freeBytes = Math.min(dataBytes, freeBytesAt(this.#lowPath, this.#statfs) ?? dataBytes)
    if (freeBytes < this.#threshold + LOW_DISK_RECOVER_MARGIN_BYTES) return
    this.#lowPath = undefined
    this.#log(`[jarn-disk] space is back (${formatGb(freeBytes)} free)`)
  }

  #enterLow(reason: CheckReason, path: string, freeBytes: number | undefined): boolean {
    const first = this.#lowPath === undefined
    this.#lowPath = path
    if (first) this.lastBudgetRun = this.budget.run('low-disk')
    const remind = reason === 'task' && this.#now() - this.#lastNotifiedAt >= LOW_DISK_REMIND_MS
    if (!first && !remind) return false
    this.#lastNotifiedAt = this.#now()
    const free = freeBytes === undefined ? 'unknown' : formatGb(freeBytes)
    this.#log(`[jarn-disk] low disk space (${free} free, on ${reason})`)
    try {
      this.#notify(lowDiskLine(freeBytes, reason === 'write-failure' || this.#failingStores.size > 0))
    } catch (error) {
      this.#log(`[jarn-disk] the notice could not be shown (${error})`)
    }
    return true
  }

  onPersistenceEvent({ store, ok, diskFull, path = this.dataPath }: PersistenceEvent): void {
    if (ok) {
      this.#failingStores.delete(store)
    } else if (diskFull) {
      if (!NEVER_SAVE_AGAIN.has(store)) this.#failingStores.add(store)
      this.#enterLow('write-failure', path, freeBytesAt(path, this.#statfs))
    }
  }

  attach(): () => void {
    this.#unsubscribe ??= onPersistence((event) => this.onPersistenceEvent(event))
    return () => this.detach()
  }

  detach(): void {
    this.#unsubscribe?.()
    this.#unsubscribe = undefined
  }
}

let monitor: DiskPressureMonitor | undefined
const registered = new Map<string, DiskProducer>()
/** The folders of projects whose last task stopped on a full disk. */
const diskFullProjects = new Set<string>()

/** Called once at start-up; measures the disk and trims it at once. */
export function installDiskPressure(options: DiskPressureOptions): DiskPressureMonitor {
  monitor?.detach()
  monitor = new DiskPressureMonitor(options)
  for (const producer of registered.values()) monitor.budget.register(producer)
  monitor.attach()
  // With low space, the check has already started a stricter pass.
  if (!monitor.check('launch').low) monitor.lastBudgetRun = monitor.budget.run('launch')
  return monitor
}

/** Adds a producer to the disk budget, also before the monitor is installed. */
export function registerDiskProducer(producer: DiskProducer): void {
  registered.set(producer.name, producer)
  monitor?.budget.register(producer)
}

const FREEING = /\b(free|clear|clean|reclaim|recover|purge|empty|delete|remove|prune|wipe|shrink)/i
const FREEABLE =
  /\b(space|disk|drive|storage|caches?|trash|bin|downloads?|backups?|logs?|files?|folders?|artifacts?|duplicates?|node_modules)\b/i

function isSpaceFreeingGoal(goal: string): boolean {
  return FREEING.test(goal) && FREEABLE.test(goal)
}

function diskFullRetryLine(freeBytes: number): string {
  return `This project's last task ran out of disk space and only ${formatGb(freeBytes)} is free now, so I did not start this one. Free some space, then ask me again.`
}

/** Asked before a background task starts; undefined, or an answer without `refuse`, lets it go ahead. */
export function diskPreflightForTask(projectPath: string | undefined, goal: string): DiskCheck | undefined {
  if (!monitor) return undefined
  const status = monitor.check('task', projectPath)
  const project = projectPath && resolve(projectPath)
  if (!project || !diskFullProjects.has(project) || status.freeBytes === undefined) return status
  if (!status.low) diskFullProjects.delete(project)
  else if (!isSpaceFreeingGoal(goal)) return { ...status, refuse: diskFullRetryLine(status.freeBytes) }
  return status
}

/** Returns true when the task failed for lack of disk space. */
export function noteTaskFailure(projectPath: string | undefined, error: string): boolean {
  if (!isDiskFullText(error)) return false
  if (projectPath) diskFullProjects.add(resolve(projectPath))
  reportPersistence({
    store: 'background-task',
    ok: false,
    diskFull: true,
    code: 'ENOSPC',
    ...(projectPath && { path: projectPath }),
  })
  return true
}
