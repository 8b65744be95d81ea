import type {
  DesktopWindow,
  DisplayIdentity,
  Frame,
  TwoWindowTileResult,
  WindowList,
  WindowMoveResult,
} from '../../../shared/ipc/windows.ts'
import { nearest } from './frame.ts'
import {
  computeTileRect,
  isPlacement,
  isTileable,
  pickTiledApp,
  resolveTileTargetWindow,
  type TileTarget,
  type WindowPlacement,
} from './tile-plan.ts'
import type { WindowChanges } from './window-changes.ts'
import type { WindowLists } from './window-list.ts'
import { displayForFrame } from './window-placement.ts'

/** Windows side by side need more room than one alone. */
const SHARED_AREA_MIN = 200
const AREA_MIN = 80

interface TilingDeps
  extends Pick<WindowLists, 'listWindows' | 'listDisplays' | 'withoutDeskDisplays' | 'withoutDeskWindows'>,
    Pick<WindowChanges, 'moveWindow'> {
  isLiveSetupActive(): boolean
}

/** The window's facts are present once it has been identified. */
type WindowTileResult = WindowMoveResult & {
  placement: WindowPlacement
  app?: string
  pid?: number
  windowId?: number
  targetRect?: Frame
}

/** Tiles two windows side by side, or places one on its display. */
export function createTiling(deps: TilingDeps) {
  const { listWindows, listDisplays, withoutDeskDisplays, withoutDeskWindows } = deps
  const { moveWindow, isLiveSetupActive } = deps

  const whyUnreadable = ({ ok, caps }: WindowList) => (ok ? undefined : (caps.reason ?? 'helper-failed'))
  const others = (windows: DesktopWindow[]) => windows.filter(({ pid }) => pid !== process.pid)

  async function workAreaFor(
    window: DesktopWindow,
    { displays }: WindowList,
    min: number,
  ): Promise<Frame | undefined> {
    const known: DisplayIdentity[] = displays ?? (await listDisplays())
    const display = displayForFrame(window, known) ?? nearest(window, withoutDeskDisplays(known))
    const area = display?.workArea
    return area && area.w >= min && area.h >= min ? area : undefined
  }

  return {
    /** Gives the two front windows of an application a half of their display each. */
    async tileTwoWindows(query: string): Promise<TwoWindowTileResult> {
      const failed = (error: string, app = query) => ({ ok: false, app, moved: 0, left: 0, error })
      if (isLiveSetupActive()) return failed('setup-active')
      const list = await listWindows()
      const unreadable = whyUnreadable(list)
      if (unreadable) return failed(unreadable)
      const windows = withoutDeskWindows(others(list.windows))
      const app = pickTiledApp(query, windows)
      if (!app) return failed('not-running')

      const byDisplay = Map.groupBy(
        windows.filter((window) => window.app === app && isTileable(window)),
        ({ display }) => display,
      )
      const [group = []] = [...byDisplay.values()].toSorted((one, other) => other.length - one.length)
      const [first, second] = group
      if (!first || !second) return failed('one-window', app)
      const area = await workAreaFor(first, list, SHARED_AREA_MIN)
      if (!area) return failed('no-display', app)

      const halves = [computeTileRect(area, 'left'), computeTileRect(area, 'right')] as const
      const results = await Promise.all([moveWindow(first, halves[0]), moveWindow(second, halves[1])])
      const moved = results.filter(({ ok }) => ok).length
      const left = group.length - 2
      const error = results.flatMap((result) => (result.ok ? [] : [result.error])).at(-1)
      const sizes = halves.map(({ w, h }) => `${w}x${h}`).join(' | ')
      console.log(
        `[jarn-windows] tile ${app} → ${moved}/2 on display ${first.display} (${sizes}), ${left} left${error ? ` error=${error}` : ''}`,
      )
      return { ok: moved === 2, app, moved, left, ...(error && { error }) }
    },

    /** Puts a window to a place on its display. */
    async tileWindow(target: TileTarget, placement: WindowPlacement): Promise<WindowTileResult> {
      const failed = (error: string) => ({ ok: false as const, placement, error })
      if (!isPlacement(placement)) return failed('usage')
      if (isLiveSetupActive()) return failed('setup-active')
      const list = await listWindows({ fresh: true, quiet: true })
      const unreadable = whyUnreadable(list)
      if (unreadable) return failed(unreadable)
      const window = resolveTileTargetWindow(others(list.windows), target)
      if (!window) return failed('not-running')

      const about = { placement, app: window.app, pid: window.pid, windowId: window.id }
      const area = await workAreaFor(window, list, AREA_MIN)
      if (!area) return { ok: false, error: 'no-display', ...about }
      const to = computeTileRect(area, placement)
      const moved = await moveWindow(window, to)
      console.log(
        `[jarn-windows] tileWindow ${window.app} placement=${placement} → ${moved.ok ? 'ok' : moved.error} target=${to.w}x${to.h}@${to.x},${to.y}`,
      )
      return { ...moved, ...about, targetRect: to }
    },
  }
}
