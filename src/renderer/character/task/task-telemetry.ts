/*
 * Reports one task at a time to several sinks, with `#open` as the record of the task now running.
 * `beginTask` opens it and closes the trace of a task that it replaces, the route methods add how
 * the ask was taken, and `finalizeTask` closes it once, if the caller's run still matches. The
 * trace and the analytics event at the end take facts from `lastAskEndProps`, so `diagAskEnd` has
 * to run before both.
 */
import { failedTaskWhy } from '../../../shared/analytics/ask-ended.ts'
import { resolveTaskCategory, taskCategoryFields } from '../../../shared/analytics/task-category.ts'
import { askRouteOf } from '../../../shared/asks/ask-words.ts'
import { INTERPRETATION_MODES, isOneOf } from '../../../shared/loop/plan/vocabulary.ts'
import { maskToldSecrets } from '../../../shared/memory/looks-secret.ts'
import { setUserProps, trackTyped } from '../../shared/analytics/track.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'
import { trace } from '../../shared/trace/tracer.ts'
import {
  diagAskEnd,
  diagAskStart,
  diagRoute,
  diagRouteIfUnset,
  diagRungCursor,
  lastAskEndProps,
  lastAskFlags,
} from '../diagnostics/ask-diagnostics.ts'
import type { CurrentTask } from './current-task.ts'
import type { IslandMirror } from './island/mirror.ts'
import type { ControllerBridge, ScreenTimeline } from './neighbours.ts'
import type { OutcomeClass } from './task-outcome.ts'

const LOGGED_ASK_CHARS = 80
const ROUTE_WORDS = new Map<string, 'explaining' | 'answering'>([
  ['teach', 'explaining'],
  ['coach', 'explaining'],
  ['chat', 'answering'],
])

export interface TaskEndFields {
  /** Retitles the work session; it is not sent to analytics. */
  summary?: string
  turns?: number
  give_up_class?: string
  error_kind?: string
  [field: string]: unknown
}

interface TaskTelemetryDeps {
  task: CurrentTask
  island: IslandMirror
  jarn: Pick<ControllerBridge, 'frontmostApp'>
  timeline: ScreenTimeline
  onDone(summary: string | undefined): void
}

/** Reports the start, route and end of each task to analytics, diagnostics, the trace and the screen timeline. */
export class TaskTelemetry {
  readonly #deps: TaskTelemetryDeps
  /**
   * Null between tasks. It keeps the start time and the source, so `finalizeTask` reports those of
   * the task that began, whatever the shared `task` holds by then.
   */
  #open: { run: number; startedAt: number; source: string; stopped: boolean } | null = null
  #loopRoutedAsk = ''

  constructor(deps: TaskTelemetryDeps) {
    this.#deps = deps
  }

  beginTask(): void {
    const { task, jarn, timeline } = this.#deps
    const { shownAsk: ask, source } = task
    const replaced = this.#open
    // The new record is in place before the calls below, while `replaced` keeps the earlier one so
    // that its trace can still be closed with its own run and start time.
    this.#open = { run: task.runId, startedAt: Date.now(), source, stopped: false }

    this.endTimelineTask()
    task.timelineTaskId = `ask-${crypto.randomUUID()}`
    timeline.markScreenTimelineTask('start', task.timelineTaskId)
    trackTyped('task_started', { source, ...resolveTaskCategory({ ask }) })
    task.taskAskId = diagAskStart(source, ask)
    if (replaced) this.#endTrace('superseded', replaced)
    diagRungCursor('')
    // Warms the front-app cache for the loop.
    withoutWaiting(() => jarn.frontmostApp())
    trace.askStart({ source, chars: ask.length })
    if (source === 'voice' || source === 'typed') setUserProps({ last_input: source })
  }

  /** Lets the open task still end as "aborted" after the stop has raised the run id. */
  noteStopped(): void {
    if (this.#open) this.#open.stopped = true
  }

  endTimelineTask(): void {
    const { task, timeline } = this.#deps
    if (task.timelineTaskId) timeline.markScreenTimelineTask('end', task.timelineTaskId)
    // Clearing the id makes a second call do nothing, so both `beginTask` and `finalizeTask` can
    // call this.
    task.timelineTaskId = ''
  }

  /** Records a route that the page decided itself. */
  routeLog(route: string, reason: string): void {
    this.#logRoute(route, reason)
    this.#deps.island.islandUpdate({ routeWord: ROUTE_WORDS.get(route) ?? null })
    diagRoute(route, reason)
    trace.routeDecided(route)
  }

  /**
   * Records the loop's mode, once for each ask. Only the planner's reading counts as the time of the verdict. A later
   * plan may take the ask differently, and the last one decides how the answer is spoken.
   */
  commitLoopRoute(askId: string, mode: string | undefined, from: 'reading' | 'outcome'): void {
    if (!askId || !isOneOf(INTERPRETATION_MODES, mode)) return
    const route = `loop:${mode}`
    // Set even for an ask already logged: if a second plan changes the mode, the task gets the new
    // route, but the log and the diagnostics are not told again.
    this.#deps.task.setRoute(route)
    if (askId === this.#loopRoutedAsk) return
    this.#loopRoutedAsk = askId
    const reason = `loop-${from}`
    this.#logRoute(route, reason)
    if (from !== 'reading') {
      diagRouteIfUnset(mode, reason)
      return
    }
    diagRoute(mode, reason)
    trace.routeDecided(mode)
  }

  /** Does nothing for a stale run, or for a task that has already ended. */
  finalizeTask(
    mode: string,
    outcome: OutcomeClass,
    extra: TaskEndFields = {},
    expectedRun = this.#deps.task.runId,
  ): void {
    const open = this.#open
    // With a task opened as run 4 and a stop that made it stale, `aborted` for run 4 still passes,
    // while `done` for run 4 is dropped. The caller has to pass 4 itself, since the default is the
    // run id after the stop.
    const isLateAbort = outcome === 'aborted' && open?.stopped
    if (open?.run !== expectedRun || (this.#deps.task.stale(expectedRun) && !isLateAbort)) return
    // Emptied before anything is reported, so a second call for the same run returns above.
    this.#open = null
    this.endTimelineTask()

    const { summary, ...fields } = extra
    const { turns } = fields
    const wallMs = Date.now() - open.startedAt
    // A question to the user ends the ask without an analytics event and without `onDone`.
    if (outcome === 'needs_input') {
      diagAskEnd(outcome, { turns: turns ?? 0, wallMs })
      this.#endTrace(outcome, open)
      return
    }
    if (outcome === 'done') this.#deps.onDone(summary)
    diagAskEnd(outcome, { turns, wallMs, giveUpClass: fields.give_up_class, errorKind: fields.error_kind })
    this.#endTrace(outcome, open, turns)

    const ended = lastAskEndProps()
    const event =
      outcome === 'done' ? 'task_completed' : outcome === 'aborted' ? 'task_stopped' : 'task_failed'
    // Order matters in this object: `fields` may replace `mode`, `outcome`, `duration_ms` or
    // `source`, but not `ask_id` or `diag_flags`, which come after it.
    trackTyped(event, {
      mode,
      outcome,
      duration_ms: wallMs,
      source: open.source,
      ...fields,
      ask_id: ended?.ask_id,
      ...taskCategoryFields(ended),
      ...(event === 'task_failed' && failedTaskWhy(outcome, ended)),
      diag_flags: lastAskFlags(),
    })
  }

  #logRoute(route: string, reason: string): void {
    const { task } = this.#deps
    task.setRoute(route)
    // Secrets are masked before the cut, since one split at character 80 might no longer be
    // recognised.
    console.log(
      `[jarn-route] "${maskToldSecrets(task.shownAsk).slice(0, LOGGED_ASK_CHARS)}" → ${route} reason=${reason}`,
    )
  }

  #endTrace(outcome: string, { run, startedAt }: { run: number; startedAt: number }, turns?: number): void {
    const ended = lastAskEndProps()
    // The last end in the diagnostics may belong to another ask, for example when this one was
    // superseded; its class, basis and cause are then left out.
    const facts = ended?.ask_id === trace.askRoot?.trace ? ended : undefined
    trace.askEnd({
      outcome,
      turns,
      route: askRouteOf(this.#deps.task.routeOf(run)),
      runMs: Math.round(Date.now() - startedAt),
      giveUpClass: facts?.give_up_class,
      doneBasis: facts?.done_basis,
      abortCause: facts?.abort_cause,
    })
  }
}
