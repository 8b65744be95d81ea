/*
 * Ties background tasks to the workers of live crews. A lookup finds the crew and the worker, then
 * makes one context per task and one set of hooks per context, and later lookups get the same ones
 * back, so their leases and browser mode carry on. What the hooks report returns through the
 * context, is written on the worker within fixed limits and is then announced as a change to the
 * crew.
 */
import { join } from 'node:path'
import { type CrewWorker, isCrewActive } from '../../../shared/crews/crew.ts'
import { browserFallbackLine } from '../../../shared/crews/lines.ts'
import { mailboxTaskId } from '../../../shared/mailbox/messages.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { attempt } from '../../../shared/util/attempt.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import type { CrewHooks } from '../../tasks/contract/crew-hooks.ts'
import type { CrewRuntimeEvent, CrewWorkerContext } from '../contract/worker-context.ts'
import type { CrewManagerDeps } from '../manager/deps.ts'
import { type LiveCrew, specOf, workerOf } from '../record/live-crew.ts'
import { createCrewHooks } from './crew-hooks.ts'

const SKIPPED_MAX = 20
const NOT_SHOWN_MAX = 10
const NOT_SHOWN_CHARS = 300

interface ContextsDeps
  extends Pick<CrewManagerDeps, 'mailbox' | 'leases' | 'rules' | 'createViews' | 'workspaces'> {
  crewOf(id: string): LiveCrew | undefined
  changed(live: LiveCrew): void
}

/** Gives the tasks of workers their place in the crew, and takes what they report. */
export function createWorkerContexts(deps: ContextsDeps) {
  const { crewOf, changed, mailbox } = deps
  // The hooks last as long as their context, so this map does not keep those of a dropped crew
  // alive.
  const hooks = new WeakMap<CrewWorkerContext, CrewHooks>()

  // This lookup also writes: it binds the task to a worker that has none yet.
  function workerOfTask({ id, crew }: Pick<BackgroundTask, 'id' | 'crew'>) {
    const live = crew && crewOf(crew.crewId)
    const worker = live && workerOf(live, crew.workerId)
    // A worker bound to task a is not found for task b, so a second task cannot take its place.
    if (!worker || (worker.taskId && worker.taskId !== id)) return undefined
    // The task may begin before the call that started it has returned.
    worker.taskId = id
    return { live, worker }
  }

  function onRuntimeEvent(live: LiveCrew, worker: CrewWorker, event: CrewRuntimeEvent): void {
    const { run } = live.record
    // The task id is set here, because a context is made only after the lookup has bound the
    // worker to its task.
    const { id, label, taskId } = worker
    if (event.kind === 'browser') {
      const { mode, fallbackReason } = event
      worker.browserMode = mode
      if (fallbackReason) worker.fallbackReason = fallbackReason
      const text = `${label} uses a headless browser because ${browserFallbackLine(fallbackReason ?? 'window-failed')}.`
      attempt(() =>
        mailbox.post({
          taskId: mailboxTaskId('background', taskId!),
          source: 'background',
          kind: 'progress',
          text,
          account: run.account,
          data: { crewId: run.id, workerId: id, label, ...(fallbackReason && { fallbackReason }) },
        }),
      )
    } else if (event.kind === 'skipped') {
      // A repeated step, or a new one once 20 are listed, is dropped without announcing a change.
      if (worker.skipped.includes(event.step) || worker.skipped.length >= SKIPPED_MAX) return
      worker.skipped.push(event.step)
    } else {
      if (run.unshown) return
      // An event carries the whole list of its views so far, so it replaces the former lines
      // instead of adding to them.
      worker.notShown = event.lines.slice(0, NOT_SHOWN_MAX).map((line) => cutCharsSafe(line, NOT_SHOWN_CHARS))
      console.log(`[jarn-crew] ${label} not shown: ${worker.notShown.join(' ')}`)
    }
    changed(live)
  }

  function contextFor(live: LiveCrew, worker: CrewWorker, taskId: string): CrewWorkerContext {
    const { run } = live.record
    // A recorded browser mode is carried into the context, so a worker that fell back to headless
    // does so only once. Without a record it starts as headless.
    const { id, label, role, surfaces, browserMode } = worker
    return {
      link: { crewId: run.id, workerId: id, label, role, surfaces },
      taskId,
      holder: { crewId: run.id, workerId: id, taskId, label },
      artifactDir: join(live.paths.artifactsRoot, id),
      workspacePath: live.workspace!.path,
      ...(live.layout && { layout: live.layout }),
      ...(live.watch && { watch: live.watch }),
      writer: run.writerId === id,
      initialBrowserMode: browserMode ?? 'headless',
      onEvent: (event) => onRuntimeEvent(live, worker, event),
    }
  }

  return {
    workerOfTask,

    /** Returns null for a task that works for no crew, or for one that has ended. */
    hooksOf(task: Pick<BackgroundTask, 'id' | 'crew'>): CrewHooks | null {
      // The empty object lets a task without a worker run on to the null below.
      const { live, worker } = workerOfTask(task) ?? {}
      const spec = live && specOf(live, worker!.id)
      if (!spec || !live.workspace || !isCrewActive(live.record.run)) return null
      // The context is kept on the live crew under its task id, which is what makes the hooks
      // findable on the next call.
      const context = live.contexts.get(task.id) ?? contextFor(live, worker!, task.id)
      live.contexts.set(task.id, context)
      const made =
        hooks.get(context) ??
        createCrewHooks(context, {
          ...deps,
          workspace: live.workspace,
          artifactsRoot: live.paths.artifactsRoot,
          spec,
        })
      hooks.set(context, made)
      return made
    },
  }
}
