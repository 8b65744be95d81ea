import type { Rectangle, Screen } from '../../../platform/screen.ts'
import type { Frame } from '../../../shared/desktop/frame.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import type { RunHelper } from '../helper/run-result.ts'
import type { InputCancel } from './input-cancel.ts'
import type { InputRoutes } from './input-routes.ts'
import { type AxRunReply, refused } from './run-reply.ts'

const FOREGROUND_TIMEOUT_MS = 1500

export type SnapDirection = 'left' | 'right' | 'up' | 'down'

interface ListedWindow extends Frame {
  id: number
  pid: number
  maximized?: boolean
}
interface Changed {
  ok: boolean
  error?: string
}

interface WindowSnapDeps {
  cancel: Pick<InputCancel, 'inputSignal'>
  routes: Pick<InputRoutes, 'perform'>
  runHelper: RunHelper
  screen: Pick<Screen, 'displayNearest'>
  listWindows(options: { fresh: true; quiet: true }): Promise<{ windows: readonly ListedWindow[] }>
  winWindowState(id: number, pid: number, state: 'restore' | 'minimize'): Promise<Changed>
  moveWindow(window: ListedWindow, to: Frame): Promise<Changed>
}

/** Returns the half of the area for a direction, or all of it for "up". */
function snapRect(direction: SnapDirection, { x, y, width, height }: Rectangle): Frame {
  const half = Math.floor(width / 2)
  if (direction === 'left') return { x, y, w: half, h: height }
  if (direction === 'right') return { x: x + half, y, w: width - half, h: height }
  return { x, y, w: width, h: height }
}

/** Snaps the front window as the Windows key with an arrow would. */
export function createWindowSnap(deps: WindowSnapDeps) {
  async function frontWindow(): Promise<ListedWindow | undefined> {
    const { stdout } = await deps.runHelper(['frontapp'], { timeout: FOREGROUND_TIMEOUT_MS })
    const front = asObject(parseJson(stdout))
    const { windows } = await deps.listWindows({ fresh: true, quiet: true })
    return windows.find(({ id, pid }) => id !== 0 && id === front?.hwnd && pid !== process.pid)
  }

  const failed = (what: string, { error = 'error' }: Changed): AxRunReply => {
    console.log(`[jarn-desktop] snap ${what} (${error})`)
    return refused('snap-failed')
  }

  return function snapFrontWindow(direction: SnapDirection): Promise<AxRunReply> {
    return deps.routes.perform('snap-failed', async () => {
      const signal = deps.cancel.inputSignal()
      const window = await frontWindow().catch(() => undefined)
      if (signal.aborted) return refused('aborted')
      if (!window) return refused('combo-unsupported')
      if (direction === 'down') {
        const to = window.maximized ? 'restore' : 'minimize'
        const changed = await deps.winWindowState(window.id, window.pid, to)
        return changed.ok ? { ok: true } : failed(`down (${to}): the window did not change`, changed)
      }
      const centre = { x: window.x + window.w / 2, y: window.y + window.h / 2 }
      const { workArea } = deps.screen.displayNearest(centre)
      const moved = await deps.moveWindow(window, snapRect(direction, workArea))
      return moved.ok ? { ok: true } : failed(`${direction}: the window was not moved`, moved)
    })
  }
}
