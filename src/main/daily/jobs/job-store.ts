import { setTimeout as wait } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import type { KnownFolders } from '../../../platform/operating-system.ts'
import { isConsequentialJob, type JobTrigger } from '../../../shared/daily/job-wording.ts'
import {
  isReminderJob,
  type JobRun,
  type ScheduledJob,
  type TrustRung,
} from '../../../shared/daily/scheduled-job.ts'
import { nextRunAfter } from '../../../shared/daily/schedules/next-run.ts'
import { isStandingGrantAllowed, type StandingGrant } from '../../../shared/loop/standing-grant.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { clamp } from '../../../shared/util/clamp.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { normText } from '../../../shared/util/norm-text.ts'
import type { BackgroundTaskManager } from '../../tasks/contract/task-manager.ts'
import { pendingActionOf } from './folders/file-changes.ts'
import { FolderJobs } from './folders/folder-jobs.ts'
import { JobFile } from './job-file.ts'
import { addGrant, grantForWrite, type JobGrant, type ServiceWrite } from './job-grants.ts'
import { type JobNotice, shortId } from './job-notice.ts'
import { addRun, endOf, endRun, type RunEnd, runInput } from './job-runs.ts'
import { LastJob } from './last-job.ts'
import { NOTHING_TO_TELL, OTHER_FILE, type RunContext } from './run-goal.ts'
import {
  failureNotice,
  fileActionNotice,
  pausedNotice,
  reminderNotice,
  resultNotice,
  trialNotice,
} from './run-notices.ts'

export const MAX_JOBS = 50
const MAX_CONSECUTIVE_FAILURES = 3
/** A run that is noticed later than this after its time was held up by sleep or by a closed Jarn. */
const LATE_GRACE_MS = 2 * 60_000
/** A timeout does not advance while the machine sleeps, so that a long one would fire too late. */
const MAX_WAIT_MS = 60 * 60_000
/** A reminder needs this long to be on the screen. */
const SHOWN_AFTER_MS = 1000
/** After a change of the time zone, a time that is already over there must not cost the day's run. */
const SKIPPED_RUN_MS = 12 * 60 * 60_000
const MAX_CORRECTION_MS = 60 * 60_000
/** A single run, or the run for a file, that could not start is tried again after this time. */
const RETRY_MS = 5 * 60_000

export interface JobStoreDeps {
  storagePath: string
  homeFolder: string
  knownFolders?: KnownFolders
  /** Whether the user blocked the folder of this path. */
  isBlocked(path: string): boolean
  tasks: Pick<BackgroundTaskManager, 'start' | 'list' | 'control' | 'cancel' | 'dismiss'>
  notify(notice: JobNotice): void
}

export const isOnce = ({ trigger }: Pick<ScheduledJob, 'trigger'>): boolean =>
  trigger.kind === 'clock' && trigger.schedule.kind === 'once'
/** A job for a single time that has run. It gives way to a new one when there are many. */
export const isDone = (job: ScheduledJob): boolean => isOnce(job) && job.lastRun?.status === 'completed'
/** Whether the job runs by itself. */
export const isArmed = ({ confirmed, paused }: ScheduledJob): boolean => confirmed && !paused

/** A copy for callers. Nobody else needs to know which files a folder held. */
export function copyOf({ seen: _, ...job }: ScheduledJob): ScheduledJob {
  return structuredClone(job)
}

/** Keeps the user's jobs, starts their runs as background tasks, and tells what came of them. */
export class JobStore {
  readonly last = new LastJob()
  readonly folders: FolderJobs
  readonly #deps: JobStoreDeps
  readonly #file: JobFile
  /** Whether the latest change is on the disk. */
  isSaved = true
  #jobs: ScheduledJob[] = []
  #account: string | undefined
  #timer: NodeJS.Timeout | undefined
  /** Before the file is read, and after the end, nothing runs and nothing is written. */
  #isOpen = false

  constructor(deps: JobStoreDeps) {
    this.#deps = deps
    this.#file = new JobFile(deps.storagePath)
    this.folders = new FolderJobs({
      liveJob: (id) => this.own().find((job) => job.id === id && isArmed(job)),
      isBlocked: deps.isBlocked,
      onFile: (job, file) => void this.#runByItself(job, file),
      save: () => this.#save(),
    })
  }

  /** Sets the signed-in account. The jobs of others are neither shown nor run. Call it before `load` and at every change. */
  setAccount(account: string | undefined): void {
    this.#account = account
    this.#claimUnowned()
    for (const job of this.#jobs) if (!this.own().includes(job)) this.folders.disarm(job.id)
  }

  load(): void {
    this.#jobs = this.#file.read().slice(0, MAX_JOBS)
    this.#isOpen = true
    this.#claimUnowned()
  }

  /** The records themselves, oldest first. */
  own(): ScheduledJob[] {
    return this.#jobs.filter(({ ownerScope }) => ownerScope === undefined || ownerScope === this.#account)
  }

  list(): ScheduledJob[] {
    return this.own().map(copyOf)
  }

  get isFull(): boolean {
    return this.#jobs.length >= MAX_JOBS && !this.#jobs.some(isDone)
  }

  /** Runs what is due. After "launch" and "resume", also looks for files that came meanwhile. */
  wake(reason: 'launch' | 'resume' | 'timer'): void {
    if (!this.#isOpen) return
    const now = Date.now()
    const armed = this.own().filter(isArmed)
    for (const job of armed) {
      const cutOff = reason === 'launch' && !this.#hasStarted(job) ? job.startingFor : undefined
      const dueAt = Date.parse(cutOff ?? job.nextRun ?? '')
      if (!(dueAt <= now)) {
        if (!isOnce(job)) renewNextRun(job, now)
        continue
      }
      const isLate = now - dueAt > LATE_GRACE_MS
      // However many runs were missed, only one runs now.
      setNextRun(job, isOnce(job) ? null : nextFor(job, now))
      job.startingFor = new Date(dueAt).toISOString()
      if (isLate)
        console.log(
          `[jarn-jobs] ${shortId(job)} "${job.name}" ran late (${reason}): due ${new Date(dueAt).toISOString()}`,
        )
      if (this.#isAtWork(job)) {
        delete job.startingFor
        console.log(`[jarn-jobs] ${shortId(job)} skips a run: the last one still works`)
      } else void this.#runByItself(job, { isDue: true, ...(isLate && { late: { dueAt } }) })
    }
    if (reason !== 'timer')
      for (const job of armed) {
        // The old watch may have ended, as when its disk was ejected.
        this.folders.disarm(job.id)
        this.folders.arm(job)
        void this.folders.sweep(job, true)
      }
    this.#save()
    this.#schedule()
  }

  /** Settles the runs whose tasks have ended. `tasks` is the whole list. */
  onTasks(tasks: readonly BackgroundTask[]): void {
    if (!this.#isOpen) return
    let count = 0
    for (const job of this.#jobs)
      for (const run of job.runs) {
        if (run.status !== 'running') continue
        const task = tasks.find(({ id }) => id === run.taskId)
        const end = endOf(task)
        if (!end) continue
        count++
        endRun(job, run, end)
        this.#report(job, run, end, task?.summary)
      }
    if (count === 0) return
    this.#save()
    this.#schedule()
  }

  /** Goes on with the runs that were cut off when Jarn was closed. */
  async resumeRuns(): Promise<void> {
    const { tasks } = this.#deps
    const runs = this.own().flatMap((job) => job.runs.filter(({ status }) => status === 'running'))
    const running = new Set(runs.map(({ taskId }) => taskId))
    for (const { id, status, execution } of tasks.list())
      if (running.has(id) && status === 'paused' && execution?.interruptedAt)
        await tasks.control(id, 'resume', {}).catch((error) => {
          // The user must look at its card first.
          console.warn('[jarn-jobs] a run could not go on:', messageOf(error))
        })
  }

  /** Deletes what the ended runs found. The jobs stay. */
  eraseResults(): void {
    for (const job of this.own()) {
      for (const run of [...job.runs, job.lastRun]) {
        if (!run || run.status === 'running') continue
        delete run.summary
        delete run.file
      }
      delete job.lastRunWhy
      delete job.offeredGrant
    }
    this.#save()
  }

  /** Returns the job's record. */
  add(fields: ScheduledJob): ScheduledJob {
    const oldestDone = this.#jobs.length >= MAX_JOBS && this.#jobs.find(isDone)
    if (oldestDone) this.remove(oldestDone)
    const job = { ...fields, ...(this.#account && { ownerScope: this.#account }) }
    this.#jobs.push(job)
    this.#save()
    return job
  }

  remove(job: ScheduledJob): void {
    this.folders.disarm(job.id)
    this.#jobs = this.#jobs.filter(({ id }) => id !== job.id)
    this.#dismiss(job.runs)
    this.#save()
    this.#schedule()
  }

  /** Cancels the trial runs that are under way, without a notice. */
  dropTrials(job: ScheduledJob): void {
    const trials = job.runs.filter(({ status, dryRun }) => dryRun && status === 'running')
    job.runs = job.runs.filter((run) => !trials.includes(run))
    delete job.lastRun
    this.#dismiss(trials)
  }

  /** Records a change of the job. */
  changed(job: ScheduledJob): void {
    job.updatedAt = new Date().toISOString()
    this.#save()
    this.#schedule()
  }

  /** Lets the job run by itself from now on. What its folder holds already starts no runs. */
  async goLive(job: ScheduledJob): Promise<void> {
    // Files whose runs failed until the job was paused are still to be done.
    const keepsFiles = job.pausedReason === 'failures'
    const now = Date.now()
    job.confirmed = true
    this.unpause(job)
    job.armedAt = new Date(now).toISOString()
    setNextRun(job, nextFor(job, now))
    if (job.trigger.kind === 'folder') {
      if (!keepsFiles) await this.folders.markPresent(job)
      this.folders.arm(job)
      this.folders.queueSweep(job.id)
    }
    this.changed(job)
  }

  /** Changes when the job runs. Whether it runs by itself stays as it is. */
  reschedule(job: ScheduledJob, trigger: JobTrigger): void {
    // What another folder holds already starts no runs: the next sweep records it.
    if (!isDeepStrictEqual(job.trigger, trigger)) delete job.seen
    job.trigger = trigger
    setNextRun(job, isArmed(job) ? nextFor(job, Date.now()) : null)
    this.folders.disarm(job.id)
    if (isArmed(job) && trigger.kind === 'folder') {
      this.folders.arm(job)
      this.folders.queueSweep(job.id)
    }
    this.changed(job)
  }

  pause(job: ScheduledJob, reason: 'user' | 'failures'): void {
    job.paused = true
    job.pausedReason = reason
    delete job.nextRun
    this.folders.disarm(job.id)
    this.changed(job)
  }

  unpause(job: ScheduledJob): void {
    job.paused = false
    delete job.pausedReason
    job.failures = 0
    this.changed(job)
  }

  /** Returns null when there is no such job. Throws when it may not stand on that rung. */
  async setTrustRung(id: string, rung: TrustRung, paused?: boolean): Promise<ScheduledJob | null> {
    const job = this.own().find((each) => each.id === id)
    if (!job) return null
    if (![1, 2, 3, 4].includes(rung)) throw new Error('Trust rung must be 1, 2, 3, or 4.')
    if (rung > 2 && isConsequentialJob(job))
      throw new Error('Actions involving money or deletion cannot move to Rung 3 or 4.')
    if (rung > 2 && job.standingGrants?.some((grant) => !isStandingGrantAllowed(grant)))
      throw new Error('Standing grants for this job cross the safety floor and cannot move to Rung 3 or 4.')
    // "Asks first" is the later choice, so it ends what the user allowed before.
    if (rung <= 2 && rung !== job.trustRung) delete job.standingGrants
    job.trustRung = rung
    job.askFirst = rung <= 2
    const wasLive = isArmed(job)
    if (paused) this.pause(job, 'user')
    else if ((paused === false || !job.paused) && !wasLive && (job.confirmed || rung >= 2))
      await this.goLive(job)
    else if (paused === false) this.unpause(job)
    else this.changed(job)
    return copyOf(job)
  }

  /** Lets the job's runs do this without a question. Throws, with a message for the user, when it is refused. */
  grantStanding(id: string, grant: JobGrant): StandingGrant {
    const job = this.own().find((each) => each.id === id)
    if (!job) throw new Error('Job not found.')
    const granted = addGrant(job, grant)
    delete job.offeredGrant
    this.changed(job)
    return structuredClone(granted)
  }

  revokeGrants(job: ScheduledJob): void {
    delete job.standingGrants
    this.changed(job)
  }

  /** What a background task may write without a question. A trial run may write nothing by itself. */
  standingGrantsOf(task: Pick<BackgroundTask, 'id' | 'job'>): StandingGrant[] {
    const job = this.own().find(({ id }) => id === task.job?.id)
    const isTrial = task.job?.isTrial || !job?.confirmed
    return isTrial ? [] : structuredClone(job?.standingGrants ?? [])
  }

  /** Call when a background task has written to a connected service with the user's yes. */
  onServiceWrite(task: Pick<BackgroundTask, 'id' | 'job'>, write: ServiceWrite): void {
    const job = this.own().find(({ id }) => id === task.job?.id)
    // An offer that a page shows must not change under the user's click.
    const offered = job && !isOnce(job) && !job.offeredGrant && grantForWrite(job, write)
    if (!offered) return
    job.offeredGrant = offered
    this.changed(job)
  }

  /** Returns the run, or the reason why it did not start. */
  async run(job: ScheduledJob, context: RunContext): Promise<JobRun | string> {
    const { tasks, notify } = this.#deps
    const { dryRun, file } = context
    if (isReminderJob(job)) {
      notify(reminderNotice(job))
      return addRun(job, { status: 'completed', dryRun }).run
    }
    try {
      const { id } = await tasks.start(runInput(job, context))
      const { run, dropped } = addRun(job, { taskId: id, status: 'running', dryRun, ...(file && { file }) })
      for (const { taskId } of dropped) if (taskId) tasks.dismiss(taskId)
      this.#save()
      // A short task may have ended before its run was recorded.
      this.onTasks(tasks.list())
      return run
    } catch (error) {
      console.warn(`[jarn-jobs] ${shortId(job)} could not start a run:`, messageOf(error))
      return messageOf(error)
    }
  }

  dispose(): void {
    clearTimeout(this.#timer)
    this.folders.dispose()
    this.#file.close()
    this.#isOpen = false
  }

  /** Jobs that were made signed out belong to the next account that signs in, like the memory of that time. */
  #claimUnowned(): void {
    const unowned = this.#account ? this.#jobs.filter(({ ownerScope }) => ownerScope === undefined) : []
    for (const job of unowned) job.ownerScope = this.#account
    if (unowned.length > 0) this.#save()
  }

  #save(): void {
    if (this.#isOpen) this.isSaved = this.#file.write(this.#jobs).ok
  }

  /** Sets one timeout for the next run of all jobs. */
  #schedule(): void {
    clearTimeout(this.#timer)
    if (!this.#isOpen) return
    const times = this.own().flatMap((job) => (isArmed(job) && job.nextRun ? Date.parse(job.nextRun) : []))
    if (times.length === 0) return
    const delayMs = clamp(Math.min(...times) - Date.now(), 0, MAX_WAIT_MS)
    this.#timer = setTimeout(() => this.wake('timer'), delayMs).unref()
  }

  /** Whether a task was started for `startingFor`, although its run was not recorded any more. */
  #hasStarted({ id, startingFor = '' }: ScheduledJob): boolean {
    return this.#deps.tasks
      .list()
      .some(({ job, createdAt }) => job?.id === id && Date.parse(createdAt) >= Date.parse(startingFor))
  }

  /** Whether a run of the job is under way. One that waits for the user does not hold up the next. */
  #isAtWork({ runs }: ScheduledJob): boolean {
    const ids = runs.filter(({ status }) => status === 'running').map(({ taskId }) => taskId)
    const isUnderWay = ({ id, status }: BackgroundTask) =>
      ids.includes(id) && (status === 'running' || status === 'queued')
    return ids.length > 0 && this.#deps.tasks.list().some(isUnderWay)
  }

  #dismiss(runs: readonly JobRun[]): void {
    const { tasks } = this.#deps
    for (const { taskId, status } of runs) {
      if (!taskId) continue
      if (status === 'running') tasks.cancel(taskId)
      tasks.dismiss(taskId)
    }
  }

  async #runByItself(job: ScheduledJob, context: Partial<RunContext>): Promise<void> {
    // The time is stored first, because the start of a task takes a moment.
    if (job.startingFor) this.#save()
    const started = await this.run(job, { dryRun: false, ...context })
    if (isReminderJob(job)) await wait(SHOWN_AFTER_MS, undefined, { ref: false })
    delete job.startingFor
    this.#save()
    if (typeof started !== 'string') return
    if (context.file) this.folders.tryAgain(job, context.file, RETRY_MS)
    else if (isOnce(job)) setNextRun(job, Date.now() + RETRY_MS)
    this.#countFailure(job, started)
    this.changed(job)
  }

  /** Tells the user what came of a run. `written` is its whole answer. */
  #report(job: ScheduledJob, run: JobRun, end: RunEnd, written = end.text): void {
    const { homeFolder, knownFolders } = this.#deps
    const proposed = pendingActionOf(run, written, homeFolder, knownFolders)
    const pending = proposed && this.#deps.isBlocked(proposed.to) ? null : proposed
    if (run.dryRun) {
      job.dryRunDone = true
      this.last.touch(job, false)
      this.#tell(job, trialNotice(job, end, pending))
    } else if (run.status === 'failed') this.#countFailure(job, end.why)
    else if (run.status === 'completed') {
      job.failures = 0
      if (pending) {
        const before = [
          ...(job.olderFileActions ?? []),
          ...(job.pendingFileAction ? [job.pendingFileAction] : []),
        ]
        job.olderFileActions = before.filter(({ from }) => from !== pending.from)
        job.pendingFileAction = pending
        this.last.touch(job, false)
      }
      const isSilent = run.file
        ? written.trim().startsWith(OTHER_FILE)
        : !isOnce(job) && normText(written) === normText(NOTHING_TO_TELL)
      if (!isSilent)
        this.#tell(job, pending ? fileActionNotice(job, pending) : resultNotice(job, run, end.text))
    }
  }

  #countFailure(job: ScheduledJob, reason: string): void {
    job.failures++
    const isPausedNow = job.failures >= MAX_CONSECUTIVE_FAILURES && !job.paused
    if (isPausedNow) {
      this.pause(job, 'failures')
      console.log(`[jarn-jobs] ${shortId(job)} "${job.name}" paused after ${job.failures} failures`)
    }
    this.#tell(job, isPausedNow ? pausedNotice(job) : failureNotice(job, reason))
  }

  #tell(job: ScheduledJob, notice: JobNotice): void {
    if (notice.why) job.lastRunWhy = notice.why
    // Another account may have signed in during the run.
    if (this.own().includes(job)) this.#deps.notify(notice)
  }
}

function nextFor({ trigger, armedAt, runs }: ScheduledJob, now: number): number | null {
  if (trigger.kind === 'folder') return null
  if (trigger.schedule.kind === 'once')
    // Its time may have passed while the job was paused.
    return runs.length > 0 ? null : Math.max(now, Date.parse(trigger.schedule.at))
  return nextRunAfter(trigger.schedule, now, armedAt ? Date.parse(armedAt) : now)
}

/** Works out the next run anew, because the clock may have been set back or the time zone changed since. */
function renewNextRun(job: ScheduledJob, now: number): void {
  if (job.armedAt && Date.parse(job.armedAt) > now) job.armedAt = new Date(now).toISOString()
  // A clock that is only corrected by some minutes must not repeat a run.
  const ranAt = Date.parse(job.lastRun?.startedAt ?? '')
  const isCorrection = ranAt > now && ranAt - now < MAX_CORRECTION_MS
  const next = nextFor(job, isCorrection ? ranAt : now)
  const planned = Date.parse(job.nextRun ?? '')
  if (next === null || !(next - planned > SKIPPED_RUN_MS)) setNextRun(job, next)
}

/** A stored schedule may be damaged, and then has no next run. */
function setNextRun(job: ScheduledJob, at: number | null): void {
  if (at !== null && Number.isFinite(at)) job.nextRun = new Date(at).toISOString()
  else delete job.nextRun
}
