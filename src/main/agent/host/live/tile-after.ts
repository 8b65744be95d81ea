import { gridRects, newWindowsToTile } from '../../../desktop/terminals/tiling.ts'
import { isVisible } from '../../../desktop/windows/app-windows.ts'
import type { Windows } from '../../../desktop/windows/install.ts'
import { displayForFrame } from '../../../desktop/windows/window-placement.ts'
import type { AskHook } from '../base/deps.ts'
import type { AskFootprints } from './footprints.ts'

/** Lays out side by side the windows that an ask opened, when there are at least two. */
export const tileAfterHook = (
  footprints: AskFootprints,
  windows: Pick<Windows, 'listWindows' | 'listDisplays' | 'moveWindow'>,
): AskHook => ({
  async afterAsk({ request, signal }) {
    const { windowsBefore, openedApps, tiledOnRequest } = footprints.of(request.ask_id)
    const before = await windowsBefore
    if (!before || tiledOnRequest || openedApps.size === 0 || signal.aborted) return
    const list = await windows.listWindows({ fresh: true, quiet: true })
    const picked = newWindowsToTile(before, list.windows.filter(isVisible), process.pid, [...openedApps])
    if (!picked[0]) return
    const displays = await windows.listDisplays()
    const area = (displayForFrame(picked[0], displays) ?? displays.find(({ primary }) => primary))?.workArea
    if (!area) return
    let moved = 0
    for (const [at, cell] of gridRects(picked.length, { ...area, width: area.w, height: area.h }).entries()) {
      if (!signal.aborted && (await windows.moveWindow(picked[at]!, cell)).ok) moved++
    }
    console.log(`[jarn-loop] tiled ${moved}/${picked.length} windows Jarn opened`)
  },
})
