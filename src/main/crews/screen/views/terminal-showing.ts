/*
 * Opens at most one window for a worker's terminals and keeps it on the one that started last. A
 * start stores its source, claims the tile and opens the view; once that has begun, later starts
 * only swap the source. When the view cannot open or seems to have taken the focus, showing is
 * switched off for good, the tile is freed and the reason is noted.
 */
import type { Frame } from '../../../../shared/desktop/frame.ts'
import type { FrontmostAppInfo } from '../../../../shared/ipc/apps.ts'
import type { CrewWorkerContext } from '../../contract/worker-context.ts'
import {
  createCrewTerminalView,
  type TerminalSource,
  type TerminalView,
  type TerminalViewDeps,
} from './terminal-view.ts'
import type { WorkerTile } from './worker-tile.ts'

export interface TerminalShowingDeps extends TerminalViewDeps {
  apps: {
    getFrontmostAppInfo(options: { quiet: true }): Promise<FrontmostAppInfo>
    isJarnApp(name: string, bundle: string): boolean
  }
}

/** Shows the newest terminal of a worker in its tile. */
export function createTerminalShowing(
  deps: TerminalShowingDeps,
  tile: WorkerTile,
  { link, watch }: CrewWorkerContext,
) {
  const { apps } = deps
  let source: TerminalSource | undefined
  let view: TerminalView | undefined
  let opening: Promise<void> | undefined
  let isOff = false

  // Undefined means unknown, because the lookup failed or gave no name. The focus check needs a
  // definite false before and a true after, so an unknown answer does not close the view.
  async function isJarnInFront(): Promise<boolean | undefined> {
    const app = await apps.getFrontmostAppInfo({ quiet: true }).catch(() => null)
    return app?.name ? apps.isJarnApp(app.name, app.bundle) : undefined
  }

  function giveUp(line: string): void {
    view?.close()
    isOff = true
    tile.release()
    tile.note(line)
  }

  async function open(rect: Frame): Promise<void> {
    const before = await isJarnInFront()
    // A close during the wait found no view to shut, so a window made now would stay open.
    if (isOff) return
    try {
      view = createCrewTerminalView(deps, { rect, label: link.label, source: () => source! })
      await view.ready
    } catch (error) {
      console.warn('[jarn-crew] the terminal view could not open:', error)
      return giveUp('The terminal view could not open, so the terminal runs unshown.')
    }
    const after = await isJarnInFront()
    if (!isOff && before === false && after)
      giveUp('The terminal view took focus, so the terminal runs unshown.')
  }

  return {
    async started(terminal: TerminalSource): Promise<void> {
      if (isOff) return
      // An open view shows it at its next refresh.
      source = terminal
      if (opening !== undefined) return opening
      const claimed = tile.mayShow('terminal-view') ? tile.claim('terminal-view') : undefined
      // A failed claim leaves the opening unset, so the next terminal tries for the tile again.
      if (!claimed) return
      watch?.noteAction({ workerId: link.workerId, tool: 'terminal', action: 'show-view' })
      opening = open(claimed.rect)
      return opening
    },
    close(): void {
      isOff = true
      view?.close()
    },
  }
}
