/*
 * Turns a structured command about the user's jobs into changes in the job store and a line that
 * answers it. A new or changed job goes through create, which checks the task and trigger before
 * it touches the store; other wishes find their job by words or by id and then pass through act to
 * a handler in ACTS. The paths share the store and its record of the job last talked about, which
 * lets a later "keep it" find its job without a name. Handlers work on the stored job itself,
 * while replies carry a copy.
 */
import { randomUUID } from 'node:crypto'
import { basename, dirname } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { taskDisplayTitle } from '../../../shared/asks/display-title.ts'
import { describeTrigger, isConsequentialJob, type JobTrigger } from '../../../shared/daily/job-wording.ts'
import { isJobOfPreset, ROUTINE_PRESETS } from '../../../shared/daily/routine-presets.ts'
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
import { trimChars } from '../../../shared/util/trim-chars.ts'
import { findJobs, isCalled, jobWords } from './find-jobs.ts'
import { moveWithoutOverwrite } from './folders/file-changes.ts'
import { resolveFolder } from './folders/job-folder.ts'
import { createdLine, fileActionLine, listLine, nextRunLine, withoutTrialLine } from './job-lines.ts'
import { copyOf, isArmed, isOnce, type JobStore, type JobStoreDeps, MAX_JOBS } from './job-store.ts'

/**
 * Counted after trimming: a task of 1000 characters passes and one of 1001 is refused.
 */
const MAX_ASK_CHARS = 1000
const BLOCKED_LINE = 'You blocked that folder for Jarn, so I leave it alone.'

interface JobCommandsDeps extends Pick<JobStoreDeps, 'homeFolder' | 'knownFolders' | 'isBlocked'> {
  /** Deletes what the runs of a job have found. */
  eraseResults(jobId: string): Promise<void>
}

/**
 * What a handler has to say. The entry points add whether the command was handled and the job it
 * concerned.
 */
type Told = Pick<JobCommandResult, 'ok' | 'line'>

/** The trigger as the user gave it. */
const givenTrigger = (trigger: JobTrigger): JobTrigger =>
  trigger.kind === 'folder' ? { ...trigger, path: undefined } : trigger
/**
 * A stored folder trigger carries the path it resolved to, a fresh draft may not. Both sides get
 * the key with undefined, because a strict comparison tells a missing key from an undefined one.
 */
const isSameTrigger = (one: JobTrigger, other: JobTrigger) =>
  isDeepStrictEqual(givenTrigger(one), givenTrigger(other))

type Work = Pick<ScheduledJob, 'ask' | 'trigger'>

/** A single run is what the user wants, and a reminder changes nothing. Any other job has a trial run. */
const needsNoTrial = (job: Work): boolean => isOnce(job) || isReminderJob(job)

/** What holds for a job until its first run. */
function untried(job: Work, askFirst: boolean) {
  // A reminder starts kept, on rung 3, or on rung 2 with askFirst. A weekday routine starts on
  // rung 1, unconfirmed and with its trial still to come.
  const isKept = needsNoTrial(job)
  return {
    failures: 0,
    paused: false,
    dryRunDone: isKept,
    confirmed: isKept,
    trustRung: isKept ? (askFirst ? 2 : 3) : 1,
  } as const
}

/**
 * Makes "Summarize my email." and "summarize my email" the same task, so a change of case or
 * closing punctuation does not count as a new one.
 */
const plainTask = (text: string) => trimChars(text.toLowerCase(), ' .!?"“”')
const isSameTask = (one: string, other: string) => plainTask(one) === plainTask(other)

/** Carries out what the user wants of their jobs, and words the answers. */
export function createJobCommands(
  store: JobStore,
  { homeFolder, knownFolders, isBlocked, eraseResults }: JobCommandsDeps,
) {
  const { last } = store
  // A reply that is not ok stays as it is; the warning is added just where the user would
  // otherwise take the change as kept.
  const withUnsaved = <Reply extends Told>(reply: Reply): Reply =>
    reply.ok && !store.isSaved ? { ...reply, line: `${reply.line} ${UNSAVED_LINE}` } : reply

  // Makes a new job, or alters the one whose id stands in changes. The order of the checks
  // matters: task and trigger are validated first, then a change is handed on, then a duplicate is
  // looked for, and the limit on jobs comes last.
  async function create(draft: JobDraft): Promise<Told & { job?: ScheduledJob }> {
    const { askFirst = false, surface, isPlanned, changes } = draft
    const now = Date.now()
    const changed = store.own().find(({ id }) => id === changes)
    if (changes && !changed) return { ok: false, line: 'That job is gone, so nothing was changed.' }
    // A plan for another time may name the job in place of its task, of which the name can lack a part.
    const ask =
      changed && !isSameTrigger(draft.trigger, changed.trigger) && isSameTask(draft.ask, changed.name)
        ? changed.ask
        : draft.ask.trim()
    if (!ask || ask.length > MAX_ASK_CHARS)
      return { ok: false, line: 'Tell me what the job should do, in a sentence.' }
    let { trigger } = draft
    if (trigger.kind === 'folder') {
      // The path has to be known before the block check, which works on paths and not on the name
      // the user said.
      const path = resolveFolder(trigger.folder, homeFolder, knownFolders)
      if (!path)
        return {
          ok: false,
          line: `I couldn't find a folder called ${trigger.folder}. Tell me its full path.`,
        }
      if (isBlocked(path)) return { ok: false, line: BLOCKED_LINE }
      // A new object, so the caller's draft keeps the trigger it came with.
      trigger = { ...trigger, path }
    } else if (nextRunAfter(trigger.schedule, now) === null)
      return {
        ok: false,
        line: "I couldn't work out when that should run. Try something like every weekday at 9.",
      }

    // A single run takes the place of no routine, and of no run that has been.
    if (changed && (!isOnce({ trigger }) || (isOnce(changed) && changed.runs.length === 0)))
      return change(changed, { ask, trigger })

    // Also reached when a single run was asked for in place of a routine: the weekday job stays,
    // and "tomorrow at 3" becomes a job of its own beside it.
    const known = store
      .own()
      .find((job) => job.ask.toLowerCase() === ask.toLowerCase() && isSameTrigger(job.trigger, trigger))
    if (known) {
      // The job that was kept becomes the one last talked about, just as a new one would, so a
      // follow-up finds it.
      last.touch(known, true)
      const line = `You already have that job: "${known.name}", ${describeTrigger(known.trigger, now)}. I kept the one you have.`
      return { ok: true, line, job: known }
    }
    // Checked this late so that a user at the limit can still change a job or be told of one they
    // have.
    if (store.isFull)
      return { ok: false, line: `You have ${MAX_JOBS} jobs, the most I keep. Delete one first.` }

    const at = new Date(now).toISOString()
    const job = store.add({
      id: randomUUID(),
      name: nameFor({ ask, trigger }),
      ask,
      trigger,
      createdAt: at,
      updatedAt: at,
      runs: [],
      askFirst,
      ...untried({ ask, trigger }, askFirst),
      ...(surface && { surface }),
      ...(isPlanned && { isPlanned }),
    })
    return begin(job)
  }

  // The id leaves the job itself out of the search, so a job being changed does not clash with its
  // own name. When another job holds the title, the trigger's words are added to it.
  function nameFor({ ask, trigger }: Work, id?: string): string {
    const title = taskDisplayTitle(ask)
    const isTaken = store.own().some((job) => job.id !== id && job.name === title)
    return isTaken ? `${title} ${describeTrigger(trigger, Date.now())}` : title
  }

  // Sends a kept job live and gives any other its trial run. A trial that cannot start is still an
  // ok reply, because the job exists and can be run later.
  async function begin(job: ScheduledJob): Promise<Told & { job: ScheduledJob }> {
    const now = Date.now()
    last.touch(job, true)
    if (job.confirmed) await store.goLive(job)
    else if (typeof (await startRun(job)) === 'string')
      return { ok: true, line: withoutTrialLine(job, now), job }
    return { ok: true, line: createdLine(job, now), job }
  }

  /** Gives the job another time, task or both. A job that the user has kept stays on. */
  async function change(job: ScheduledJob, { ask, trigger }: Work): Promise<Told & { job: ScheduledJob }> {
    // When this is false the stored wording stays, even if the new one differs in case or closing
    // punctuation.
    const isNewTask = !isSameTask(ask, job.ask)
    // Has to be worked out before giveTask alters the job. A kept routine with a new task stays
    // kept; a kept single run that becomes weekly needs a trial, unless it is a reminder. A job
    // not yet kept starts over for a new task but not for a new time.
    const startsOver = job.confirmed ? needsNoTrial(job) && !needsNoTrial({ ask, trigger }) : isNewTask
    // Comes before untried, which reads askFirst: giveTask may have just switched it on for a task
    // with consequences.
    if (isNewTask) giveTask(job, { ask, trigger })
    if (startsOver) {
      store.dropTrials(job)
      Object.assign(job, untried({ ask, trigger }, job.askFirst))
    }
    // Comes before begin, whose answer takes the trigger from the job.
    store.reschedule(job, trigger)
    if (startsOver) return begin(job)
    last.touch(job, true)
    const now = Date.now()
    const movedLine = job.confirmed
      ? `Okay. "${job.name}" now runs ${describeTrigger(trigger, now)}.`
      : `Okay. Say "keep it" to let "${job.name}" run ${describeTrigger(trigger, now)}.`
    // A new task gets this far just for a kept job, since one not yet kept has started over above.
    // The created line therefore promises no trial run here.
    const line = isNewTask ? createdLine(job, now) : movedLine
    return { ok: true, line: job.paused ? `${line} It is still paused.` : line, job }
  }

  /** What the user allowed was meant for the old task. */
  function giveTask(job: ScheduledJob, work: Work): void {
    // Looked up while the job still has its old name and task, since the match is made on the job
    // as it stands. The id then keeps the link after both are replaced.
    const preset = ROUTINE_PRESETS.find((each) => isJobOfPreset(each, job))
    if (preset) job.presetId = preset.id
    job.name = nameFor(work, job.id)
    job.ask = work.ask
    // The planner wrote it.
    job.isPlanned = true
    delete job.standingGrants
    delete job.offeredGrant
    // Judged after the new task is in place. A job that passes this point must ask first, and its
    // rung is capped: 3 becomes 2, while 1 or an unset rung stays.
    if (!isConsequentialJob(job)) return
    job.askFirst = true
    if ((job.trustRung ?? 1) > 2) job.trustRung = 2
  }

  /** A folder job works on the newest file that is there. */
  async function startRun(job: ScheduledJob) {
    // A job that is not confirmed runs dry, whoever starts it. Callers take a string result to
    // mean that no run began.
    const file = await store.folders.newestMatching(job)
    return store.run(job, { dryRun: !job.confirmed, ...(file && { file }) })
  }

  // Words in the reference must fit exactly one job; with several fits the answer is undefined and
  // steer asks which is meant. Without words, the kind of command and the job last talked about
  // decide.
  function resolve(ref: string, kind: JobRefKind): ScheduledJob | undefined {
    const jobs = store.own()
    if (jobWords(ref).length > 0) {
      const found = findJobs(jobs, ref)
      return found.length === 1 ? found[0] : undefined
    }
    const touched = jobs.find(({ id }) => id === last.id)
    // A job last talked about that is not yet kept wins, even with its trial unfinished. Otherwise
    // it is the last in the list whose trial is done, so "keep it" does not fall on a job that is
    // already kept.
    if (kind === 'confirm') {
      const isWaiting = ({ confirmed, dryRunDone }: ScheduledJob) => !confirmed && dryRunDone
      return touched && !touched.confirmed ? touched : jobs.findLast(isWaiting)
    }
    // Prefers the job last talked about, then the newest proposal. Jobs without one yield an empty
    // string and are filtered out before the sort.
    if (kind === 'apply') {
      if (touched?.pendingFileAction) return touched
      const proposedAt = (job: ScheduledJob) => job.pendingFileAction?.at ?? ''
      return jobs.filter(proposedAt).sort((a, b) => proposedAt(b).localeCompare(proposedAt(a)))[0]
    }
    // Being the sole job is enough for the other commands but not for a deletion, which needs
    // words or a job just talked about.
    return touched ?? (kind !== 'delete' && jobs.length === 1 ? jobs[0] : undefined)
  }

  // Trimmed because the next-run line is empty for a clock job that has no next run.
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
      // A paused job that was not yet kept must not go live here; it is just unpaused and still
      // needs the user's yes.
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

    // Depends on how far the job is: one already armed just says so, one without a finished trial
    // gets its trial, and one with a finished trial goes live.
    async confirm(job) {
      const { name } = job
      if (isArmed(job)) return withNextRun(`"${name}" is already on.`, job)
      if (!job.dryRunDone) {
        // While a trial is still running, no second one is started and the answer says it is still
        // going.
        const isNew = job.lastRun?.status !== 'running'
        if (isNew && typeof (await startRun(job)) === 'string')
          return { ok: false, line: `I couldn't start the trial run for "${name}" right now.` }
        const line = `The trial run for "${name}" ${isNew ? 'starts now' : 'is still going'}. I'll tell you what it found, then you can keep it.`
        return { ok: true, line }
      }
      // Leaves rung 1 once the user has kept the job: to 2 when it asks first or has consequences,
      // otherwise to 3. Rung 2 then forces askFirst, so the two fields agree before the job goes
      // live.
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
        // The store may refuse by throwing. The message goes to the user as the answer, so it has
        // to read as one.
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
      // Asked again at this moment, for both ends of the move, because the proposal may be older
      // than the block.
      if (isBlocked(from) || isBlocked(to)) return { ok: false, line: BLOCKED_LINE }
      let outcome: Awaited<ReturnType<typeof moveWithoutOverwrite>>
      try {
        outcome = await moveWithoutOverwrite(from, to)
      } catch (error) {
        return { ok: false, line: `I couldn't ${kind} it: ${messageOf(error)}` }
      }
      // One that cannot be done now waits behind the others.
      const rest = [...(outcome === 'taken' ? [pending] : []), ...(job.olderFileActions ?? [])]
      // Takes the newest from the end. With older [a, b] and p pending, a taken name gives [p, a,
      // b], so b is next and [p, a] wait; after a move or a missing file p is dropped and b is
      // next. With no older ones, a taken p stays pending.
      const next = rest.pop()
      job.pendingFileAction = next
      job.olderFileActions = rest
      if (outcome === 'moved' && kind === 'rename') await store.folders.markFile(store.own(), to)
      store.changed(job)
      // Moving x.pdf under the same name says just the folder; a move that also renames it adds
      // "as y.pdf".
      const newName = basename(to) === basename(from) ? '' : ` as ${basename(to)}`
      const done =
        kind === 'rename' ? `Renamed it to ${basename(to)}.` : `Moved it to ${dirname(to)}${newName}.`
      const line = {
        moved: done,
        taken: `There's already a file called ${basename(to)} there, so I didn't overwrite it.`,
        gone: `${basename(from)} isn't there any more, so I left it.`,
      }[outcome]
      // The next proposal is offered unless it is the one that has just failed, which would ask
      // the user for the same thing again.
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
    // An empty line with handled false tells the caller that no job was meant, so no answer is
    // given here.
    if (tied.length < 2) return { ok: false, handled: false, line: '' }
    last.listed()
    const names = tied.map(({ name }) => `"${name}"`).join(' or ')
    return { ok: false, handled: true, line: `Which one? ${names}.` }
  }

  async function act(kind: JobAct, job: ScheduledJob, withResults = false): Promise<JobCommandResult> {
    // Noted before the handler runs, so the job counts as the one talked about even when the
    // handler refuses.
    last.touch(job, true)
    const told = await ACTS[kind](job)
    // Results go after the handler has succeeded. For a deletion the id still comes from the
    // object in hand, although the store has removed the job.
    if (told.ok && withResults) await eraseResults(job.id)
    return withUnsaved({ ...told, handled: true, job: copyOf(job) })
  }

  return async function command(wanted: JobCommand): Promise<JobCommandResult> {
    if (wanted.kind === 'create') {
      // Takes the stored job out of the reply and puts a copy in its place, so a caller cannot
      // alter the store through it.
      const { job, ...told } = await create(wanted.draft)
      return withUnsaved({ ...told, handled: true, ...(job && { job: copyOf(job) }) })
    }
    if (wanted.kind === 'list') {
      // With a single job in the list, a following "pause it" can mean just that one, so it is
      // noted as talked about.
      const [job, ...others] = store.own()
      if (job && others.length === 0) last.touch(job, true)
      else last.listed()
      return { ok: true, handled: true, line: listLine(store.own(), Date.now()), jobs: store.list() }
    }
    if ('ref' in wanted) return steer(wanted.kind, wanted.ref, wanted.withResults)
    // A command by id skips the matching of words, and with it the question before a deletion.
    const job = store.own().find(({ id }) => id === wanted.jobId)
    return job ? act(wanted.kind, job, wanted.withResults) : { ok: false, handled: false, line: '' }
  }
}

export type CommandJobs = ReturnType<typeof createJobCommands>
