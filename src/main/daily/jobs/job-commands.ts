import { randomUUID } from 'node:crypto'
import { basename, dirname } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { taskDisplayTitle } from '../../../shared/asks/display-title.ts'
import { describeTrigger, isConsequentialJob, type JobTrigger } from '../../../shared/daily/job-wording.ts'
import {
  isReminderJob,
  type JobAct,
  type JobCommand,
  type JobCommandResult,
  type JobDraft,
  type JobRefKind,
  type ScheduledJob,
} from '../../../shared/daily/scheduled-job.ts'
import { nextRunAfter } from '../../../shared/daily/schedules/next-run.ts'
import { UNSAVED_LINE } from '../../../shared/daily/unsaved.ts'
import { standingActionWords } from '../../../shared/loop/standing-grant.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { findJobs, isCalled, jobWords } from './find-jobs.ts'
import { moveWithoutOverwrite } from './folders/file-changes.ts'
import { resolveFolder } from './folders/job-folder.ts'
import { createdLine, fileActionLine, listLine, nextRunLine, withoutTrialLine } from './job-lines.ts'
import { copyOf, isArmed, isOnce, type JobStore, type JobStoreDeps, MAX_JOBS } from './job-store.ts'

const MAX_ASK_CHARS = 1000
const BLOCKED_LINE = 'You blocked that folder for Jarn, so I leave it alone.'

interface JobCommandsDeps extends Pick<JobStoreDeps, 'homeFolder' | 'knownFolders' | 'isBlocked'> {
  /** Deletes what the runs of a job have found. */
  eraseResults(jobId: string): Promise<void>
}

type Told = Pick<JobCommandResult, 'ok' | 'line'>

/** The trigger as the user gave it. */
const givenTrigger = (trigger: JobTrigger): JobTrigger =>
  trigger.kind === 'folder' ? { ...trigger, path: undefined } : trigger

/** Carries out what the user wants of their jobs, and words the answers. */
export function createJobCommands(
  store: JobStore,
  { homeFolder, knownFolders, isBlocked, eraseResults }: JobCommandsDeps,
) {
  const { last } = store
  const withUnsaved = <Reply extends Told>(reply: Reply): Reply =>
    reply.ok && !store.isSaved ? { ...reply, line: `${reply.line} ${UNSAVED_LINE}` } : reply

  async function create(draft: JobDraft): Promise<Told & { job?: ScheduledJob }> {
    const { askFirst = false, surface, isPlanned, movesLast } = draft
    const now = Date.now()
    const ask = draft.ask.trim()
    if (!ask || ask.length > MAX_ASK_CHARS)
      return { ok: false, line: 'Tell me what the job should do, in a sentence.' }
    let { trigger } = draft
    if (trigger.kind === 'folder') {
      const path = resolveFolder(trigger.folder, homeFolder, knownFolders)
      if (!path)
        return {
          ok: false,
          line: `I couldn't find a folder called ${trigger.folder}. Tell me its full path.`,
        }
      if (isBlocked(path)) return { ok: false, line: BLOCKED_LINE }
      trigger = { ...trigger, path }
    } else if (nextRunAfter(trigger.schedule, now) === null)
      return {
        ok: false,
        line: "I couldn't work out when that should run. Try something like every weekday at 9.",
      }

    const hasAsk = (job: ScheduledJob) => job.ask.toLowerCase() === ask.toLowerCase()
    const movable = movesLast ? store.own().filter((job) => mayMove(job, trigger)) : []
    const latest = movable.find(({ id }) => id === last.id)
    // The user may have named another job than the last one.
    const moved = latest && hasAsk(latest) ? latest : (movable.find(hasAsk) ?? latest)
    if (moved) {
      store.reschedule(moved, trigger)
      last.touch(moved, true)
      return {
        ok: true,
        line: `Okay. "${moved.name}" now runs ${describeTrigger(trigger, now)}.`,
        job: moved,
      }
    }

    const known = store
      .own()
      .find((job) => hasAsk(job) && isDeepStrictEqual(givenTrigger(job.trigger), givenTrigger(trigger)))
    if (known) {
      last.touch(known, true)
      const line = `You already have that job: "${known.name}", ${describeTrigger(known.trigger, now)}. I kept the one you have.`
      return { ok: true, line, job: known }
    }
    if (store.isFull)
      return { ok: false, line: `You have ${MAX_JOBS} jobs, the most I keep. Delete one first.` }

    // Neither needs a trial run: a single run is what the user wants, and a reminder changes nothing.
    const isPlain = isOnce({ trigger }) || isReminderJob({ ask })
    const at = new Date(now).toISOString()
    const title = taskDisplayTitle(ask)
    const job = store.add({
      id: randomUUID(),
      name: store.own().some((job) => job.name === title)
        ? `${title} ${describeTrigger(trigger, now)}`
        : title,
      ask,
      trigger,
      createdAt: at,
      updatedAt: at,
      runs: [],
      failures: 0,
      paused: false,
      dryRunDone: isPlain,
      confirmed: isPlain,
      askFirst,
      trustRung: isPlain ? (askFirst ? 2 : 3) : 1,
      ...(surface && { surface }),
      ...(isPlanned && { isPlanned }),
    })
    last.touch(job, true)
    if (isPlain) await store.goLive(job)
    else if (typeof (await startRun(job)) === 'string')
      return { ok: true, line: withoutTrialLine(job, now), job }
    return { ok: true, line: createdLine(job, now), job }
  }

  /** Whether the job still runs as often with the other time. */
  const mayMove = (job: ScheduledJob, trigger: JobTrigger): boolean =>
    job.trigger.kind === 'clock' &&
    trigger.kind === 'clock' &&
    isOnce(job) === isOnce({ trigger }) &&
    !(isOnce(job) && job.runs.length > 0)

  /** A folder job works on the newest file that is there. */
  async function startRun(job: ScheduledJob) {
    const file = await store.folders.newestMatching(job)
    return store.run(job, { dryRun: !job.confirmed, ...(file && { file }) })
  }

  function resolve(ref: string, kind: JobRefKind): ScheduledJob | undefined {
    const jobs = store.own()
    if (jobWords(ref).length > 0) {
      const found = findJobs(jobs, ref)
      return found.length === 1 ? found[0] : undefined
    }
    const touched = jobs.find(({ id }) => id === last.id)
    if (kind === 'confirm') {
      const isWaiting = ({ confirmed, dryRunDone }: ScheduledJob) => !confirmed && dryRunDone
      return touched && !touched.confirmed ? touched : jobs.findLast(isWaiting)
    }
    if (kind === 'apply') {
      if (touched?.pendingFileAction) return touched
      const proposedAt = (job: ScheduledJob) => job.pendingFileAction?.at ?? ''
      return jobs.filter(proposedAt).sort((a, b) => proposedAt(b).localeCompare(proposedAt(a)))[0]
    }
    return touched ?? (kind !== 'delete' && jobs.length === 1 ? jobs[0] : undefined)
  }

  const withNextRun = (line: string, job: ScheduledJob): Told => ({
    ok: true,
    line: `${line} ${nextRunLine(job, Date.now())}`.trim(),
  })

  const ACTS: Record<JobAct, (job: ScheduledJob) => Told | Promise<Told>> = {
    pause(job) {
      const { name } = job
      if (job.paused) return { ok: true, line: `"${name}" is already paused.` }
      store.pause(job, 'user')
      return { ok: true, line: `Paused "${name}". Say "resume the ${name} job" to turn it back on.` }
    },

    async resume(job) {
      const { name } = job
      if (!job.paused) return { ok: true, line: `"${name}" is already on.` }
      if (job.confirmed) {
        await store.goLive(job)
        return withNextRun(`Resumed "${name}".`, job)
      }
      store.unpause(job)
      return {
        ok: true,
        line: `"${name}" is unpaused, and still waits for you to keep it after its trial run.`,
      }
    },

    delete(job) {
      store.remove(job)
      return { ok: true, line: `Deleted "${job.name}".` }
    },

    async confirm(job) {
      const { name } = job
      if (isArmed(job)) return withNextRun(`"${name}" is already on.`, job)
      if (!job.dryRunDone) {
        const isNew = job.lastRun?.status !== 'running'
        if (isNew && typeof (await startRun(job)) === 'string')
          return { ok: false, line: `I couldn't start the trial run for "${name}" right now.` }
        const line = `The trial run for "${name}" ${isNew ? 'starts now' : 'is still going'}. I'll tell you what it found, then you can keep it.`
        return { ok: true, line }
      }
      if ((job.trustRung ?? 1) === 1) job.trustRung = job.askFirst || isConsequentialJob(job) ? 2 : 3
      if (job.trustRung === 2) job.askFirst = true
      await store.goLive(job)
      return withNextRun(`Kept. "${name}" is live.`, job)
    },

    async run(job) {
      if (typeof (await startRun(job)) === 'string')
        return { ok: false, line: `I couldn't start "${job.name}" right now.` }
      if (isOnce(job)) {
        // It has now run in place of its time.
        delete job.nextRun
        store.changed(job)
      }
      return { ok: true, line: `Running "${job.name}" now in the background.` }
    },

    allow(job) {
      const { id, name, offeredGrant: offered } = job
      if (!offered) return { ok: false, line: `"${name}" has nothing to allow.` }
      try {
        store.grantStanding(id, offered)
      } catch (error) {
        return { ok: false, line: messageOf(error) }
      }
      return {
        ok: true,
        line: `In "${name}", Jarn no longer asks before it ${standingActionWords(offered)}.`,
      }
    },

    ask(job) {
      store.revokeGrants(job)
      return { ok: true, line: `In "${job.name}", Jarn asks again before it changes or sends anything.` }
    },

    async apply(job) {
      const { pendingFileAction: pending } = job
      if (!pending) return { ok: false, line: `"${job.name}" has no change waiting for you.` }
      const { kind, from, to } = pending
      if (isBlocked(from) || isBlocked(to)) return { ok: false, line: BLOCKED_LINE }
      let outcome: Awaited<ReturnType<typeof moveWithoutOverwrite>>
      try {
        outcome = await moveWithoutOverwrite(from, to)
      } catch (error) {
        return { ok: false, line: `I couldn't ${kind} it: ${messageOf(error)}` }
      }
      // One that cannot be done now waits behind the others.
      const rest = [...(outcome === 'taken' ? [pending] : []), ...(job.olderFileActions ?? [])]
      const next = rest.pop()
      job.pendingFileAction = next
      job.olderFileActions = rest
      if (outcome === 'moved' && kind === 'rename') await store.folders.markFile(store.own(), to)
      store.changed(job)
      const newName = basename(to) === basename(from) ? '' : ` as ${basename(to)}`
      const done =
        kind === 'rename' ? `Renamed it to ${basename(to)}.` : `Moved it to ${dirname(to)}${newName}.`
      const line = {
        moved: done,
        taken: `There's already a file called ${basename(to)} there, so I didn't overwrite it.`,
        gone: `${basename(from)} isn't there any more, so I left it.`,
      }[outcome]
      return {
        ok: outcome === 'moved',
        line: next && next !== pending ? `${line} ${fileActionLine(next)}` : line,
      }
    },
  }

  async function steer(kind: JobRefKind, ref: string, withResults?: boolean): Promise<JobCommandResult> {
    const job = resolve(ref, kind)
    // "My morning routine" may be something else than the one job that runs in the morning.
    if (job && kind === 'delete' && jobWords(ref).length > 0 && !isCalled(job, ref))
      return {
        ok: false,
        handled: true,
        line: `Do you mean "${job.name}"? Then say "delete the ${job.name} job".`,
      }
    if (job) return act(kind, job, withResults)
    const tied = findJobs(store.own(), ref)
    if (tied.length < 2) return { ok: false, handled: false, line: '' }
    last.listed()
    const names = tied.map(({ name }) => `"${name}"`).join(' or ')
    return { ok: false, handled: true, line: `Which one? ${names}.` }
  }

  async function act(kind: JobAct, job: ScheduledJob, withResults = false): Promise<JobCommandResult> {
    last.touch(job, true)
    const told = await ACTS[kind](job)
    if (told.ok && withResults) await eraseResults(job.id)
    return withUnsaved({ ...told, handled: true, job: copyOf(job) })
  }

  return async function command(wanted: JobCommand): Promise<JobCommandResult> {
    if (wanted.kind === 'create') {
      const { job, ...told } = await create(wanted.draft)
      return withUnsaved({ ...told, handled: true, ...(job && { job: copyOf(job) }) })
    }
    if (wanted.kind === 'list') {
      const [job, ...others] = store.own()
      if (job && others.length === 0) last.touch(job, true)
      else last.listed()
      return { ok: true, handled: true, line: listLine(store.own(), Date.now()), jobs: store.list() }
    }
    if ('ref' in wanted) return steer(wanted.kind, wanted.ref, wanted.withResults)
    const job = store.own().find(({ id }) => id === wanted.jobId)
    return job ? act(wanted.kind, job, wanted.withResults) : { ok: false, handled: false, line: '' }
  }
}

export type CommandJobs = ReturnType<typeof createJobCommands>
