/*
 * Gives up a crew's window layout and focus watch once none of its workers has run for a while,
 * and sets them up again when one does. Control enters at parkCheck: an idle crew gets one timer
 * whose callback queues park, while a busy one loses its timer and is unparked if needed. The
 * state sits on the LiveCrew, where parked carries what unpark must know about the place that was
 * given up. The steps that begin or end a layout or watch catch and log their failures, so the
 * crew goes on without them.
 */
import type { ScreenTile } from '../../../shared/crews/crew.ts'
import { isCrewActive, isSettled } from '../../../shared/crews/crew.ts'
import { CREW_LIMITS } from '../../../shared/tasks/concurrency.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { unrefTimer } from '../../../shared/util/unref-timer.ts'
import type { CrewManagerDeps } from '../manager/deps.ts'
import { type LiveCrew, openWorkerTasks, shortId, workerOf } from '../record/live-crew.ts'

const CREW_PARK_MS = 60_000
const NOT_SHOWN_MAX = 10
const NO_SPACE = 'The space beside your window could not be made again, so this Jarn runs unshown.'
/** The user has moved the window or closed it. */
const LEFT_TO_USER = new Set(['moved-by-user', 'window-gone'])
const STAYS = 'Its browser window stays where it was, not beside your window.'

interface ParkingDeps extends Pick<CrewManagerDeps, 'tasks' | 'screen' | 'startFocusStealWatch' | 'parkMs'> {
  changed(live: LiveCrew): void
  isDisposed(): boolean
}

export type Parking = ReturnType<typeof createParking>

/**
 * A worker that waits for input or is paused does not keep the place taken; only a running or
 * queued one does.
 */
const isIdle = ({ record }: LiveCrew): boolean =>
  !record.run.workers.some(({ state }) => state === 'running' || state === 'queued')

/** Takes the place beside the user's window for a crew, and gives it back while nothing runs. */
export function createParking(deps: ParkingDeps) {
  const { tasks, screen, startFocusStealWatch, changed, isDisposed, parkMs = CREW_PARK_MS } = deps

  function onTile(live: LiveCrew, workerId: string, tile: ScreenTile | undefined): void {
    const worker = workerOf(live, workerId)
    if (!worker) return
    if (tile) worker.tile = tile
    else delete worker.tile
    changed(live)
  }

  /** Makes the tiles beside the user's window. A crew that gets none runs unshown. */
  async function beginLayout(live: LiveCrew, when = ''): Promise<void> {
    const { run } = live.record
    if (!screen || run.unshown) return
    try {
      // With two workers at most two tiles are asked for, however high the limit is.
      live.layout = await screen.beginSplitScreen(run.id, {
        tiles: Math.min(run.workers.length, CREW_LIMITS.tiles),
        onTile: (workerId, tile) => onTile(live, workerId, tile),
      })
      const { restoreTarget } = live.layout
      // Kept on the record, apart from the layout, so that endLayout can still put the window back
      // when no layout object is left.
      if (restoreTarget) live.record.userWindow = restoreTarget
    } catch (error) {
      console.warn(`[jarn-crew] split screen unavailable${when}; workers run unshown:`, messageOf(error))
    }
  }

  function beginWatch(live: LiveCrew, when = ''): void {
    try {
      live.watch = startFocusStealWatch?.(live.record.run.id, live.paths.dir)
    } catch (error) {
      console.warn(`[jarn-crew] focus-steal watch unavailable${when}:`, messageOf(error))
    }
  }

  /** Gives the tiles back and puts the user's window back where it was. After a failure, the next end or start tries again. */
  async function endLayout(live: LiveCrew, what: string): Promise<void> {
    const { layout, record } = live
    const { userWindow } = record
    // Dropped before the first await, so that a failing end leaves no ended layout on the crew.
    delete live.layout
    try {
      let end = await layout?.end()
      // An earlier layout could not put the window back.
      if (userWindow && !layout?.restoreTarget)
        end = await screen?.restoreUserWindow(record.run.id, userWindow)
      // No result at all counts as no error. An error in LEFT_TO_USER clears the target too, while
      // another error keeps it for a later try.
      if (!end?.error || LEFT_TO_USER.has(end.error)) delete record.userWindow
    } catch (error) {
      console.warn(`[jarn-crew] could not restore the window layout${what}:`, messageOf(error))
    }
  }

  async function endWatch(live: LiveCrew, what: string): Promise<void> {
    const { watch, record } = live
    delete live.watch
    try {
      if (watch) record.focus = await watch.stop()
    } catch (error) {
      console.warn(`[jarn-crew] focus-steal watch did not stop cleanly${what}:`, messageOf(error))
    }
  }

  /** Workers see the place that the crew has now. */
  function shareWithWorkers(live: LiveCrew): void {
    // Each context holds its own references, so they go stale until this runs after beginLayout
    // and beginWatch.
    for (const context of live.contexts.values()) {
      context.layout = live.layout
      context.watch = live.watch
    }
  }

  function clearTimer(live: LiveCrew): void {
    clearTimeout(live.parkTimer)
    delete live.parkTimer
  }

  async function park(live: LiveCrew): Promise<void> {
    // The timer has fired. A leftover handle would keep parkCheck from setting the next one.
    delete live.parkTimer
    const { run } = live.record
    // Tested again because a worker may have started, or the crew ended, before this job got its
    // turn on the queue.
    if (live.parked || live.isTornDown || isDisposed() || !isCrewActive(run) || !isIdle(live)) return
    // Must be read before the steps below delete the layout and the tiles.
    live.parked = {
      hadLayout: live.layout !== undefined,
      browserTiles: run.workers.flatMap(({ id, tile }) => (tile?.kind === 'browser-window' ? [id] : [])),
    }
    // The contexts let go first, so that no worker reaches through them a layout or watch that is
    // being ended.
    for (const context of live.contexts.values()) {
      delete context.layout
      delete context.watch
    }
    try {
      tasks.hideCrewViews(openWorkerTasks(live))
    } catch (error) {
      console.warn("[jarn-crew] could not close the workers' views:", messageOf(error))
    }
    await endLayout(live, ' while parking')
    await endWatch(live, ' while parking')
    for (const worker of run.workers) delete worker.tile
    console.log(
      `[jarn-crew] ${shortId(live)} parked: nothing has run for a while, so the user's window is back and the watch is stopped`,
    )
    changed(live)
  }

  async function unpark(live: LiveCrew): Promise<void> {
    const { hadLayout, browserTiles } = live.parked!
    delete live.parked
    // A crew that had no layout when it was parked does not get one now.
    if (hadLayout) await beginLayout(live, ' after the pause')
    beginWatch(live, ' after the pause')
    shareWithWorkers(live)
    for (const worker of live.record.run.workers) {
      if (!worker.taskId || isSettled(worker)) continue
      // A lost layout outranks a stray browser window: if none could be made, each open worker
      // gets NO_SPACE; if one was made, only the workers in browserTiles get STAYS.
      const line = hadLayout && !live.layout ? NO_SPACE : browserTiles.includes(worker.id) ? STAYS : undefined
      const lines = worker.notShown ?? []
      if (line && !lines.includes(line)) worker.notShown = [...lines, line].slice(-NOT_SHOWN_MAX)
    }
    try {
      tasks.showCrewViews(openWorkerTasks(live))
    } catch (error) {
      console.warn("[jarn-crew] could not show the workers' views again:", messageOf(error))
    }
    const place = live.layout ? "the Jarns are beside the user's window" : 'the Jarns run unshown'
    console.log(`[jarn-crew] ${shortId(live)} is working again: ${place}`)
  }

  return {
    beginLayout,
    beginWatch,
    endLayout,
    endWatch,
    clearTimer,

    /** Called on the crew's queue after each pass of the scheduler. */
    async parkCheck(live: LiveCrew): Promise<void> {
      if (!isIdle(live)) {
        clearTimer(live)
        if (live.parked && !live.isTornDown) await unpark(live)
      } else if (!live.parked && !live.parkTimer && !isDisposed()) {
        // The pause counts from the first idle pass, since later passes find parkTimer set and
        // leave it alone. Going through the queue keeps park in line with the crew's other jobs.
        live.parkTimer = setTimeout(() => void live.enqueue(() => park(live)), parkMs)
        unrefTimer(live.parkTimer)
      }
    },
  }
}
