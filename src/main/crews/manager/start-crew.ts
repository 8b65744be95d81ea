/*
 * Checks an ask, registers a crew for it, and has the lead plan it. A plan with several parts gets
 * a project copy and workers, and the scheduler starts them; a goal that does not split becomes
 * one background task. The crew's state lives in the shared `LiveCrew`, which a stop or a shutdown
 * can change while this code waits. That is why the flags are read again after the long waits.
 * Callers get copies of the run.
 */
import { randomUUID } from 'node:crypto'
import { realpath, stat } from 'node:fs/promises'
import { basename, isAbsolute } from 'node:path'
import { CREW_GOAL_MAX, type CrewStartInput, type CrewStartResult } from '../../../shared/crews/controls.ts'
import { type CrewRun, type CrewWorker, isCrewActive, isSettled } from '../../../shared/crews/crew.ts'
import { browserFallbackLine, crewAckLine, crewUnshownLine } from '../../../shared/crews/lines.ts'
import type { CrewPlan } from '../../../shared/crews/plan.ts'
import { backgroundAckLine } from '../../../shared/speech/tasks/start-lines.ts'
import { CREW_LIMITS } from '../../../shared/tasks/concurrency.ts'
import type { CrewSurface } from '../../../shared/tasks/task.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { listWords } from '../../../shared/util/words.ts'
import { type CrewCapabilities, measureCrewCapabilities } from '../plan/capabilities.ts'
import type { LeadTurn } from '../plan/lead-turn.ts'
import { planTurn } from '../plan/plan-turn.ts'
import { type LiveCrew, newLiveCrew, shortId, writerHolder, writerLeaseOf } from '../record/live-crew.ts'
import { CREW_RUNAWAY_COST_USD } from '../schedule/crew-budget.ts'
import type { Parking } from '../schedule/parking.ts'
import { type Scheduler, STOPPED_BEFORE_START } from '../schedule/scheduler.ts'
import type { CrewManagerDeps } from './deps.ts'

/**
 * The number in this text is fixed, while `start` checks against `CREW_GOAL_MAX`, so change both
 * together.
 */
const UNCLEAR = 'Tell me which project and what the Jarns should do, in under 4,000 characters.'
const BUSY = 'A crew of Jarns is already working. Stop it or let it finish, then ask again.'
const SHUTTING_DOWN = 'Jarn is shutting down.'
const NO_FOLDER = 'I could not find that project folder.'
const SIGNED_OUT = 'Sign in to Jarn to start several Jarns at once.'
const STOPPED = 'Stopped before the Jarns started.'
const CREW_NOT_SPLIT_SAFELY_LINE =
  'I could not divide this safely among several Jarns, so one Jarn is working on it as a background task.'

interface StartDeps
  extends Pick<
    CrewManagerDeps,
    'accountId' | 'tasks' | 'workspaces' | 'leases' | 'browsers' | 'simulator' | 'unshown' | 'projectOverview'
  > {
  leadTurn: LeadTurn
  parking: Parking
  scheduler: Scheduler
  crews(): readonly LiveCrew[]
  register(live: LiveCrew): void
  teardown(live: LiveCrew): Promise<void>
  changed(live: LiveCrew): void
  isDisposed(): boolean
}

/**
 * Resolves links to the real path. A missing path, a file or a failed lookup gives null.
 */
async function folderOf(path: string): Promise<string | null> {
  const real = await realpath(path).catch(() => null)
  return real && (await stat(real).catch(() => null))?.isDirectory() ? real : null
}

/**
 * The run begins in planning, without workers. The account is left out when there is none, and the
 * root folder, which has no base name, uses its path as the project name.
 */
function newRun({ goal, source }: CrewStartInput, projectPath: string, account?: string): CrewRun {
  const at = new Date().toISOString()
  return {
    id: randomUUID(),
    goal,
    projectPath,
    projectName: basename(projectPath) || projectPath,
    status: 'planning',
    createdAt: at,
    updatedAt: at,
    source,
    workers: [],
    costUsd: 0,
    budgetUsd: CREW_RUNAWAY_COST_USD,
    ...(account && { account }),
  }
}

/**
 * Workers keep the plan's order and all begin as waiting. `browserMode` stays unset for a worker
 * that asks for no browser, or when none is available.
 */
function newWorkers({ workers }: CrewPlan, { browser }: CrewCapabilities, isUnshown: boolean): CrewWorker[] {
  return workers.map(({ id, label, role, surfaces }) => {
    const worker: CrewWorker = {
      id,
      label,
      role,
      surfaces: surfaces as CrewSurface[],
      state: 'waiting',
      costUsd: 0,
      artifacts: [],
      skipped: [],
    }
    if (!surfaces.includes('browser') || browser.mode === 'none') return worker
    // No window of a worker may open on a shared screen.
    worker.browserMode = isUnshown ? 'headless' : browser.mode
    // The reason is kept only when the browser itself forced headless mode. In an unshown crew the
    // hidden screen is the cause, and the acknowledgement says so.
    if (!isUnshown && browser.mode === 'headless') worker.fallbackReason = browser.fallbackReason
    return worker
  })
}

function ackLineOf({ workers, unshown }: CrewRun, { browser }: CrewCapabilities): string {
  const line = crewAckLine(workers.map(({ label }) => label))
  // This note takes the place of the browser explanation, since headless mode was then not a
  // fallback.
  if (unshown) return `${line} ${crewUnshownLine(unshown)}`
  const headless = workers.filter(({ browserMode }) => browserMode === 'headless').map(({ label }) => label)
  if (headless.length === 0 || browser.mode !== 'headless') return line
  const use = headless.length === 1 ? 'uses' : 'use'
  return `${line} ${listWords(headless)} ${use} a headless browser because ${browserFallbackLine(browser.fallbackReason, browser.app)}.`
}

/** The turn's refusal of a user who is not signed in. */
const isSignedOut = (error: unknown): boolean => {
  // `Object` turns a thrown null or undefined into an empty object, so reading the status cannot
  // throw.
  const { status } = Object(error) as { status?: number }
  // The message must begin with the words, in either case: "Sign in first" matches, "Please sign
  // in" does not.
  return status === 401 || status === 403 || /^sign in\b/i.test(messageOf(error))
}

/** Takes an ask for a crew up to its first running workers. */
export function createCrewStart(deps: StartDeps) {
  const { tasks, workspaces, leases, parking, scheduler, changed } = deps
  const copyOf = ({ record }: LiveCrew) => structuredClone(record.run)

  // Only marks and publishes the run. The crew stays registered, and the caller still has to
  // return the refusal.
  function fail(live: LiveCrew, error: string): void {
    live.record.run.status = 'failed'
    live.record.run.error = error
    changed(live)
  }

  /** Ends a crew that was stopped before any worker began. There is nothing to report. */
  async function endStoppedBeforeStart(live: LiveCrew): Promise<void> {
    const { run } = live.record
    for (const worker of run.workers) {
      if (isSettled(worker)) continue
      worker.state = 'canceled'
      // A worker without a reason gets the general one; a reason that `stopWorkers` has set is
      // kept.
      worker.blockedReason ??= STOPPED_BEFORE_START
    }
    run.status = 'canceled'
    run.outcome = STOPPED
    run.spokenOutcome = STOPPED
    await deps.teardown(live)
    changed(live)
    // A crew stopped while planning has no copy yet; `launch` sets this path once the copy exists.
    // A failed removal is only logged, so the crew still ends as canceled.
    if (!run.workspacePath) return
    await workspaces
      .retireCrewCopy(run.id)
      .catch((error) => console.warn('[jarn-crew] copy of a stopped crew not removed:', messageOf(error)))
  }

  /** Has one background task do a goal that did not split. */
  async function collapse(live: LiveCrew, isSingle: boolean): Promise<CrewStartResult> {
    // `isSingle` tells a plan that chose one worker from a plan turn that gave none. It changes
    // only the outcome text.
    const { run } = live.record
    try {
      const { id } = await tasks.start({
        kind: 'agent-task',
        projectPath: run.projectPath,
        goal: run.goal,
        trigger: 'crew',
      })
      // The crew is completed as soon as the task has started, because the task carries the work
      // from here. If the start throws, the run fails instead.
      run.status = 'completed'
      run.taskId = id
      run.ackLine = backgroundAckLine(run.projectName, run.goal)
      run.outcome = isSingle
        ? `This did not split into parts, so one Jarn is working on it as a background task (${id.slice(0, 8)}).`
        : CREW_NOT_SPLIT_SAFELY_LINE
      changed(live)
      return { ok: true, crew: copyOf(live), taskId: id }
    } catch (error) {
      const line = messageOf(error)
      fail(live, line)
      return { ok: false, reason: 'invalid', line }
    }
  }

  // Does nothing more for a crew without a writer. Restoring crews uses this too, so it takes all
  // it needs from `live` and not from the plan.
  function takeWriterLease(live: LiveCrew): void {
    live.writer = writerHolder(live)
    if (!live.writer) return
    const lease = leases.acquire(writerLeaseOf(live.record.run.id), live.writer)
    if (!lease.ok) console.warn('[jarn-crew] workspace write lease refused:', lease.line)
  }

  // Brings a planned crew to its first schedule. The order matters: workers, copy, lease, layout,
  // watch, and only then the running status.
  async function launch(
    live: LiveCrew,
    plan: CrewPlan,
    capabilities: CrewCapabilities,
  ): Promise<CrewStartResult> {
    const { record, paths } = live
    const { run } = record
    const stopped = async (): Promise<CrewStartResult> => {
      await endStoppedBeforeStart(live)
      return { ok: true, crew: copyOf(live) }
    }
    run.plan = plan
    const unshown = await deps.unshown().catch(() => undefined)
    if (unshown) run.unshown = unshown
    // Needs the answer on sharing and calls first, because that forces browsers to headless.
    run.workers = newWorkers(plan, capabilities, unshown !== undefined)
    const writer = plan.workers.find((worker) => worker.writer)
    if (writer) run.writerId = writer.id
    // Reads the workers' browser modes and `unshown`, so both must be set by now.
    run.ackLine = ackLineOf(run, capabilities)
    try {
      const ids = run.workers.map(({ id }) => id)
      live.workspace = await workspaces.createCrewWorkspace(run.projectPath, paths, ids)
    } catch (error) {
      const line = `I could not make a copy of ${run.projectName} for the Jarns: ${messageOf(error)}`
      fail(live, line)
      return { ok: false, reason: 'invalid', line }
    }
    // Set before the stop checks below, so that a stopped crew knows it has a copy to remove.
    run.workspacePath = live.workspace.path
    run.artifactsRoot = paths.artifactsRoot
    // A shutdown during the copying ends the start here without canceling the run, unlike a stop.
    if (deps.isDisposed()) return { ok: false, reason: 'invalid', line: SHUTTING_DOWN }
    // A stop only sets a flag and aborts a signal, so it has to be looked for after the wait. Here
    // it comes before the lease, which a stopped crew then never takes.
    if (record.stopped) return stopped()
    takeWriterLease(live)
    if (unshown) {
      const why = unshown === 'share' ? 'sharing their screen' : 'on a call'
      console.log(`[jarn-crew] ${shortId(live)} runs unshown: the user is ${why}`)
    } else await parking.beginLayout(live)
    // Checked again because the layout is awaited and the user may have stopped the crew
    // meanwhile.
    if (record.stopped) return stopped()
    parking.beginWatch(live)
    run.status = 'running'
    changed(live)
    // Goes through the crew's own queue, which also serves controls such as apply and undo. The
    // start answers only after this first schedule is done.
    await live.enqueue(() => scheduler.schedule(live))
    return { ok: true, crew: copyOf(live) }
  }

  return {
    endStoppedBeforeStart,
    takeWriterLease,

    async start(input: CrewStartInput): Promise<CrewStartResult> {
      const refuse = (reason: 'invalid' | 'busy' | 'signed-out', line: string) =>
        ({ ok: false, reason, line }) as const
      if (deps.isDisposed()) return refuse('invalid', SHUTTING_DOWN)
      // The trimmed goal is both measured and stored, so a goal of spaces alone is refused.
      const goal = input.goal.trim()
      if (!isAbsolute(input.projectPath) || !goal || goal.length > CREW_GOAL_MAX)
        return refuse('invalid', UNCLEAR)
      // Counts active crews only; ended ones stay listed without blocking a new start.
      const isBusy = () =>
        deps.crews().filter(({ record }) => isCrewActive(record.run)).length >= CREW_LIMITS.crews
      if (isBusy()) return refuse('busy', BUSY)
      const projectPath = await folderOf(input.projectPath)
      if (!projectPath) return refuse('invalid', NO_FOLDER)
      // Another start may have come first.
      if (isBusy()) return refuse('busy', BUSY)

      const run = newRun({ ...input, goal }, projectPath, deps.accountId())
      const live = newLiveCrew({ version: 1, run, reports: {} }, workspaces.crewPaths(run.id))
      // Nothing is awaited between the second busy check and this line, so two starts at once
      // cannot both take the last place.
      deps.register(live)
      // Both run side by side. A missing or failing project overview becomes an empty text and
      // does not hold up the plan.
      const [capabilities, overview = ''] = await Promise.all([
        measureCrewCapabilities(deps),
        deps.projectOverview?.(projectPath).catch(() => ''),
      ])
      let plan: CrewPlan | null = null
      try {
        plan = await planTurn(deps.leadTurn, live, capabilities, overview)
      } catch (error) {
        // Being signed out fails the crew. Other errors leave the plan null, and the goal then
        // goes to one task.
        if (isSignedOut(error)) {
          fail(live, SIGNED_OUT)
          return refuse('signed-out', SIGNED_OUT)
        }
        console.warn('[jarn-crew] plan turn failed; running as one task:', messageOf(error))
      }
      // Both checks come before the choice below, because either path would start new work. A stop
      // during planning aborts the turn, so it can arrive here as a failed plan.
      if (deps.isDisposed()) return refuse('invalid', SHUTTING_DOWN)
      if (live.record.stopped) {
        await endStoppedBeforeStart(live)
        return { ok: true, crew: copyOf(live) }
      }
      // Null collapses with the line about not dividing safely, a single plan with the line about
      // not splitting, and other plans launch.
      return !plan || plan.single ? collapse(live, plan !== null) : launch(live, plan, capabilities)
    },
  }
}
